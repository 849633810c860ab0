#include "services/documents/fin_document.h"

#include "base/nombres.h"
#include "db/acte_libre.h"
#include "db/lecture_entiere.h"
#include "db/par_index.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/documents_model.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "modules/types_documents.h"
#include "services/documents/avoirs.h"
#include "services/documents/credit_client.h"
#include "services/documents/provenance.h"
#include "services/documents/regles_documents.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/montants.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

namespace fin_document {

using regles_documents::lire_entete;

namespace {

// What must hold -----------------------------------------------------------------------------------------------

/// Of an archived document only the header remains, and it is still paid.
void exiger_contenu(DatabaseWorker& db, const Row& entete) {
    if (!entete.vrai("archive") && !db.fetch_one(regles_documents::question_contenu(db, entete["numero"])))
        throw RefusDocument(RefusDocument::SAISIE, tr("La pièce n'a aucune ligne."), {{"lignes", "requis"}});
}

/// A sale that leaves money due, where all are paid at once.
bool est_a_credit(DatabaseWorker& db, const Row& entete) {
    return reste_a_payer::de(entete) > 0 && se_paie_comptant(db, entete.texte("type_document"));
}

/// Where the company invoices no more, nothing new is sold, bought or given back.
std::string contre_son_module(DatabaseWorker& db, const Changement& c) {
    return types_documents::est_commercial(c.entete.texte("type_document"))
               ? modules_optionnels::motif_module_ferme(db, Module::FACTURATION)
               : "";
}

/// What counts changes the figures of its year, before the books take it up.
std::string contre_la_date(DatabaseWorker& db, const Changement& c) {
    return c.final || reste_a_payer::compte(c.entete) ? regles_documents::motif_date_close(db, c.entete) : "";
}

/// What becomes final begins to count in its project.
std::string contre_son_projet(DatabaseWorker& db, const Changement& c) {
    return c.final ? regles_documents::motif_projet_clos(db, c.entete) : "";
}

std::string contre_le_credit(DatabaseWorker& db, const Changement& c) {
    if ((!c.final && !c.compte) || !c.augmente || !est_a_credit(db, c.entete)) return {};
    return tr(
        "La vente à crédit est interdite par les paramètres du logiciel.\n\n"
        "Solde restant dû : {restant}\n\n"
        "Encaissez l'intégralité du montant avant de valider ce document.",
        {{"restant", Montants(db)(reste_a_payer::de(c.entete))}});
}

std::string contre_les_sorties(DatabaseWorker& db, const Changement& c) {
    return lots_service::controle_vente_negative(db, c.sorties, c.reservees);
}
std::string contre_un_stock_negatif(DatabaseWorker& db, const Changement& c) {
    return lots_service::alerte_stock_insuffisant(db, c.sorties, c.reservees);
}

std::string contre_le_client(DatabaseWorker& db, const Changement& c) {
    return c.augmente ? credit_client::blocage(db, c.entete) : "";
}
std::string contre_son_plafond(DatabaseWorker& db, const Changement& c) {
    return c.augmente ? credit_client::depassement(db, c.entete, c.final) : "";
}

std::string contre_un_rendu_de_trop(DatabaseWorker& db, const Changement& c) {
    return c.augmente ? avoirs::excedent(db, c.entete) : "";
}

bool devient_final(const Changement& c) {
    return c.final && !reste_a_payer::est_final(c.entete.texte("statut"));
}

std::string contre_un_double_passage(DatabaseWorker& db, const Changement& c) {
    return devient_final(c) ? provenance::deja_passe(db, c.entete) : "";
}

/// What stands against a change, ready to show, or an empty text. Those that nobody may pass over come first.
struct Regle {
    RefusDocument::Genre genre;
    std::string (*objection)(DatabaseWorker& db, const Changement& changement);
};
constexpr Regle REGLES[] = {
    {RefusDocument::MODULE_FERME, contre_son_module},        {RefusDocument::EXERCICE_CLOS, contre_la_date},
    {RefusDocument::PIECE_FIGEE, contre_son_projet},         {RefusDocument::CREDIT_INTERDIT, contre_le_credit},
    {RefusDocument::REFUS_METIER, contre_les_sorties},       {RefusDocument::ALERTE_STOCK, contre_un_stock_negatif},
    {RefusDocument::CLIENT_BLOQUE, contre_le_client},        {RefusDocument::PLAFOND_DEPASSE, contre_son_plafond},
    {RefusDocument::RENDU_DE_TROP, contre_un_rendu_de_trop}, {RefusDocument::DEJA_PASSE, contre_un_double_passage},
};

// What is owed -------------------------------------------------------------------------------------------------

/// It asks for what coins can pay, and what is paid in parts comes to that.
double impaye(const Row& entete, const Devise& devise) {
    const double total = devise.arrondir(entete.reel("total_ttc"));
    return entete.texte("statut") == "ANNULE" ? 0 : std::max(0.0, total - entete.reel("montant_regle"));
}

const char* statut_final(const Row& entete, double restant, const Devise& devise) {
    const double solde = std::max(entete.reel("montant_regle"), devise.arrondir(entete.reel("total_ttc")) - restant);
    return solde <= DEMI_CENTIME ? "VALIDE" : restant > 0 ? "PARTIEL" : "REGLE";
}

/// Writes what the document owes and the status that follows from it, where they change, with `changes` that it already has.
void ecrire(DatabaseWorker& db, Row& entete, double impaye, const Devise& devise, Row changes = {}) {
    const double restant = devise.rien(impaye) ? 0 : arrondi(impaye, 4);
    if (restant != entete.reel("montant_restant")) changes.mettre("montant_restant", restant);
    if (const std::string statut = entete.texte("statut"); reste_a_payer::est_final(statut))
        if (const char* nouveau = statut_final(entete, restant, devise); statut != nouveau) changes.mettre("statut", nouveau);
    if (changes.empty()) return;
    db.update("entetes_documents", changes.mettre("date_modification", db.maintenant_serveur()), "id = ?", {entete["id"]});
    entete.mettre(changes);
}

/// Shares what is still to be paid on an invoice between its credit notes, in the order in which they were made; gives their
/// numbers. Drafts come last and take nothing: they only say what would be left to give back.
std::vector<std::string> accorder(DatabaseWorker& db, Row& facture, const Devise& devise, const Row& changes = {},
                                  bool sans_avoir = false) {
    double reste = reste_a_payer::compte(facture) ? impaye(facture, devise) : 0;
    double exact = facture.reel("total_ttc") - facture.reel("montant_regle");  // what gives all of it back leaves nothing
    std::vector<std::string> avoirs;
    if (!sans_avoir && db.fetch_one(regles_documents::question_suites(db, facture["numero"])))
        // By the invoice: its client may have thousands of others.
        for (Row& avoir :
             db.fetch_all("SELECT * FROM " + par_index(db, "entetes_documents", "idx_entetes_origine") +
                              " WHERE document_origine_numero = ? AND +type_document IN (" + reste_a_payer::types_qui_rendent() +
                              ") AND statut <> 'ANNULE' AND deleted = 0 AND +tiers_type = ? AND +tiers_id = ?"
                              " ORDER BY CASE WHEN statut = 'BROUILLON' THEN 1 ELSE 0 END, id",
                          {facture["numero"], facture["tiers_type"], facture["tiers_id"]})) {
            const double rendu = impaye(avoir, devise), part = std::min(reste, rendu);
            if (reste_a_payer::compte(avoir)) {
                reste -= part;
                exact -= avoir.reel("total_ttc") - avoir.reel("montant_regle");
            }
            ecrire(db, avoir, rendu - part, devise);
            avoirs.push_back(avoir.texte("numero"));
        }
    if (exact <= 0 || devise.rien(exact)) reste = 0;
    ecrire(db, facture, reste_a_payer::compte(facture) ? reste : impaye(facture, devise), devise, changes);
    return avoirs;
}

}  // namespace

bool se_paie_comptant(DatabaseWorker& db, std::string_view type_document) {
    return types_documents::est_vente(type_document) && types_documents::se_paie(db, type_document) &&
           societe_model::options(db)["vente_credit_interdite"].vrai();
}

std::string statut_initial(DatabaseWorker& db, std::string_view type_document) {
    if (se_paie_comptant(db, type_document)) return "BROUILLON";
    const std::string statut =
        db.fetch_scalar("SELECT statut_defaut FROM types_documents WHERE code = ?", {type_document}).texte();
    return statut.empty() ? "SAISI" : statut;
}

void exiger(DatabaseWorker& db, const Changement& changement, const Accord& accord) {
    if (devient_final(changement) && !accord.malgre.contains(RefusDocument::DEJA_PASSE))
        db.prevoir(provenance::questions_passage(db, changement.entete));  // with what the first rule asks
    for (const Regle& regle : REGLES)
        if (!accord.malgre.contains(regle.genre)) accord.opposer(regle.genre, regle.objection(db, changement));
}

namespace {

/// What a document asks of its party; of one that gives back, all that it gives: what is taken from its invoice is no debt.
double engage(const Row& entete) {
    return reste_a_payer::rend_l_argent(entete.texte("type_document")) ? entete.reel("total_ttc") : reste_a_payer::de(entete);
}

struct Suivie {
    Row entete;            // as it now stands
    double engageait = 0;  // before
};

/// `compter`: what was a draft counts from now on.
Suivie mettre_a_jour(DatabaseWorker& db, const Row& lue, bool compter, const Row& changes = {}, bool sans_avoir = false) {
    Suivie s{lue, engage(lue)};
    Row& entete = s.entete;
    const std::string numero = entete.texte("numero");
    entete.mettre(changes);
    if (compter && entete.texte("statut") == "BROUILLON") {
        entete.mettre("statut", "SAISI");
        db.update("entetes_documents", {{"statut", "SAISI"}}, "id = ?", {entete["id"]});
    }
    const Devise devise(db);
    if (!reste_a_payer::rend_l_argent(entete.texte("type_document"))) {
        accorder(db, entete, devise, changes, sans_avoir);
    } else {
        if (!changes.empty()) db.update("entetes_documents", changes, "id = ?", {entete["id"]});
        auto origine = entete.est_vide("document_origine_numero")
                           ? std::nullopt
                           : db.table("entetes_documents").where("numero", "=", entete["document_origine_numero"]).first();
        const auto avoirs = origine && types_documents::se_paie(db, origine->texte("type_document"))
                                ? accorder(db, *origine, devise)
                                : std::vector<std::string>();
        if (std::ranges::count(avoirs, numero))
            entete = lire_entete(db, numero);
        else
            ecrire(db, entete, impaye(entete, devise), devise);
    }
    return s;
}

void exiger_suivie(DatabaseWorker& db, const Row& entete, double engageait, const Accord& accord, bool commence = false) {
    if (!reste_a_payer::compte(entete)) return;
    exiger(db,
           {.entete = entete,
            .final = reste_a_payer::est_final(entete.texte("statut")),
            .compte = commence,
            .augmente = engage(entete) > engageait + DEMI_CENTIME},
           accord);
}

}  // namespace

void suivre(DatabaseWorker& db, std::string_view numero, const Accord& accord) {
    suivre(db, lire_entete(db, numero), {}, accord);
}

void suivre(DatabaseWorker& db, const Row& entete, const Row& changes, const Accord& accord, bool sans_avoir) {
    const Suivie s = mettre_a_jour(db, entete, false, changes, sans_avoir);
    exiger_suivie(db, s.entete, s.engageait, accord);
}

void compter(DatabaseWorker& db, std::string_view numero, const Accord& accord) {
    exiger_suivie(db, mettre_a_jour(db, lire_entete(db, numero), true).entete, 0, accord, true);
}

void finir(DatabaseWorker& db, std::string_view numero, const Accord& accord) {
    const Row entete = mettre_a_jour(db, lire_entete(db, numero), true).entete;
    if (reste_a_payer::est_final(entete.texte("statut"))) return;
    exiger_contenu(db, entete);
    exiger(db, {.entete = entete, .final = true}, accord);
    const std::string instant = db.maintenant_serveur();
    db.update("entetes_documents",
              {{"statut", statut_final(entete, entete.reel("montant_restant"), Devise(db))},
               {"date_validation", instant},
               {"date_modification", instant}},
              "id = ?", {entete["id"]});
}

void payer(DatabaseWorker& db, std::string_view numero, double montant) {
    const Row avant = lire_entete(db, numero);
    const Row regle = {{"montant_regle", arrondi(std::max(0.0, avant.reel("montant_regle") + montant), 4)}};
    if (reste_a_payer::rend_l_argent(avant.texte("type_document"))) {
        db.update("entetes_documents", regle, "id = ?", {avant["id"]});
        mettre_a_jour(db, lire_entete(db, numero), false);  // its money moves today, whatever its own year
    } else {
        Row payee = Row(avant).mettre(regle);
        accorder(db, payee, Devise(db), regle);
    }
    const std::string statut = avant.texte("statut");
    if (montant <= 0 || statut == "ANNULE" || reste_a_payer::est_final(statut)) return;
    if (!est_a_credit(db, lire_entete(db, numero)))
        finir(db, numero,
              {.malgre = {RefusDocument::CLIENT_BLOQUE, RefusDocument::PLAFOND_DEPASSE, RefusDocument::DEJA_PASSE}});  // he pays
    else if (statut == "BROUILLON")  // money came for it: it counts
        db.update("entetes_documents", {{"statut", "SAISI"}}, "id = ?", {avant["id"]});
}

void rattraper(DatabaseWorker& db) {
    const ActeLibre acte;
    const lecture_entiere::Permise permise;  // the few that its conditions leave
    std::vector<Row> pieces = db.fetch_all(
        "SELECT a.numero FROM entetes_documents a JOIN entetes_documents f ON f.numero ="
        " a.document_origine_numero AND f.tiers_type = a.tiers_type AND f.tiers_id = a.tiers_id"
        " WHERE a.type_document IN (" +
        reste_a_payer::types_qui_rendent() + ") AND " + reste_a_payer::condition("a") + " AND " + reste_a_payer::condition("f"));
    const Devise devise(db);
    std::vector<std::string> constat;  // an upgrade decides nothing
    for (Row& reste :
         db.fetch_all("SELECT numero, montant_restant FROM entetes_documents WHERE type_document IN (SELECT code FROM"
                      " types_documents WHERE accept_payment = 1) AND montant_restant > 0 AND montant_restant < 1"))
        if (devise.rien(reste.reel("montant_restant"))) pieces.push_back(std::move(reste));
    for (const Row& piece : pieces)
        db.bloc([&] {
            regles_documents::tenir(db, piece["numero"].vue());
            suivre(db, piece["numero"].vue(), {.constat = &constat});
        });
    // What is still due of a total that no coin can pay: they owed half a coin more than their ledger says.
    const std::string total = devise.arrondir_sql("total_ttc");
    db.execute("UPDATE entetes_documents SET montant_restant = " + total +
               " - montant_regle WHERE montant_restant > 1 AND total_ttc <> " + total +
               " AND ABS(total_ttc - montant_regle - montant_restant) < 0.005");
}

}  // namespace fin_document
