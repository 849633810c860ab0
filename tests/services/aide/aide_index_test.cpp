// The search of the manual, as people type.

#include "services/aide/aide_index.h"

#include <gmock/gmock.h>

TEST(RechercheAide, comprend_les_mots_des_gens) {
    const std::pair<const char*, const char*> CAS[] = {
        {"facture", "facture-vente"},
        {"clients", "clients"},
        {"imprimente", "imprimante-tickets"},
        {"annuler facture", "facture-vente"},
        {"facture annuler", "facture-vente"},
        {"peremption", "suivi-lots"},
        {"PÉREMTION", "suivi-lots"},
        {"whatsap", "envoi"},
        {"mot passe oublie", "mot-de-passe"},
        {"le prix de gros", "tarifs"},
        {"coupur", "coupure"},
        {"rendre monnaie", "journee-caisse"},
        {"sauvegarde usb", "sauvegarde"},
        // A shopkeeper
        {"client mauvais payeur", "clients"},
        {"ecrire une facture", "facture-vente"},
        {"j'ai oublié le code", "mot-de-passe"},
        {"annuler une vente", "facture-vente"},
        {"augmenter tous les prix", "changer-les-prix"},
        {"mon ordinateur est cassé", "restauration"},
        {"facture proforma", "devis"},
        {"nouveau vendeur", "utilisateurs-droits"},
        // A cashier
        {"le tiroir ne s'ouvre pas", "imprimante-tickets"},
        {"l'imprimante marche pas", "imprimante-tickets"},
        {"j'ai trop rendu", "erreur-caisse"},
        {"ticket z", "caisse-session"},
        {"mettre un ticket en attente", "pos-vente"},
        {"le client rapporte un article", "retour-vente"},
        // A storekeeper
        {"faire l'inventere", "inventaire"},
        {"marchandise cassée", "mouvements"},
        {"rupture de stock", "commande-fou"},
        // An accountant
        {"qui n'a pas encore payé", "envoi"},
        {"cheque sans provision", "encaissements"},
        {"relevé de compte d'un client", "grands-livres"},
        {"avance sur salaire", "bulletins"},
        {"payer la cnss", "bulletins"},
        {"payer la tva", "taxes"},
        {"rapprochement bancaire", "portefeuilles"},
        {"licencier un employé", "employes"},
        {"zzz", ""},
        {"é", ""},
    };
    for (const auto& [texte, rubrique] : CAS) {
        const auto trouvees = aide_index::rechercher(texte);
        EXPECT_EQ(trouvees.empty() ? "" : trouvees.front(), rubrique) << texte;
    }
    EXPECT_EQ(aide_index::rechercher("client mauvais payeur").at(1), "envoi") << "what he owes is asked for";
}
