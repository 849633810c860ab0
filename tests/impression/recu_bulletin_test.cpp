// Receipts and payslips, from the base to the page.

#include "aide/pages_pdf.h"
#include "aide/societe_de_test.h"
#include "impression/pieces_pdf.h"
#include "impression/recu_imprime.h"

#include <gmock/gmock.h>

using testing::AllOf;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

class Paiements : public SocieteDeTest {
protected:
    std::vector<std::string> imprimer(PiecePdf genre, const std::string& numero) {
        pieces_pdf::ecrire(db, genre, numero, base.dossier() / "p.pdf");
        return pages_pdf(base.dossier() / "p.pdf");
    }
    std::int64_t employe() {
        return db
            .insert("employes", {{"code", "E1"},
                                 {"raison_sociale", "Awa"},
                                 {"prenom", "Awa"},
                                 {"nom", "NZE"},
                                 {"civilite", "Mme"},
                                 {"situation_familiale", "MARIE"},
                                 {"date_embauche", "2023-12-15"}})
            .entier();
    }
    std::string reglement(const Row& donnees) {
        const std::string numero = "RGL/" + std::to_string(++rang),
                          mode = db.fetch_scalar("SELECT MIN(code) FROM modes_paiement").texte();
        Row row = {{"numero", numero},           {"type_reglement", "ENCAISSEMENT_CLIENT"},
                   {"sens", "ENCAISSEMENT"},     {"tiers_nom", "Binta"},
                   {"mode_paiement_code", mode}, {"statut", "AFFECTE"}};
        db.insert("reglements", row.completer(donnees));
        return numero;
    }

    int rang = 0;
};
SUR_CHAQUE_MOTEUR(Paiements);

}  // namespace

TEST_P(Paiements, un_recu_dit_ce_qui_est_affecte_et_ce_qui_reste) {
    const std::string numero = reglement({{"montant", 100'000}, {"montant_applique", 60'000}, {"statut", "ANNULE"}});
    db.insert("entetes_documents", {{"numero", "FAV-1"},
                                    {"type_document", "FACTURE_VENTE"},
                                    {"sens", "VENTE"},
                                    {"tiers_type", "CLIENT"},
                                    {"tiers_nom", "Binta"},
                                    {"date_document", "2026-03-05"}});
    db.insert("affectations_reglements",
              {{"reglement_numero", numero}, {"document_numero", "FAV-1"}, {"montant_affecte", 60'000}});
    EXPECT_EQ(charger_recu(db, numero).filigrane, "ANNULÉ");
    EXPECT_THAT(
        imprimer(PiecePdf::RECU, numero),
        ElementsAre(AllOf(HasSubstr("REÇU DE PAIEMENT"), HasSubstr("N° RGL/1"), HasSubstr("100 000 FCFA"),
                          HasSubstr("CENT MILLE FRANCS CFA"), ContainsRegex("FAV-1 +FACTURE DE VENTE +05/03/2026 +60 000"),
                          HasSubstr("Total affecté : 60 000 FCFA"), HasSubstr("Solde non affecté : 40 000 FCFA"),
                          HasSubstr("LE PAYEUR"))));

    const std::string sortie = reglement({{"sens", "DECAISSEMENT"}, {"type_reglement", "AUTRE"}, {"notes", "Dépense DEP-1"}});
    const RecuImprime recu = charger_recu(db, sortie);
    EXPECT_EQ(recu.titre, "PIÈCE DE PAIEMENT");
    EXPECT_EQ(recu.nature, "Paiement dépense");
    EXPECT_THAT(imprimer(PiecePdf::RECU, sortie)[0], Not(HasSubstr("PIÈCES RÉGLÉES")));
    EXPECT_THROW(charger_recu(db, "RGL/9"), PieceIntrouvable);
}
