#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "modules/societe_model.h"
#include "ui/accueil/ecrans.h"
#include "ui/outils/formulaire.h"
#include "ui/parametres/onglet_reglages.h"

using testing::IsEmpty;

namespace {

class Reglages : public TestInterface {
protected:
    /// A tab of the parameters, on the screen.
    OngletReglages& ouvrir(const char* titre) {
        auto* cadre = new ui::Frame(nullptr, titre);
        cadre->SetClientSize(890, 620);
        auto* onglet = dynamic_cast<OngletReglages*>(ecrans::onglet(titre)(cadre, *base));
        onglet->SetSize(cadre->GetClientSize());
        montrer(*cadre);
        return *onglet;
    }
    /// Types into the field under this label.
    static void saisir(wxWindow& ou, std::string_view libelle, const char* texte) {
        dynamic_cast<FormField&>(*nommes(ou, libelle).at(0)->GetParent()).mettre(texte);
    }
    Row societe() { return societe_model::parametres(*base).valeurs(); }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
};

}  // namespace

TEST_F(Reglages, une_societe_se_presente) {
    OngletReglages& onglet = ouvrir("Société");
    EXPECT_THAT(textes_coupes(onglet), IsEmpty());
    saisir(onglet, "Capital social", "1 500 000,5");
    EXPECT_FALSE(onglet.enregistrer());  // without a name
    EXPECT_TRUE(societe_model::parametres(*base).est_nouveau());

    saisir(onglet, "Raison sociale *", "Quincaillerie du Port");
    ASSERT_TRUE(onglet.enregistrer());
    EXPECT_EQ(societe().texte("raison_sociale"), "Quincaillerie du Port");
    EXPECT_EQ(societe().reel("capital_social"), 1500000.5);
    EXPECT_EQ(societe().texte("devise_code"), "XAF");

    // What another station changed meanwhile stays.
    base->update("parametres_societe", {{"ville", "Libreville"}}, "id = 1");
    saisir(onglet, "Capital social", "beaucoup");
    EXPECT_FALSE(onglet.enregistrer());
    saisir(onglet, "Capital social", "2000000");
    ASSERT_TRUE(onglet.enregistrer());
    EXPECT_EQ(societe().texte("ville"), "Libreville");
    EXPECT_EQ(societe().reel("capital_social"), 2000000);
}
