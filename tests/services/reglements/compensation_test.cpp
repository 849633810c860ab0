// A credit that pays an invoice without money.

#include "services/reglements/compensation.h"
#include "base/nombres.h"
#include "modules/dettes.h"
#include "modules/reglements_model.h"
#include "services/documents/documents_service.h"
#include "services/documents/pieces_de_test.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"

namespace {

class Compensation : public PiecesDeTest {
protected:
    // Clears the default sales tax first, so the price given before tax is also the total: 300 in,
    // 300 due.
    std::string piece(const char* type, double ttc) {
        option("taxe_defaut_vente", nullptr);
        return enregistrer(type, {{{"designation", "Divers"}, {"prix_unitaire_ht", ttc}}});
    }
    std::string reste(const std::string& numero) { return nombre_en_texte(entete(numero).reel("montant_restant")); }
};
SUR_CHAQUE_MOTEUR(Compensation);

}  // namespace

TEST_P(Compensation, un_retour_paie_une_facture_et_tout_s_annule_ensemble) {
    const std::string petite = piece("FACTURE_VENTE", 300), grande = piece("FACTURE_VENTE", 1000),
                      retour = piece("RETOUR_VENTE", 500);
    const auto client = entete(grande)["tiers_id"];
    // Both invoices are still owed, so both are offered for this credit. Once the credit is used
    // up, the same call returns an empty list.
    ASSERT_EQ(compensation::factures(db, entete(retour)).size(), 2u);
    // The amount deducted is the smaller of what the invoice owes and what the credit has left:
    // min(300, 500) = 300, then min(1000, 200) = 200.
    EXPECT_EQ(compensation::deduire(db, retour, petite), 300);
    EXPECT_EQ(compensation::deduire(db, retour, grande), 200);
    EXPECT_EQ(reste(petite) + " " + reste(grande) + " " + reste(retour), "0 800 0");
    EXPECT_TRUE(compensation::factures(db, entete(retour)).empty());
    EXPECT_EQ(dettes::de(db, tiers_model::CLIENT, client).montant, 800);
    // The debt fell by 500 but no wallet moved, and the ARGENT condition and the payments total
    // both leave these entries out.
    for (const auto& p : tresorerie_service::portefeuilles(db)) EXPECT_EQ(p.solde, 0) << p.libelle;
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM reglements r WHERE " + reglements_model::ARGENT).entier(), 0);
    EXPECT_EQ(reglements_model::total(db, {}), 0);

    // The entry that links the credit to the large invoice is cancelled like a payment. Both sides
    // get their 200 back, while the 300 on the small invoice stays: 500 - 300 = 200.
    const std::string moitie =
        db.fetch_scalar("SELECT reglement_numero FROM affectations_reglements WHERE document_numero = ?", {grande}).texte();
    reglements_service::annuler(db, moitie, "Erreur");
    EXPECT_EQ(reste(grande) + " " + reste(retour), "1000 200");
}
