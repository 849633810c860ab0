/*
 * Takes the records of a demonstration set out of a base where real ones may stand beside them.
 * Those that bear the mark in their notes lead to the documents, payments, expenses, tickets and
 * projects that depend on them; `chercher` notes these before anything is deleted. Then each step
 * removes what refers to others before what is referred to, ending with the marked records
 * themselves. Real records that touched the set stay: their links are emptied, their payments
 * freed, their closings reckoned again. All of it runs in one block of the base.
 */
#include "services/donnees/retrait_demo.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "services/caisse/poste_de_vente.h"
#include "services/reglements/affectation_service.h"
#include "services/reglements/depenses_service.h"
#include "services/stock/cout_moyen.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

namespace retrait_demo {
namespace {

using Noms = std::set<std::string>;

/// The one way past the guard of the cash journal, for as long as it lives. On SQLite the guard is away within the block alone,
/// elsewhere it looks at a word that this connection says.
class JournalOuvert {
public:
    // Opened inside the block of `retirer`. On SQLite the text of the trigger is kept before the
    // DROP, since it is the only means of creating it again.
    explicit JournalOuvert(DatabaseWorker& db) : db_(db) {
        if (db.est_sqlite()) {
            garde_ = db.fetch_scalar("SELECT sql FROM sqlite_master WHERE type = 'trigger' AND name = 'trg_mvt_caisse_no_delete'")
                         .texte();
            db.execute("DROP TRIGGER IF EXISTS trg_mvt_caisse_no_delete");
        } else {
            dire("1");
        }
    }
    /// At the end of a block that succeeds; one that fails takes it all back.
    void fermer() {
        // An empty `garde_` means that there was no such trigger, and none is made.
        if (!db_.est_sqlite())
            dire("NULL");
        else if (!garde_.empty())
            db_.execute(garde_);
    }
    // A MySQL session variable survives a rollback, so it is cleared here even when the block
    // fails. Elsewhere the rollback is enough: it restores the SQLite trigger, and the Firebird
    // word belongs to the transaction. Nothing may escape from a destructor, hence `sans_echec`.
    ~JournalOuvert() {
        if (db_.est_mysql()) sans_echec("services.donnees", [&] { dire("NULL"); });
    }
    // A copy would withdraw the word while the other still counts on it.
    JournalOuvert(const JournalOuvert&) = delete;
    JournalOuvert& operator=(const JournalOuvert&) = delete;

private:
    // `mot` is SQL text, not a parameter: "1" opens the journal and "NULL" closes it.
    void dire(const std::string& mot) {
        if (db_.est_mysql())
            db_.execute("SET @retrait_jeu_test = " + mot);
        else
            db_.fetch_scalar("SELECT RDB$SET_CONTEXT('USER_TRANSACTION', 'RETRAIT_JEU_TEST', " + mot + ") FROM RDB$DATABASE");
    }
    DatabaseWorker& db_;
    std::string garde_;
};

// Made for a single run. It keeps references to the mark and to the progress callback, so both
// must outlive it.
class Retrait {
public:
    Retrait(DatabaseWorker& db, const std::string& marque, const jeu_demo::Progression& progression)
        : db_(db),
          marque_(marque),
          progression_(progression) {}

    // The order is the point. The search comes first, since the later steps delete the rows that
    // it follows. The marked articles, clients and depots go last, because `marques` reads them
    // anew in each statement: once they are deleted, it would find nothing.
    void executer() {
        dire(0.05, a_traduire("Recherche des entités taguées…"));
        chercher();
        JournalOuvert journal(db_);
        abonnements();
        dire(0.15, a_traduire("Suppression des règlements et affectations…"));
        reglements();
        dire(0.35, a_traduire("Suppression des lignes et en-têtes de documents…"));
        documents();
        dire(0.65, a_traduire("Suppression des tickets de caisse…"));
        tickets();
        attentes();
        dire(0.7, a_traduire("Suppression des mouvements et stocks…"));
        stocks();
        dire(0.82, a_traduire("Suppression des dépenses, projets et bulletins de paie…"));
        depenses_et_projets();
        employes();
        dire(0.9, a_traduire("Suppression des articles, familles, clients, fournisseurs, dépôts…"));
        fiches();
        journal.fermer();
    }

private:
    void dire(double part, const char* quoi) {
        if (progression_) progression_(part, tr(quoi));
    }

    /// The key of the records that bear the mark, for an IN (…): it takes one parameter.
    static std::string marques(const std::string& table, const char* cle = "code") {
        return "(SELECT " + std::string(cle) + " FROM " + table + " WHERE notes = ?)";
    }
    /// Runs a statement whose every "?" is the mark.
    void executer(const std::string& sql) {
        // The parameters are made by counting "?", so a statement with `marques` twice gets the
        // mark twice. A "?" inside a quoted text would be counted too, and must not appear.
        db_.execute(sql, Params(static_cast<std::size_t>(std::ranges::count(sql, '?')), Value(marque_)));
    }
    // Takes the first column alone, as text, and a set drops the duplicates; ids and numbers are
    // thus handled alike.
    Noms lire(const std::string& sql) {
        Noms noms;
        db_.parcourir(sql, Params(static_cast<std::size_t>(std::ranges::count(sql, '?')), Value(marque_)),
                      [&](const Row& ligne) { return noms.insert(ligne.valeur(0).texte()), true; });
        return noms;
    }
    /// Runs a statement that ends with a list of names, "… IN", for all of them.
    void pour_tous(const Noms& noms, const std::string& sql, const char* suite = "") {
        // A base limits the parameters of one statement, so long lists are cut: 950 names make
        // three statements, of 400, 400 and 150.
        constexpr std::size_t TRANCHE = 400;
        Params tranche;
        const auto lancer = [&] {
            // An empty set of names runs nothing at all, as "IN ()" would be an error in most
            // bases.
            if (tranche.empty()) return;
            std::string liste = " (?";
            for (std::size_t i = 1; i < tranche.size(); ++i) liste += ", ?";
            // `suite` comes after the list, to close a subquery that `sql` left open.
            db_.execute(sql + liste + ")" + suite, tranche);
            tranche.clear();
        };
        for (const auto& nom : noms) {
            tranche.emplace_back(nom);
            if (tranche.size() == TRANCHE) lancer();
        }
        lancer();
    }

    // A record belongs to the set by its own mark or by what it refers to. A real document with
    // one marked article among its lines is therefore taken whole, and so is a ticket.
    void chercher() {
        const std::string articles = marques("articles"), depots = marques("depots"), clients = marques("clients", "id"),
                          fournisseurs = marques("fournisseurs", "id"), employes = marques("employes", "id");
        // The tiers_id of a document is the key of a client or of a supplier depending on
        // tiers_type, so the two are always tested together: client 5 and supplier 5 are not the
        // same.
        for (const auto& condition : {std::string("notes_internes = ?"), "tiers_type = 'CLIENT' AND tiers_id IN " + clients,
                                      "tiers_type = 'FOURNISSEUR' AND tiers_id IN " + fournisseurs, "depot_code IN " + depots,
                                      "depot_dest_code IN " + depots})
            documents_.merge(lire("SELECT numero FROM entetes_documents WHERE " + condition));
        for (const auto& condition : {"article_code IN " + articles, "depot_code IN " + depots})
            documents_.merge(lire("SELECT DISTINCT document_numero FROM lignes_documents WHERE " + condition));

        depenses_ = lire("SELECT numero FROM depenses WHERE notes = ? OR employe_code IN " + marques("employes"));
        for (const auto& condition :
             {std::string("notes = ?"), "tiers_type = 'CLIENT' AND tiers_id IN " + clients,
              "tiers_type = 'FOURNISSEUR' AND tiers_id IN " + fournisseurs, "tiers_type = 'EMPLOYE' AND tiers_id IN " + employes})
            reglements_.merge(lire("SELECT numero FROM reglements WHERE " + condition));
        // The payment of an expense is tied to it by the text of its note alone. LIKE with the
        // common beginning narrows the reading, and the exact comparison then decides, so that
        // expense 1 doesn't take the payment of expense 12.
        if (!depenses_.empty()) {
            Noms notes;
            for (const auto& numero : depenses_) notes.insert(depenses_service::note_reglement(numero));
            const std::string debut = depenses_service::note_reglement("");
            for (const Row& r : db_.fetch_all("SELECT numero, notes FROM reglements WHERE notes LIKE ?", {debut + "%"}))
                if (notes.contains(r.texte("notes"))) reglements_.insert(r.texte("numero"));
        }
        tickets_ = lire("SELECT numero FROM tickets_pos WHERE client_code IN " + marques("clients") + " OR depot_code IN " +
                        depots + " OR id IN (SELECT ticket_id FROM lignes_tickets_pos WHERE article_code IN " + articles + ")");
        projets_ =
            lire("SELECT code FROM projets WHERE client_id IN " + clients + " OR responsable_code IN " + marques("employes"));
    }

    void abonnements() {
        // AND binds before OR in SQL, so `sens` goes with its own table of third parties without
        // brackets.
        const Noms ids =
            lire("SELECT id FROM abonnements WHERE sens = 'VENTE' AND tiers_id IN " + marques("clients", "id") +
                 " OR sens = 'ACHAT' AND tiers_id IN " + marques("fournisseurs", "id") +
                 " OR id IN (SELECT abonnement_id FROM lignes_abonnements WHERE article_code IN " + marques("articles") + ")");
        // Reminders, periods and lines before the subscription that they name.
        for (const char* table : {"rappels_abonnements", "echeances_abonnements", "lignes_abonnements"})
            pour_tous(ids, "DELETE FROM " + std::string(table) + " WHERE abonnement_id IN");
        pour_tous(ids, "DELETE FROM abonnements WHERE id IN");
    }

    /// The movements of the drawer that a condition names, after those that correct them.
    void mouvements_caisse(const Noms& noms, const std::string& colonne) {
        // Compares the names here rather than in the base: one reading serves however many there
        // are, and the deletion then goes by id.
        Noms ids;
        const std::string sql = "SELECT id, " + colonne + " AS nom FROM mouvements_caisse WHERE " + colonne + " IS NOT NULL";
        if (!noms.empty())
            db_.parcourir(sql, {}, [&](const Row& m) {
                if (noms.contains(m.texte("nom"))) ids.insert(m.texte("id"));
                return true;
            });
        // A correction points to the movement that it corrects, so it goes first, even where it
        // doesn't itself bear one of the names.
        pour_tous(ids, "DELETE FROM mouvements_caisse WHERE mouvement_corrige_id IN");
        pour_tous(ids, "DELETE FROM mouvements_caisse WHERE id IN");
    }

    /// Their labels name the ticket in the language of the station that sold: its number stands among the words.
    void mouvements_des_tickets() {
        // Cuts each label into runs of printable ASCII and looks each run up among the tickets.
        // "Ticket TK-12 espèces" gives "Ticket", "TK-12", "esp" and "ces", and the second is
        // found. Whole words are compared, so TK-1 doesn't match TK-12.
        Noms ids;
        db_.parcourir("SELECT id, libelle FROM mouvements_caisse WHERE categorie = ?", {poste_de_vente::CATEGORIE},
                      [&](const Row& m) {
                          const std::string libelle = m.texte("libelle");
                          // Spaces, control characters and the bytes of accented letters end a
                          // word, whether char is signed or not.
                          const auto du_numero = [](char c) { return c > ' ' && c < '\x7F'; };
                          for (auto debut = libelle.begin(); debut != libelle.end();) {
                              debut = std::find_if(debut, libelle.end(), du_numero);
                              const auto fin = std::find_if_not(debut, libelle.end(), du_numero);
                              if (tickets_.contains(std::string(debut, fin))) ids.insert(m.texte("id"));
                              debut = fin;
                          }
                          return true;
                      });
        pour_tous(ids, "DELETE FROM mouvements_caisse WHERE mouvement_corrige_id IN");
        pour_tous(ids, "DELETE FROM mouvements_caisse WHERE id IN");
    }

    // Entries name their piece in one table, and the record of what was generated names it in the
    // other; both go by the same numbers.
    void ecritures(const Noms& pieces) {
        pour_tous(pieces, "DELETE FROM ecritures_comptables WHERE document_numero IN");
        pour_tous(pieces, "DELETE FROM ecritures_generees WHERE source_numero IN");
    }

    void reglements() {
        // Most shares go from both sides at once. Of the others, one side is real: it gets back what the test took.
        Noms internes, rendus, payes;
        // Sorted first and changed afterwards, so that the shares aren't altered while they are
        // being read.
        db_.parcourir("SELECT id, reglement_numero, document_numero FROM affectations_reglements", {}, [&](const Row& a) {
            const std::string reglement = a.texte("reglement_numero"), document = a.texte("document_numero");
            const bool paiement_part = reglements_.contains(reglement), document_part = documents_.contains(document);
            // If both sides belong to the set, the share is simply deleted. If only the payment
            // does, the payment is withdrawn and the real document owes again; if only the
            // document does, it is freed and the real payment has its money back. A share between
            // two real sides is left alone.
            if (paiement_part && document_part)
                internes.insert(a.texte("id"));
            else if (paiement_part)
                rendus.insert(reglement);
            else if (document_part)
                payes.insert(document);
            return true;
        });
        pour_tous(internes, "DELETE FROM affectations_reglements WHERE id IN");
        for (const auto& numero : rendus) affectation_service::retirer(db_, numero);
        for (const auto& numero : payes) affectation_service::liberer(db_, numero);
        // Entries and drawer movements refer to the payments by number, and go before them.
        ecritures(documents_);
        ecritures(reglements_);
        mouvements_caisse(reglements_, "reglement_numero");
        pour_tous(reglements_, "DELETE FROM reglements WHERE numero IN");
    }

    void documents() {
        // The last argument closes the bracket of the inner SELECT. The taxes go before the lines,
        // through which they are found.
        pour_tous(documents_,
                  "DELETE FROM taxes_lignes_documents WHERE ligne_document_id IN (SELECT id FROM lignes_documents WHERE"
                  " document_numero IN",
                  ")");
        // Their movements go with the lines, and give back the stock of real articles.
        pour_tous(documents_, "DELETE FROM lignes_documents WHERE document_numero IN");
        // A real ticket that was invoiced by a document of the set stays, without its invoice.
        pour_tous(documents_, "UPDATE tickets_pos SET facture_numero = NULL WHERE facture_numero IN");
        // For the movements that bear the number of the document and are still there once its
        // lines are gone.
        pour_tous(documents_, "DELETE FROM mouvements_stock WHERE document_numero IN");
        // Last, after everything that names the document.
        pour_tous(documents_, "DELETE FROM entetes_documents WHERE numero IN");
    }

    void tickets() {
        if (tickets_.empty()) return;
        struct Z {
            Row ligne;
            std::int64_t session;
        };
        std::vector<Z> clotures;
        Noms ids, sessions;
        for (const auto& numero : tickets_) {
            // `value()` counts on the ticket being there: `chercher` read its number in this same
            // block.
            const Row ticket = db_.fetch_one("SELECT id, session_caisse_id FROM tickets_pos WHERE numero = ?", {numero}).value();
            ids.insert(ticket.texte("id"));
            // The set of sessions has the closing read once, however many tickets of the session
            // go. A session without a closing has nothing to correct.
            if (sessions.insert(ticket.texte("session_caisse_id")).second)
                if (auto z =
                        db_.fetch_one("SELECT * FROM z_caisse_pos WHERE session_caisse_id = ?", {ticket["session_caisse_id"]}))
                    clotures.push_back({std::move(*z), ticket.entier("session_caisse_id")});
            // The movements of a ticket are numbered after it, with a slash. The slash in the
            // pattern keeps TK-1 from taking the movements of TK-12.
            db_.execute("DELETE FROM mouvements_stock WHERE type_mouvement IN ('VENTE_POS', 'RETOUR_POS') AND numero LIKE ?",
                        {numero + "/%"});
        }
        mouvements_des_tickets();
        pour_tous(
            ids,
            "DELETE FROM taxes_lignes_tickets_pos WHERE ligne_ticket_id IN (SELECT id FROM lignes_tickets_pos WHERE ticket_id IN",
            ")");
        for (const char* table : {"lignes_tickets_pos", "paiements_tickets_pos"})
            pour_tous(ids, "DELETE FROM " + std::string(table) + " WHERE ticket_id IN");
        pour_tous(ids, "DELETE FROM tickets_pos WHERE id IN");
        // After the deletion, so the sums see only the tickets that remain.
        for (const auto& [z, session] : clotures) {
            const Row restants = db_.fetch_one(
                                        "SELECT COUNT(*) AS n, COALESCE(SUM(total_ttc), 0) AS total FROM tickets_pos"
                                        " WHERE session_caisse_id = ? AND statut = 'VALIDE'",
                                        {session})
                                     .value();
            // `z` still holds the total from before. With 500.00 there and 380.00 left, `ecart` is
            // 120.00.
            const double total = arrondi(restants.reel("total"), 2), ecart = arrondi(z.reel("total_ttc") - total, 2);
            db_.update("z_caisse_pos", {{"nb_tickets", restants["n"]}, {"total_ttc", total}}, "id = ?", {z["id"]});
            // The running total of a closing includes those before it, so the difference comes off
            // this one and all later ones of the same till. If closing 5 loses 120 and closing 7
            // loses 30, then 5 and 6 go down by 120, and from 7 on by 150.
            db_.execute("UPDATE z_caisse_pos SET cumul_ttc = ROUND(cumul_ttc - ?, 2) WHERE caisse_id = ? AND numero_z >= ?",
                        {ecart, z["caisse_id"], z["numero_z"]});
        }
    }

    void attentes() {
        const auto en_attente = db_.fetch_all("SELECT id, client_code, contenu FROM tickets_attente_pos");
        if (en_attente.empty()) return;
        const Noms articles = lire("SELECT code FROM articles WHERE notes = ?"),
                   clients = lire("SELECT code FROM clients WHERE notes = ?");
        for (const Row& attente : en_attente) {
            // Without exceptions: a content that can't be read gives a value that isn't a list,
            // and the client alone then decides.
            const auto lignes = nlohmann::json::parse(attente.texte("contenu"), nullptr, false);
            const bool teste = clients.contains(attente.texte("client_code")) ||
                               (lignes.is_array() && std::ranges::any_of(lignes, [&](const nlohmann::json& ligne) {
                                    return ligne.is_object() && ligne.contains("article_code") &&
                                           ligne["article_code"].is_string() &&
                                           articles.contains(ligne["article_code"].get<std::string>());
                                }));
            if (teste) db_.delete_from("tickets_attente_pos", "id = ?", {attente["id"]});
        }
    }

    // Movements go before the stocks, lots and pending revaluations, so that whatever their
    // removal changes there is cleared by the statements that follow.
    void stocks() {
        const std::string articles = marques("articles"), depots = marques("depots");
        executer("DELETE FROM mouvements_stock WHERE article_code IN " + articles);
        executer("DELETE FROM mouvements_stock WHERE depot_source_code IN " + depots);
        executer("DELETE FROM mouvements_stock WHERE depot_destination_code IN " + depots);
        executer("DELETE FROM mouvements_stock WHERE notes = ?");
        executer("DELETE FROM stocks WHERE article_code IN " + articles + " OR depot_code IN " + depots);
        executer("DELETE FROM stocks_lots WHERE article_code IN " + articles + " OR depot_code IN " + depots);
        executer("DELETE FROM stocks_a_revoir WHERE article_code IN " + articles + " OR depot_code IN " + depots);
        // Once the rows of the set have left the stock tables, so that they take no part in it.
        cout_moyen::remettre_a_jour(db_);
        // A marked article may have been counted in a real depot: only its line goes, and the
        // count stays.
        executer("DELETE FROM inventaires_comptages_lignes WHERE article_code IN " + articles);
        const std::string comptages = "(SELECT id FROM inventaires_comptages WHERE depot_code IN " + depots + ")";
        // For the depots of the set the counts go whole, lines first, as these are found through
        // the counts.
        executer("DELETE FROM inventaires_comptages_lignes WHERE comptage_id IN " + comptages);
        executer("DELETE FROM inventaires_comptages WHERE depot_code IN " + depots);
    }

    void depenses_et_projets() {
        mouvements_caisse(depenses_, "depense_numero");
        pour_tous(depenses_, "DELETE FROM depenses WHERE numero IN");
        // Real records that were put on a project of the set stay, and lose just the project.
        for (const char* table : {"entetes_documents", "depenses", "reglements", "mouvements_stock"})
            pour_tous(projets_, "UPDATE " + std::string(table) + " SET projet_code = NULL WHERE projet_code IN");
        pour_tous(projets_, "DELETE FROM projets_bulletins_paie WHERE projet_code IN");
        pour_tous(projets_, "DELETE FROM projets WHERE code IN");
    }

    // Empties a link to the set in the rows that stay. `fiches` is the table whose marked codes
    // are looked for, so it must still hold them when this runs.
    void liberer(const char* table, const char* colonne, const char* fiches) {
        executer("UPDATE " + std::string(table) + " SET " + colonne + " = NULL WHERE " + colonne + " IN " + marques(fiches));
    }

    void employes() {
        // The pay slips of a marked employee go even if they don't bear the mark themselves.
        const Noms bulletins =
            lire("SELECT numero FROM bulletins_paie WHERE notes = ? OR employe_code IN " + marques("employes"));
        pour_tous(bulletins, "DELETE FROM lignes_bulletin_paie WHERE bulletin_numero IN");
        pour_tous(bulletins, "DELETE FROM bulletins_paie WHERE numero IN");
        // Each column that may name an employee, so that no row is left pointing to one who is
        // gone. The table employes is among them: a real employee may have a marked superior.
        for (const auto& [table, colonne] : {std::pair{"reglements", "createur_code"},
                                             {"mouvements_stock", "operateur_code"},
                                             {"ecritures_comptables", "createur_code"},
                                             {"utilisateurs", "employe_code"},
                                             {"depots", "responsable_code"},
                                             {"departements", "responsable_code"},
                                             {"employes", "responsable_hierarchique_code"},
                                             {"entetes_documents", "commercial_code"},
                                             {"entetes_documents", "validateur_code"}})
            liberer(table, colonne, "employes");
        executer("DELETE FROM employes WHERE notes = ?");
    }

    void fiches() {
        const std::string articles = marques("articles");
        // On either side: a marked article may be part of a real composed one, and the other way
        // round.
        executer("DELETE FROM articles_composes WHERE composant_code IN " + articles + " OR article_compose_code IN " + articles);
        // Articles, users and tills that stay may have a depot of the set as their own.
        for (const auto& [table, colonne] :
             {std::pair{"articles", "depot_defaut_code"}, {"utilisateurs", "depot_defaut_code"}, {"caisses", "depot_code"}})
            liberer(table, colonne, "depots");
        executer("DELETE FROM droits_depots_utilisateurs WHERE depot_code IN " + marques("depots"));
        executer("DELETE FROM articles WHERE notes = ?");
        // A real article may have been put into a family of the set.
        liberer("articles", "famille_code", "familles_articles");
        // Parents are unlinked first, both for real families below a marked one and so that the
        // DELETE may take those of the set in whatever order.
        liberer("familles_articles", "famille_parente_code", "familles_articles");
        // Nothing refers to these any more, and no statement after this needs the mark to find
        // them.
        for (const char* table : {"familles_articles", "clients", "fournisseurs", "depots"})
            executer("DELETE FROM " + std::string(table) + " WHERE notes = ?");
    }

    DatabaseWorker& db_;
    const std::string& marque_;
    const jeu_demo::Progression& progression_;
    // Numbers, and codes for the projects, found by `chercher` and read by all the steps after it,
    // even once the rows themselves are gone.
    Noms documents_, reglements_, depenses_, tickets_, projets_;
};

}  // namespace

void retirer(DatabaseWorker& db, const std::string& marque, const jeu_demo::Progression& progression) {
    // A step that throws undoes the whole withdrawal, so no half-removed set remains.
    db.bloc([&] {
        db.tenir("caisses", "libelle", "id > 0", {});
        Retrait(db, marque, progression).executer();
    });
    // Outside the block: the end is announced only once it has succeeded. The callback may be
    // empty.
    if (progression) progression(1, tr("Terminé."));
}

}  // namespace retrait_demo
