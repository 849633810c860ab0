// A line knows the line that it comes from.

#include "services/documents/restes.h"
#include "services/documents/avoirs.h"
#include "services/documents/documents_service.h"
#include "services/documents/pieces_de_test.h"

using documents_service::transformer;
using testing::ElementsAre;

namespace {

class Restes : public PiecesDeTest {
protected:
    /// "livrée/facturée", or what is left of each line by another measure.
    std::vector<double> reste(const std::string& numero, double (restes::Ligne::*mesure)() const) {
        std::vector<double> quantites;
        for (const auto& l : restes::lire(db, numero)) quantites.push_back((l.*mesure)());
        return quantites;
    }
};
SUR_CHAQUE_MOTEUR(Restes);

}  // namespace

TEST_P(Restes, d_anciennes_pieces_sont_rattachees_ou_c_est_certain) {
    article("RIZ", 1000, 50);
    option("taxe_defaut_vente", nullptr);
    const Row cher = {{"article_code", "RIZ"}, {"quantite", 6}}, solde = {{"article_code", "RIZ"}, {"quantite", 4}, {"remise", 10}};
    const std::string devis = enregistrer("DEVIS_PROFORMA", {solde, cher}),
                      facture = transformer(db, devis, "FACTURE_VENTE", {.statut = "VALIDE"}), avoir = avoirs::creer(db, facture);
    auto autre = recu("AVOIR_FINANCIER", {{{"article_code", "RIZ"}, {"quantite", 1}, {"prix_unitaire_ht", 500}}});
    const std::string doute = documents_recus::enregistrer(db, autre).document.entete.texte("numero");
    db.update("entetes_documents", {{"document_origine_numero", facture}}, "numero = ?", {doute});
    db.execute("UPDATE lignes_documents SET ligne_origine_id = NULL");
    EXPECT_THAT(reste(devis, &restes::Ligne::a_facturer), ElementsAre(4, 6));

    restes::rattacher_anciennes(db);
    EXPECT_THAT(reste(devis, &restes::Ligne::a_facturer), ElementsAre(0, 0));
    EXPECT_THAT(reste(facture, &restes::Ligne::a_rendre), ElementsAre(4, 6));
    EXPECT_THAT(reste(facture, &restes::Ligne::a_crediter), ElementsAre(0, 0));
    EXPECT_TRUE(db.table("lignes_documents").where("document_numero", "=", doute).where_raw("ligne_origine_id IS NULL").exists());
}
