/*
 * Drives the parameters dialog and its taxes page against a fresh SQLite company. The dialog tests
 * go through rights, the remembered tab and the question asked on closing with unsaved input. The
 * last test puts the taxes page alone in a frame and reads the regime back from the base after
 * each save, so what counts is what was stored and not what the buttons show.
 */
#include "ui/parametres/params_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "config/user_prefs.h"
#include "services/tarification/taxes_service.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/tarification/parametres_taxes_panel.h"

using testing::IsEmpty;

namespace {

class Parametres : public TestInterface {
protected:
    /// The page in front.
    static wxWindow& page(wxWindow& fenetre) { return *premier<ui::Simplebook>(fenetre)->GetCurrentPage(); }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
};

}  // namespace

TEST_F(Parametres, montrent_les_onglets_permis_et_reviennent_au_dernier) {
    connecter("awa", {{"modes_paiement", {"LIST"}}, {"types_taxes", {"LIST"}}});
    {
        ParamsDialog fenetre(nullptr, *base);
        montrer(fenetre);
        EXPECT_EQ(premier<ui::Simplebook>(fenetre)->GetPageCount(), 2u);
        ASSERT_NE(premier<ListePanel>(page(fenetre)), nullptr);
        // The user holds LIST and nothing more on this table, so the page opens with its creation
        // button greyed.
        EXPECT_FALSE(nommes(page(fenetre), "Nouveau").at(0)->IsEnabled());
        premier<ui::VerticalTabBar>(fenetre)->SetFocus();
        taper(WXK_DOWN);  // its group is folded
        EXPECT_EQ(premier<ui::Simplebook>(fenetre)->GetSelection(), 0);
    }
    // The dialog picks its first page from this preference, so it has to be written before the
    // next one is built.
    save_parametres_prefs({.dernier_onglet = "Taxes"});
    ParamsDialog fenetre(nullptr, *base);
    montrer(fenetre);
    EXPECT_NE(premier<ParametresTaxesPanel>(page(fenetre)), nullptr);
    EXPECT_THAT(textes_coupes(fenetre), IsEmpty());
}

TEST_F(Parametres, ce_qui_n_est_pas_enregistre_se_demande_avant_de_fermer) {
    save_parametres_prefs({.dernier_onglet = "Taxes"});
    ParamsDialog fenetre(nullptr, *base);
    dans_la_modale([&](wxDialog&) {
        laisser_faire();
        dynamic_cast<ui::RadioButton*>(nommes(page(fenetre), "Totalement exonéré").at(0))->SetValue(true);
        // The question opens from inside the press on "Fermer", so its answer must be armed first.
        dans_la_modale([](wxDialog& question) { presser(question, "Oui"); });
        presser(fenetre, "Fermer");
    });
    fenetre.ShowModal();
    EXPECT_EQ(taxes_service::regime_taxes(*base).regime, taxes_service::EXONERE);
}

TEST_F(Parametres, une_societe_exoneree_fige_ses_taxes) {
    auto* cadre = new ui::Frame(nullptr, "Taxes");
    cadre->SetClientSize(900, 560);
    auto* taxes = new ParametresTaxesPanel(cadre, *base);
    taxes->SetSize(cadre->GetClientSize());
    montrer(*cadre);
    const auto choisir = [&](const char* regime) {
        auto* bouton = dynamic_cast<ui::RadioButton*>(nommes(*taxes, regime).at(0));
        bouton->SetValue(true);
        // In wxWidgets SetValue sends no event, so the click is sent by hand for the panel to
        // react to the choice.
        wxCommandEvent clic(wxEVT_RADIOBUTTON, bouton->GetId());
        bouton->ProcessWindowEvent(clic);
        presser(*taxes, "Enregistrer");
    };
    const auto regime = [&] { return taxes_service::regime_taxes(*base).regime; };

    choisir("Exonéré sauf :");  // no tax was chosen
    EXPECT_EQ(regime(), taxes_service::ASSUJETTI);
    choisir("Totalement exonéré");
    EXPECT_EQ(regime(), taxes_service::EXONERE);
    EXPECT_FALSE(nommes(*taxes, "Nouveau").at(0)->IsEnabled());
    choisir("Assujetti");
    EXPECT_TRUE(nommes(*taxes, "Nouveau").at(0)->IsEnabled());
}
