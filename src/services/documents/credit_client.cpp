/*
 * Answers with a text to show when a client should get no more on credit, and with an empty one
 * otherwise. The checks on a document find its client, then weigh his blocked account or his debt
 * against his limit. The debt is read with his row held when a transaction is open, so the figure
 * stays true until the writing is done.
 */
#include "services/documents/credit_client.h"

#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "utils/affichage.h"
#include "utils/langues.h"

namespace credit_client {

namespace {

std::optional<Row> client(DatabaseWorker& db, const Row& facture) {
    return db.fetch_one("SELECT id, raison_sociale, plafond_credit, est_bloque, motif_blocage FROM clients WHERE id = ?",
                        {facture["tiers_id"]});
}

bool depasse(DatabaseWorker& db, const Row& client, double du) {
    // A limit of zero or less means that there is none.
    const double plafond = client.reel("plafond_credit");
    return plafond > 0 && Devise(db).depasse(du, plafond);
}

/// Its payment will be written with its validation.
bool sera_payee(DatabaseWorker& db, const Row& facture) {
    // True when the option to write payments is on and the mode is either empty or one that counts
    // as money.
    const std::string mode = facture.texte("mode_paiement_code");
    return societe_model::options(db)["generation_auto_paiement_vente"].vrai() &&
           (mode.empty() || db.table("modes_paiement").where("code", "=", mode).where_raw(tiers_model::EST_ARGENT).exists());
}

}  // namespace

double doit(DatabaseWorker& db, const Value& client_id) {
    // The row is held before the debt is read; the other way round, a sale elsewhere could slip in
    // between.
    if (db.in_transaction()) db.tenir("clients", "est_bloque", "id = ?", {client_id});
    return dettes::de(db, tiers_model::CLIENT, client_id).montant;
}

std::string depassement(DatabaseWorker& db, const Row& client, double du) {
    if (!depasse(db, client, du)) return {};
    return tr("Avec cette vente, {client} devrait {du}, au-delà de son plafond de {plafond}.",
              {{"client", client["raison_sociale"]},
               {"du", affichage::montant(du)},
               {"plafond", affichage::montant(client.reel("plafond_credit"))}});
}

std::string blocage(DatabaseWorker& db, const Row& facture) {
    const std::string type = facture.texte("type_document");
    // Other types skip the lookup and give an empty text, as does a client who isn't found.
    const auto qui = type == "FACTURE_VENTE" || type == "BON_LIVRAISON_CLI" ? client(db, facture) : std::nullopt;
    if (!qui || !qui->vrai("est_bloque")) return {};
    const std::string motif = qui->texte("motif_blocage");
    return tr("Le client « {nom} » est bloqué.", {{"nom", (*qui)["raison_sociale"]}}) + (motif.empty() ? "" : "\n" + motif);
}

// With a limit of 1000, a debt of 900 and a new invoice of 300, a sale on terms is judged on 1200
// and refused, a cash one on 900 and let through. If that invoice is already in the 900, it is
// taken out first, and the sale on terms is judged on 900.
std::string depassement(DatabaseWorker& db, const Row& facture, bool final) {
    const double reste = reste_a_payer::de(facture);
    const auto qui = reste > 0 && facture.texte("type_document") == "FACTURE_VENTE" ? client(db, facture) : std::nullopt;
    if (!qui || qui->reel("plafond_credit") <= 0) return {};
    // What is saved and counts is in his debt.
    const double autres = doit(db, (*qui)["id"]) - (!facture.est_vide("id") && reste_a_payer::compte(facture) ? reste : 0);
    // Dates are compared as text, so an empty due date comes before any other and counts as cash.
    const bool au_comptant =
        facture.texte("date_echeance") <= facture.texte("date_document") || (!final && sera_payee(db, facture));
    if (!au_comptant) return depassement(db, *qui, autres + reste);
    if (!depasse(db, *qui, autres)) return {};
    return tr("{client} doit déjà {du}, au-delà de son plafond de {plafond}.",
              {{"client", (*qui)["raison_sociale"]},
               {"du", affichage::montant(autres)},
               {"plafond", affichage::montant(qui->reel("plafond_credit"))}});
}

}  // namespace credit_client
