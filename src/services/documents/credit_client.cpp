#include "services/documents/credit_client.h"

#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "utils/affichage.h"
#include "utils/langues.h"

namespace credit_client {

std::string depassement(DatabaseWorker& db, const Row& client, double du) {
    const double plafond = client.reel("plafond_credit");
    if (plafond <= 0 || !Devise(db).depasse(du, plafond)) return {};
    return tr("Avec cette vente, {client} devrait {du}, au-delà de son plafond de {plafond}.",
              {{"client", client["raison_sociale"]}, {"du", affichage::montant(du)}, {"plafond", affichage::montant(plafond)}});
}

std::string objection(DatabaseWorker& db, const Row& facture) {
    const auto client = db.fetch_one(
        "SELECT id, raison_sociale, plafond_credit, est_bloque, motif_blocage FROM clients WHERE id = ?", {facture["tiers_id"]});
    if (!client) return {};
    if (client->vrai("est_bloque")) {
        const std::string motif = client->texte("motif_blocage");
        return tr("Le client « {nom} » est bloqué.", {{"nom", (*client)["raison_sociale"]}}) +
               (motif.empty() ? "" : "\n" + motif);
    }
    if (client->reel("plafond_credit") <= 0 || facture.texte("date_echeance") <= facture.texte("date_document")) return {};
    const double reste = reste_a_payer::compte(facture) ? 0 : reste_a_payer::de(facture);  // what counts is in his debt
    return depassement(db, *client, dettes::de(db, tiers_model::CLIENT, (*client)["id"]).montant + reste);
}

}  // namespace credit_client
