/*
 * Writes commercial documents into the tables of headers, lines and taxes, and keeps their totals
 * in step. A header row comes first, and the functions for lines read in it whether they deal with
 * an order, a note, an invoice or a quote, which decides what is kept, checked or refused. Totals
 * come after the lines, since they are computed from the stored ones and then handed to
 * `fin_document` with the header. Changes to lines may queue stock movements for a new valuation,
 * which `cout_moyen::remettre_a_jour` follows up. Refusals are thrown, some after a first write,
 * so callers need a block that undoes the whole.
 */
#include "services/documents/ecriture_documents.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/insertion.h"
#include "db/query_builder.h"
#include "db/sanitize.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "modules/projets_model.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/fin_document.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/restes.h"
#include "services/documents/termes_document.h"
#include "services/droits/acte.h"
#include "services/societe/numerotation.h"
#include "services/stock/cout_moyen.h"
#include "services/stock/effet_stock.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <cmath>

namespace ecriture_documents {

namespace {

bool est_commande(const Row& entete) {
    return types_documents::est_commande(entete.texte("type_document"));  // one that was stopped reserves nothing any more
}

bool est_bon(const Row& entete) {
    return types_documents::est_bon(entete.texte("type_document"));
}

constexpr const char* DEVIS = "DEVIS_PROFORMA";

/// A type that takes no payment names neither a mode nor a condition.
void accorder_paiement(Row& donnees, bool accepte_reglement) {
    // Otherwise both columns are overwritten, whatever the caller had put there.
    if (accepte_reglement) return;
    donnees.mettre("mode_paiement_code", "AUCUN").mettre("condition_reglement_code", "AUCUNE");
}

/// A note or an invoice that came from this line of a quote, or an invoice of a note.
std::optional<Row> suite(DatabaseWorker& db, std::int64_t id) {
    // The link is read backwards, from the later line to the one it names as its origin. Cancelled
    // and deleted documents don't count, so a line is free again once what followed it is
    // cancelled. When several lines follow, one of them is enough: callers need it to refuse and
    // to name a document in the message.
    return db.fetch_one(
        "SELECT l.designation, e.numero FROM lignes_documents l JOIN entetes_documents e ON e.numero = l.document_numero"
        " WHERE l.ligne_origine_id = ? AND e.statut <> 'ANNULE' AND e.deleted = 0",
        {id});
}

/// What was delivered was counted in the unit of the line.
void exiger_meme_unite(DatabaseWorker& db, const Row& entete, const LigneDocument& ligne) {
    // The stored row is read again because `ligne` already holds the new values.
    const Row stockee =
        db.fetch_one("SELECT article_code, coefficient_stock, quantite_livree FROM lignes_documents WHERE id = ?", {ligne.id})
            .value_or(Row());
    // An order line keeps its own count of what was delivered; for a quote or a note, a later line
    // that is still alive plays that part. Nothing delivered and nothing following: article and
    // unit may change freely.
    if (est_commande(entete) ? stockee.reel("quantite_livree") <= 0 : !suite(db, ligne.id)) return;
    if (stockee.texte("article_code") != ligne.article_code)
        throw RefusDocument(RefusDocument::LIGNE_LIVREE,
                            tr("Cette ligne est déjà livrée en partie : son article ne change plus."));
    // The tolerance absorbs rounding of floating numbers: going from 12 to 6 is refused, a gap of
    // 1e-10 is not. Otherwise 2 delivered with a coefficient of 12 would later be read as 2 with a
    // coefficient of 6.
    if (std::abs(coefficient_stocke(stockee) - ligne.coefficient_stock) > 1e-9)
        throw RefusDocument(RefusDocument::LIGNE_LIVREE,
                            tr("Cette ligne est déjà livrée en partie : son conditionnement ne change plus."));
}

}  // namespace

namespace {

/// What a form or a phone collects, as the columns hold it.
Row nettoyer_entete(const Row& data) {
    Row propre =
        sanitize_row(data, {.cles = {"tiers_id"},
                            .reels = {"total_ht", "total_ttc", "total_taxes", "total_net_ht", "total_remise", "montant_regle",
                                      "montant_restant", "taux_remise_global", "montant_remise_global"},
                            .entiers = {"est_imprime", "nb_impressions"},
                            .dates = {"date_creation", "date_document", "date_echeance", "date_validite", "date_validation",
                                      "date_modification", "date_livraison_prevue", "date_livraison_reelle"}});
    // A reference left blank in a form arrives as an empty string, which would be taken for a
    // code; null says that there is none.
    for (const auto& colonne : ENTETES_DOCUMENTS.colonnes)
        if (colonne.sorte == Sorte::REFERENCE && propre[colonne.nom] == Value("")) propre.mettre(colonne.nom, nullptr);
    return propre;
}

}  // namespace

// Header -------------------------------------------------------------------------------------------------------

/// What the caller leaves out.
static void completer_du_tiers(DatabaseWorker& db, Row& entete) {
    const std::string type = entete.texte("type_document");
    // Both must be empty: an address or a tax number typed by hand keeps the party's own details
    // from being mixed into it.
    if (entete.est_vide("tiers_adresse") && entete.est_vide("tiers_nif"))
        entete.mettre(termes_document::coordonnees(db, type, entete["tiers_id"]));
    // An empty due date is what triggers the search for terms. Each term then fills its column if
    // that is still empty, so a payment mode that the caller chose stays.
    if (entete.est_vide("date_echeance"))
        for (const auto& [nom, valeur] : termes_document::termes(db, type, entete["tiers_id"], entete["date_document"].vue()))
            if (entete.est_vide(nom)) entete.mettre(nom, valeur);
    // Comes after the terms, which may just have supplied the due date copied here.
    if (type == DEVIS && entete.est_vide("date_validite")) entete.mettre("date_validite", entete["date_echeance"]);
}

Row creer_entete(DatabaseWorker& db, const std::string& type_document, const Row& donnees, const std::string& numero) {
    const Acte acte = regles_documents::exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."));
    // The party goes through the same cleaning as the stored row, so the check sees what the
    // column would hold. It stands before the reservation of a number, which a refusal would
    // waste.
    if (nettoyer_entete({{"tiers_id", donnees["tiers_id"]}}).est_null("tiers_id"))
        throw RefusDocument(RefusDocument::SAISIE, tr("Sélectionnez un tiers."), {{"tiers_id", "requis"}});

    // Stock movements typed by hand have no side of their own.
    const bool vente = types_documents::est_vente(type_document) ||
                       (!types_documents::est_commercial(type_document) && egal_sans_casse(donnees.texte("sens"), "VENTE"));
    const EffetStock effet = effet_stock::du_type(db, type_document);
    const std::string login = rbac().suivre(db);
    // Starting values: `donnees` is laid over them below, and the rules on payment, status and
    // number are applied after that, so that the caller can't undo these.
    Row entete = {{"type_document", type_document},
                  {"sens", nom_sens(vente ? Sens::VENTE : Sens::ACHAT)},
                  {"tiers_type", vente ? "CLIENT" : "FOURNISSEUR"},
                  {"impact_stock", effet.impact_stock},
                  {"impact_stock_reserve_ou_commande", effet.impact_stock_reserve_ou_commande},
                  {"createur_login", login.empty() ? Value() : Value(login)}};
    const bool paye = types_documents::accepte_reglement(db, type_document);
    // The default price list comes first, else the one with the lowest id; the code is null when
    // there is none. A purchase type that takes no payment gets no price list here.
    if (vente || paye)
        entete.mettre("tarif_code",
                      db.table("tarifs").select("code").order_by("est_defaut DESC, id").first().value_or(Row())["code"]);
    entete.mettre(donnees);
    // A row copied from another document may carry its id, and the id names the record that a save
    // is about, as in `modifier_entete`.
    entete.retirer("id");
    if (types_documents::est_commercial(type_document)) completer_du_tiers(db, entete);
    accorder_paiement(entete, paye);
    // A document can't be born final, since it has no lines yet: such a status falls back to
    // SAISI.
    if (reste_a_payer::est_final(entete.texte("statut"))) entete.mettre("statut", "SAISI");
    // Must follow the line above, for it wins over SAISI and over any status that was asked for.
    if (fin_document::se_paie_comptant(db, type_document)) entete.mettre("statut", "BROUILLON");
    // Written after `donnees`, so a number found in there is replaced too.
    entete.mettre("numero", numero.empty() ? numerotation::suivant(db, type_document) : numero);

    if (!entete.est_vide("projet_code")) projets_model::tenir_ouvert(db, entete.texte("projet_code"));
    BaseModel fiche(db, ENTETES_DOCUMENTS, nettoyer_entete(entete));
    if (!fiche.save()) throw RefusDocument(RefusDocument::SAISIE, en_texte(fiche.errors()), fiche.errors());
    // The values as the model holds them after the save, which the functions for lines can take as
    // their `entete`.
    return fiche.valeurs();
}

// Compares text, which gives the order of dates when they are written year first: due 2024-03-31
// for a document of 2024-03-01 is on credit, due the same day is not. An empty due date is not
// either.
static bool est_a_terme(const Row& entete) {
    return entete.texte("date_echeance") > entete.texte("date_document");
}

/// What an invoice bills of a note is owed by the client of both.
static void exiger_sans_facture(DatabaseWorker& db, const Value& bon) {
    // What other types took of the note is no obstacle; the first invoice found is the one named.
    for (const restes::Ligne& l : restes::lire(db, bon))
        for (const restes::Prise& p : l.prises)
            if (types_documents::est_facture(p.type_document)) restes::refuser_facturee(l.ligne["designation"], p.numero);
}

void modifier_entete(DatabaseWorker& db, std::int64_t id, const Row& donnees, const Accord& accord) {
    db.bloc_repris([&] {
        const Value numero = db.fetch_scalar("SELECT numero FROM entetes_documents WHERE id = ?", {id});
        if (numero.est_null()) throw RefusDocument(RefusDocument::INTROUVABLE, tr("Pièce introuvable."));
        // Rights, the frozen state and every comparison below rest on this row, read inside the
        // block, not on what the caller had on his screen.
        const Row entete = regles_documents::tenir(db, numero.vue());
        const Acte acte = regles_documents::exiger_ecriture(tr("Vous n'avez pas le droit de modifier cette pièce."), entete);
        regles_documents::exiger_non_figee(db, entete);

        Row changes = nettoyer_entete(donnees);
        // Dropped without a refusal, so a form may send the whole header back.
        for (const char* fixe : {"id", "numero", "type_document", "sens", "impact_stock", "impact_stock_reserve_ou_commande"})
            changes.retirer(fixe);
        // Sending one of the two is enough for both to be set when the type takes no payment; when
        // neither is sent, the stored ones are left alone.
        if (changes.contient("mode_paiement_code") || changes.contient("condition_reglement_code"))
            accorder_paiement(changes, types_documents::accepte_reglement(db, entete.texte("type_document")));
        const std::string statut = changes.texte("statut");
        // Sending back the status that is already stored passes; it is the change to a cancelled
        // or final one that is refused.
        if (statut != entete.texte("statut") && (statut == "ANNULE" || reste_a_payer::est_final(statut)))
            throw RefusDocument(RefusDocument::SAISIE, tr("Une pièce se valide et s'annule par ses propres commandes."),
                                {{"statut", "réservé"}});
        // The details of the new party replace an address sent in the same call. A note that was
        // invoiced, even in part, keeps its party.
        if (!changes.est_vide("tiers_id") && changes["tiers_id"] != entete["tiers_id"]) {
            if (est_bon(entete)) exiger_sans_facture(db, numero);
            changes.mettre(termes_document::coordonnees(db, entete.texte("type_document"), changes["tiers_id"]));
        }
        // On a quote the two dates move together, and the due date wins over a validity sent along
        // with it.
        if (entete.texte("type_document") == DEVIS && changes.contient("date_echeance"))
            changes.mettre("date_validite", changes["date_echeance"]);
        // The closed period is judged with the new date, on a copy of the header with the changes
        // laid over it. An unchanged date is not questioned again.
        if (const Row datee = Row(entete).mettre(changes); datee["date_document"] != entete["date_document"])
            accord.opposer(RefusDocument::EXERCICE_CLOS, regles_documents::motif_stock_clos(db, datee));
        std::vector<std::string> colonnes;
        for (const auto& [nom, valeur] : changes)  // a phone sends more than the table keeps
            if (ENTETES_DOCUMENTS.colonne(nom)) colonnes.push_back(nom);
        // The id is added once the list of columns is made: it tells which record to write and is
        // not itself written.
        BaseModel fiche(db, ENTETES_DOCUMENTS, changes.mettre("id", id));
        if (!fiche.save_columns(colonnes)) throw RefusDocument(RefusDocument::SAISIE, en_texte(fiche.errors()), fiche.errors());
        cout_moyen::remettre_a_jour(db);
        const Row voulue = Row(entete).mettre(changes);
        // The debt changes hands with another party, or begins when a document due the same day
        // gets a later date. Moving a due date from 30 days to 60 is neither.
        const bool doit_autrement = voulue["tiers_id"] != entete["tiers_id"] || (est_a_terme(voulue) && !est_a_terme(entete));
        // An empty status means that none was sent, so the stored one goes on.
        const bool comptait = entete.texte("statut") != "BROUILLON", compte = statut.empty() ? comptait : statut != "BROUILLON";
        // A draft that becomes SAISI is counted, and so is a counted document that now owes
        // otherwise. The rest, a return to BROUILLON included, is just followed up.
        if (compte && (!comptait || doit_autrement))
            fin_document::compter(db, numero.vue(), accord);
        else
            fin_document::suivre(db, numero.vue(), accord);
    });
}

void suivre_numero(DatabaseWorker& db, const std::string& ancien, const std::string& nouveau) {
    // A movement is named after its document and line, as in "A1/L42": cutting the length of the
    // old number leaves "/L42", which goes behind the new one. `ecrire_ligne` finds movements by
    // that name, so both columns must change together.
    for (const Row& mouvement : db.find_in("mouvements_stock", "document_numero", {ancien})) {
        const std::string ligne = mouvement.texte("numero").substr(ancien.size());
        db.update("mouvements_stock", {{"numero", nouveau + ligne}, {"document_numero", nouveau}}, "id = ?", {mouvement["id"]});
    }
}

// Lines --------------------------------------------------------------------------------------------------------

std::int64_t ecrire_ligne(DatabaseWorker& db, const Row& entete, const LigneDocument& ligne) {
    Row colonnes = ligne.vers_base().mettre("document_numero", entete["numero"]);
    if (!ligne.lot_numero.empty())
        colonnes.mettre("lot_numero", lots_service::numero_connu(db, ligne.article_code, ligne.lot_numero));
    std::int64_t id = ligne.id;
    // An id of zero means a line that isn't stored yet.
    if (!id) {
        // A new order line starts with nothing delivered or invoiced, even when it is copied from
        // one that was.
        if (est_commande(entete)) colonnes.mettre("quantite_livree", 0).mettre("quantite_facturee", 0);
        id = db.insert("lignes_documents", colonnes).entier();
        taxes_service::ajouter_taxes_lignes(db, {{id, &ligne.taxes}});
        return id;
    } else {
        // Both quantities are taken out of the update, or the values held by a form would erase
        // what was delivered or invoiced.
        if (est_commande(entete)) {
            exiger_meme_unite(db, entete, ligne);
            colonnes.retirer("quantite_livree");
            colonnes.retirer("quantite_facturee");
        } else if (entete.texte("type_document") == DEVIS || est_bon(entete)) {
            exiger_meme_unite(db, entete, ligne);
        }
        db.update("lignes_documents", colonnes, "id = ?", {id});
        // A line keeps its place in the journal: under another article or in another depot, what happened there since is valued
        // again too.
        db.execute(
            "INSERT INTO stocks_a_revoir (mouvement_id, article_code, depot_code)"
            " SELECT m.id, m.article_code, COALESCE(m.depot_source_code, m.depot_destination_code) FROM mouvements_stock m"
            " WHERE m.numero = ? AND EXISTS (SELECT 1 FROM stocks_a_revoir r WHERE r.mouvement_id = m.id)"
            " AND NOT EXISTS (SELECT 1 FROM stocks_a_revoir r WHERE r.mouvement_id = m.id AND r.article_code = m.article_code"
            " AND r.depot_code = COALESCE(m.depot_source_code, m.depot_destination_code))",
            {entete.texte("numero") + "/L" + std::to_string(id)});
    }
    taxes_service::persister_taxes_ligne(db, id, ligne.taxes);
    return id;
}

void ajouter_lignes(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& lignes) {
    if (lignes.empty()) return;
    std::vector<Row> rows;
    for (const LigneDocument& ligne : lignes) {
        Row colonnes = ligne.vers_base().mettre("document_numero", entete["numero"]);
        if (!ligne.lot_numero.empty())
            colonnes.mettre("lot_numero", lots_service::numero_connu(db, ligne.article_code, ligne.lot_numero));
        if (est_commande(entete)) colonnes.mettre("quantite_livree", 0).mettre("quantite_facturee", 0);
        rows.push_back(std::move(colonnes));
    }
    // The ids must come back in the order of `rows`: `ids[i]` is paired with the taxes of
    // `lignes[i]`.
    const auto ids = inserer_lignes(db, "lignes_documents", rows);
    // Holds pointers into `lignes`, not copies, so it must not outlive this call.
    std::vector<std::pair<Value, const std::vector<taxes_service::TaxeCalculee>*>> taxes;
    for (std::size_t i = 0; i < lignes.size(); ++i) taxes.emplace_back(ids[i], &lignes[i].taxes);
    taxes_service::ajouter_taxes_lignes(db, taxes);
}

void ecrire_montants(DatabaseWorker& db, const LigneDocument& ligne) {
    // The header is not touched: its totals are out of date until the caller has them
    // recalculated.
    db.update("lignes_documents", ligne.colonnes_montants(), "id = ?", {ligne.id});
    taxes_service::persister_taxes_ligne(db, ligne.id, ligne.taxes);
}

void supprimer_ligne(DatabaseWorker& db, const Row& entete, std::int64_t id) {
    // Happens before the checks below, so a refusal relies on the caller's block to bring the
    // components back.
    supprimer_composants(db, id);
    if (est_bon(entete))
        if (const auto facture = suite(db, id)) restes::refuser_facturee((*facture)["designation"], facture->texte("numero"));
    // The other way round: goods of an invoice may be delivered by a note made from it, which
    // would lose its origin.
    if (types_documents::est_facture(entete.texte("type_document")))
        if (const auto bon = suite(db, id)) restes::refuser_suivie(entete["numero"], bon->texte("numero"));
    // For types other than orders and quotes this is false, and the two checks above are what can
    // stop them.
    const bool livree = est_commande(entete)
                            ? db.table("lignes_documents").where("id", "=", id).where("quantite_livree", ">", 0).exists()
                            : entete.texte("type_document") == DEVIS && suite(db, id);
    if (livree)
        throw RefusDocument(RefusDocument::LIGNE_LIVREE,
                            tr("Cette ligne est déjà livrée en partie : elle ne se remplace ni ne se supprime plus."));
    db.delete_from("lignes_documents", "id = ?", {id});
}

void supprimer_composants(DatabaseWorker& db, std::int64_t id) {
    db.delete_from("lignes_documents", "ligne_parent_id = ?", {id});
}

void numeroter(DatabaseWorker& db, const std::vector<Row>& lignes) {
    std::int64_t numero = 0;
    // The counter advances on each row, written or not. After the third of five lines is gone, 1,
    // 2, 4, 5 become 1, 2, 3, 4, with two updates. The rows need their `id` and `numero_ligne`.
    for (const Row& ligne : lignes)
        if (ligne.entier("numero_ligne") != ++numero)
            db.update("lignes_documents", {{"numero_ligne", numero}}, "id = ?", {ligne["id"]});
}

void retenir_stock(DatabaseWorker& db, const Row& entete) {
    std::set<std::string> articles;
    // Lines without a depot are left out, and the set names each article once.
    for (const Row& ligne : db.fetch_all("SELECT DISTINCT article_code FROM lignes_documents WHERE document_numero = ?"
                                         " AND depot_code IS NOT NULL",
                                         {entete["numero"]}))
        articles.insert(ligne.texte("article_code"));
    lots_service::retenir(db, articles);
}

void liberer_stock(DatabaseWorker& db, const Row& entete) {
    // Held before the update, which makes the triggers move the stock of these articles.
    retenir_stock(db, entete);
    // An order for 10 with 4 delivered gets 10, so nothing remains to come; a note that delivered
    // 4 gets 0, and the 4 come back. The former quantity is overwritten: whoever needs it must
    // read it before.
    db.execute("UPDATE lignes_documents SET quantite_livree = " + std::string(est_commande(entete) ? "quantite_commandee" : "0") +
                   " WHERE document_numero = ?",
               {entete["numero"]});
    cout_moyen::remettre_a_jour(db);
}

// Totals -------------------------------------------------------------------------------------------------------

Question question_lignes(const Value& numero) {
    // The id settles the order between lines that share a number.
    return {
        "SELECT id, numero_ligne, ligne_parent_id, quantite_commandee, prix_unitaire_ht, prix_net_ht, total_ligne_ht,"
        " total_taxes_ligne FROM lignes_documents WHERE document_numero = ? ORDER BY numero_ligne, id",
        {numero}};
}

std::vector<Row> lignes_stockees(DatabaseWorker& db, const Value& numero) {
    return db.fetch_all(question_lignes(numero));
}

void recalculer_totaux(DatabaseWorker& db, const Row& entete, std::optional<double> pied, const Accord& accord) {
    cout_moyen::remettre_a_jour(db);
    // Without a new discount, a sale applies the rate of its header again, because the amount
    // changes with the lines. A purchase passes none on, and its footer columns stay as they are.
    if (!pied && entete.texte("sens") == nom_sens(Sens::VENTE)) pied = entete.reel("taux_remise_global");
    ecrire_totaux(db, entete, totaux_stockes(lignes_stockees(db, entete["numero"])), pied, accord);
}

void ecrire_totaux(DatabaseWorker& db, const Row& entete, const TotauxDocument& t, std::optional<double> pied,
                   const Accord& accord, bool sans_avoir) {
    Row sommes = {{"total_ht", t.total_ht},
                  {"total_remise", t.total_remise},
                  {"total_net_ht", t.total_net_ht},
                  {"total_taxes", t.total_taxes},
                  {"total_ttc", t.total_ttc}};
    // No `pied` leaves both columns alone, whereas a `pied` of 0 clears the discount: rate and
    // amount are written as 0.
    if (pied) sommes.mettre({{"taux_remise_global", *pied}, {"montant_remise_global", *pied > 0 ? t.montant_remise_global : 0}});
    // The sums are not written here but handed over with the header, so that what depends on them
    // is followed up together.
    fin_document::suivre(db, entete, sommes, accord, sans_avoir);
}

}  // namespace ecriture_documents
