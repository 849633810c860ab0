#include "ui/documents/piece_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/postes/presence.h"
#include "services/recherche/recherche_service.h"
#include "services/stock/mouvements_service.h"
#include "ui/documents/piece_bande.h"
#include "ui/documents/piece_entete.h"
#include "ui/documents/piece_lignes.h"
#include "ui/outils/searchable_combo_box.h"

using testing::HasSubstr;

namespace {

class SaisieDePiece : public TestInterface {
protected:
    static constexpr const char* DEPOT = "DEPOT-PRINCIPAL";

    SaisieDePiece() {
        presence().connecter(db, {.login = "admin"});
        creer(CLIENTS, {{"code", "BINTA"}, {"raison_sociale", "Binta Traoré"}});
        creer(CLIENTS, {{"code", "KOUASSI"}, {"raison_sociale", "Établissements Kouassi & Fils"}});
        article("RIZ", "Riz parfumé 25 kg", 18500, 40);
        article("SEL", "Sel fin 1 kg", 350, 200);
        article("HUILE", "Huile de palme 5 l", 6200, 3);
    }
    ~SaisieDePiece() override { presence().quitter(db); }

    void creer(const ModelDef& def, const Row& valeurs) {
        BaseModel fiche(db, def, valeurs);
        EXPECT_TRUE(fiche.save()) << en_texte(fiche.errors());
    }
    void article(const char* code, const char* designation, double prix, double quantite) {
        creer(ARTICLES, {{"code", code}, {"designation", designation}, {"prix_vente_ht", prix}, {"vendre_en_negatif", 0}});
        mouvements_service::creer_entree(
            db, {.article_code = code, .depot_code = DEPOT, .quantite = quantite, .prix_unitaire = prix / 2});
    }
    void ecrire(std::string_view texte) {
        for (const char c : texte) taper(c);
    }
    PieceDialog& ouvrir(const std::string& numero = {}) {
        auto* dialogue = new PieceDialog(nullptr, db, "FACTURE_VENTE", numero);
        montrer(*dialogue);
        laisser_faire();
        return *dialogue;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    DatabaseWorker& db = *base;
};

}  // namespace

TEST_F(SaisieDePiece, une_facture_entiere_au_clavier_se_retrouve_et_se_rouvre) {
    auto& facture = ouvrir();
    ecrire("KOUA");
    taper(WXK_RETURN);  // the client that the list proposes
    taper(WXK_RETURN);  // saves the head
    ASSERT_NE(facture.numero(), "");
    for (const auto& [article, quantite] : {std::pair("RIZ", "2"), {"SEL", "12"}, {"HUILE", "1"}}) {
        ecrire(article);
        taper(WXK_RETURN);
        ecrire(quantite);
        taper(WXK_RETURN);
    }
    taper(WXK_RETURN, wxMOD_CONTROL);

    const Row entete = db.table("entetes_documents").where("numero", "=", facture.numero()).first().value();
    EXPECT_EQ(entete.texte("statut"), "VALIDE");
    EXPECT_EQ(entete.reel("total_net_ht"), 2 * 18500 + 12 * 350 + 6200);
    facture.Close();

    const auto trouves = recherche_service::rechercher(db, "kouassi " + aujourdhui().substr(0, 4), {"DOC:FACTURE_VENTE"});
    ASSERT_THAT(trouves, testing::SizeIs(1));
    EXPECT_EQ(trouves.front().cle.texte(), facture.numero());
    EXPECT_EQ(premier<PieceLignes>(ouvrir(trouves.front().cle.texte()))->GetItemCount(), 3);
}
