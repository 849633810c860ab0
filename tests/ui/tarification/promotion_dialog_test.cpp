/*
 * Fills in the promotion window as a user would, then asks the price resolver what an article
 * costs, so that the saved promotion is judged by its effect. The steps inside the window are
 * handed over first and run once it opens; a box that a save brings up needs its own answer
 * prepared before the keys are sent. A save that is refused or questioned leaves the window open,
 * and the same steps go on to correct it and save again. Prices start from a catalogue price of
 * 1000 unless a test gives another.
 */
#include "ui/tarification/promotion_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "services/tarification/promotions_service.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/widgets.h"

namespace {

class Promotion : public PromotionDialog {
public:
    using PromotionDialog::champ, PromotionDialog::PromotionDialog, PromotionDialog::montrer_page;
    // In wxWidgets SetSelection sends no event, so the change is sent by hand; without it the
    // window would not learn that the scope has changed.
    void choisir_portee(int entree) {
        auto* choix = dynamic_cast<ui::Choice*>(champ("portee").controle());
        choix->SetFocus();
        choix->SetSelection(entree);
        wxCommandEvent change(wxEVT_CHOICE, choix->GetId());
        choix->ProcessWindowEvent(change);
    }
};

class Promotions : public TestInterface {
protected:
    Promotions() {
        db.insert("familles_articles", {{"code", "VIV"}, {"libelle", "Vivres"}});
        db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}, {"famille_code", "VIV"}});
        db.insert("articles", {{"code", "CLOU"}, {"designation", "Clou"}});
    }
    // A new resolver is built for each call, so it works from what is saved at that moment. The
    // day is the first ten characters of the server's date and time.
    double prix(const char* article, double catalogue = 1000) {
        return promotions_service::PromotionResolver(db, db.maintenant_serveur().substr(0, 10)).resoudre(article, catalogue).prix;
    }
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
};

}  // namespace

TEST_F(Promotions, ne_gardent_que_la_portee_choisie) {
    Promotion fiche(nullptr, db);
    dans_la_modale([&](wxDialog&) {
        for (const auto& [colonne, valeur] : {std::pair{"code", "ETE"}, {"libelle", "Soldes d'été"}, {"valeur", "10"}})
            fiche.champ(colonne).mettre(valeur);
        fiche.montrer_page("② Portée");
        fiche.choisir_portee(3);  // a list of articles, typed
        // The field has no name of its own here and is found through its label: the first text
        // field under the same parent.
        auto* code = premier<ui::TextCtrl>(*nommes(fiche, "Code article, puis ENTRÉE :").at(0)->GetParent());
        activer(fiche);
        code->SetFocus();
        code->mettre("CLOU");
        taper(WXK_RETURN);
        // Moving from the list of articles to families must drop CLOU, which was typed under the
        // earlier scope.
        fiche.choisir_portee(2);
        // The family scope is still empty, so the first save is refused; the second comes after a
        // family is added.
        dans_la_modale([](wxDialog& refus) { refus.EndModal(wxOK); });  // no family yet
        taper('S', wxMOD_CONTROL);
        auto* famille = premier<ui::Choice>(*nommes(fiche, "+ Ajouter").at(0)->GetParent());
        famille->SetSelection(0);
        presser(fiche, "+ Ajouter");
        activer(fiche);
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    // RIZ belongs to the chosen family and loses 10 %: 1000 becomes 900. No article row is left
    // from the abandoned list.
    EXPECT_EQ(prix("RIZ"), 900);
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM promotions_articles"), Value(0));
}

TEST_F(Promotions, demandent_une_fois_avant_de_prendre_tout_le_catalogue) {
    Promotion fiche(nullptr, db);
    dans_la_modale([&](wxDialog&) {
        for (const auto& [colonne, valeur] : {std::pair{"code", "RIZ"}, {"libelle", "Promo riz"}, {"valeur", "10"}})
            fiche.champ(colonne).mettre(valeur);
        taper('S', wxMOD_CONTROL);
        // The first save writes nothing and shows the scope instead. Saving again without touching
        // it confirms the whole catalogue, so CLOU, which nobody named, drops to 900.
        EXPECT_EQ(prix("CLOU"), 1000);
        EXPECT_TRUE(fiche.champ("portee").controle()->IsShownOnScreen());
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    EXPECT_EQ(prix("CLOU"), 900);
}

TEST_F(Promotions, un_article_scanne_devant_leur_portee_en_est) {
    db.execute("UPDATE articles SET code_barre = '3017620422003' WHERE code = 'RIZ'");
    Promotion fiche(nullptr, db);
    dans_la_modale([&](wxDialog&) {
        for (const auto& [colonne, valeur] : {std::pair{"code", "RIZ"}, {"libelle", "Promo riz"}, {"valeur", "10"}})
            fiche.champ(colonne).mettre(valeur);
        fiche.montrer_page("② Portée");
        fiche.champ("portee").controle()->SetFocus();
        // The focus is on the scope, not on a text field, yet the scan makes RIZ the scope. One
        // save is then enough, and CLOU keeps its price.
        scanner("3017620422003");
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    EXPECT_EQ(prix("RIZ"), 900);
    EXPECT_EQ(prix("CLOU"), 1000);
}

TEST_F(Promotions, a_prix_fixe_disent_leur_prix) {
    Promotion fiche(nullptr, db);
    dans_la_modale([&](wxDialog&) {
        for (const auto& [colonne, valeur] :
             {std::pair{"code", "FIN"}, {"libelle", "Fin de série"}, {"type_remise", "PRIX_FIXE"}})
            fiche.champ(colonne).mettre(valeur);
        // A fixed price without an amount is not saved: the window stays open for the value typed
        // next.
        taper('S', wxMOD_CONTROL);
        fiche.champ("valeur").mettre(750);
        // One price for the whole catalogue is rarely meant.
        dans_la_modale([](wxDialog& question) { presser(question, "Non"); });
        taper('S', wxMOD_CONTROL);
        activer(fiche);
        dans_la_modale([](wxDialog& question) { presser(question, "Oui"); });
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    EXPECT_EQ(prix("CLOU"), 750);
    // The lower of the two prices holds: 750 replaces 1000 but not 600.
    EXPECT_EQ(prix("CLOU", 600), 600);  // it never raises one
}
