/*
 * Drives the family dialog through its real controls and checks what a save leaves in the
 * database. The fixture seeds the family VIVRES, its child RIZ and one article in RIZ, so that a
 * change made at the top can be followed down to the article. What to do in a dialog is handed
 * over before that dialog is shown, because showing it blocks until it ends. Results are then read
 * back with SQL, or from the outcome that the dialog returned.
 */
#include "ui/articles/famille_article_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "modules/societe_model.h"
#include "ui/outils/fiche_champs.h"

#include <wx/simplebook.h>

namespace {

class Famille : public FamilleArticleDialog {
public:
    using FamilleArticleDialog::champ, FamilleArticleDialog::FamilleArticleDialog, FamilleArticleDialog::montrer_page;
};

class Familles : public TestInterface {
protected:
    Familles() {
        // Named so that it lives until the constructor ends and spans the inserts below.
        const ActeLibre acte;
        EXPECT_TRUE(societe_model::options(db).mettre("module_abonnements_actif", 1).save());
        db.insert("familles_articles", {{"code", "VIVRES"}, {"libelle", "Vivres"}});
        db.insert("familles_articles", {{"code", "RIZ"}, {"libelle", "Riz"}, {"famille_parente_code", "VIVRES"}});
        db.insert("articles", {{"code", "RIZ25"}, {"designation", "Riz 25 kg"}, {"famille_code", "RIZ"}});
    }
    // Blocks in montrer() until the dialog ends, so agir has to end it, by a save that goes
    // through or by EndModal.
    IssueFiche ouvrir(const char* code, const std::function<void(Famille&)>& agir) {
        Famille fiche(nullptr, db, db.fetch_scalar("SELECT id FROM familles_articles WHERE code = ?", {code}));
        dans_la_modale([&](wxDialog&) { agir(fiche); });
        return fiche.montrer();
    }
    static void cocher(wxWindow& fiche, const char* libelle) {
        auto* coche = dynamic_cast<wxCheckBox*>(nommes(fiche, libelle).at(0));
        coche->SetValue(!coche->GetValue());
        // SetValue sends no event in wxWidgets; the click is sent by hand so that handlers of the
        // dialog run.
        wxCommandEvent clic(wxEVT_CHECKBOX, coche->GetId());
        coche->ProcessWindowEvent(clic);
    }
    std::int64_t entier(const char* sql) { return db.fetch_scalar(sql).entier(); }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
};

constexpr const char* ABONNEMENT = "Famille d'abonnement — articles réservés aux abonnements";

}  // namespace

TEST_F(Familles, passent_le_point_de_vente_a_toute_leur_branche) {
    ouvrir("VIVRES", [&](Famille& fiche) {
        cocher(fiche, "Disponible au point de vente");
        dans_la_modale([](wxDialog& question) { question.EndModal(wxYES); });
        taper('S', wxMOD_CONTROL);
    });
    // The sum is 0 only if parent and child are both off; in the subscription test, 2 means that
    // both are on.
    EXPECT_EQ(entier("SELECT SUM(disponible_pos) FROM familles_articles WHERE code IN ('VIVRES', 'RIZ')"), 0);
    EXPECT_EQ(entier("SELECT disponible_pos FROM articles WHERE code = 'RIZ25'"), 0);
}

TEST_F(Familles, deviennent_d_abonnement_avec_leurs_articles_ou_pas_du_tout) {
    ouvrir("VIVRES", [&](Famille& fiche) {
        cocher(fiche, ABONNEMENT);
        EXPECT_FALSE(fiche.champ("suivi_stock").controle()->IsEnabled());
        dans_la_modale([](wxDialog& question) { question.EndModal(wxYES); });
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(entier("SELECT SUM(est_abonnement) FROM familles_articles WHERE code IN ('VIVRES', 'RIZ')"), 2);
    EXPECT_EQ(entier("SELECT suivi_stock FROM articles WHERE code = 'RIZ25'"), 0);
    ouvrir("RIZ", [&](Famille& fiche) {
        EXPECT_FALSE(nommes(fiche, ABONNEMENT).at(0)->IsEnabled());  // as the family above
        fiche.EndModal(wxID_CANCEL);
    });
}

TEST_F(Familles, ont_leurs_taxes) {
    const auto lien = [&] { return db.fetch_one("SELECT * FROM taxes_familles WHERE famille_code = 'RIZ'"); };
    ouvrir("RIZ", [&](Famille& fiche) {
        fiche.montrer_page("③ Taxes");
        // The search starts from the current page, or it could find a control of another one.
        wxWindow& page = *premier<wxSimplebook>(fiche)->GetCurrentPage();
        premier<ui::CheckBox>(page)->SetValue(true);
        premier<ui::TextCtrl>(page)->mettre("9,5");
        taper('S', wxMOD_CONTROL);
    });
    ASSERT_TRUE(lien());
    EXPECT_EQ((*lien())["taux_personnalise"], Value(9.5));
    EXPECT_TRUE(lien()->vrai("s_applique_vente") && !lien()->vrai("s_applique_achat"));
    ouvrir("RIZ", [&](Famille& fiche) {
        fiche.montrer_page("③ Taxes");
        premier<ui::CheckBox>(*premier<wxSimplebook>(fiche)->GetCurrentPage())->SetValue(false);
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_FALSE(lien());
}

TEST_F(Familles, ne_dependent_pas_d_elles_memes) {
    const auto issue = ouvrir("VIVRES", [&](Famille& fiche) {
        // RIZ is already under VIVRES, so this would close a loop. The refused save leaves the
        // dialog open, and it is cancelled by hand.
        fiche.champ("famille_parente_code").mettre("RIZ");
        taper('S', wxMOD_CONTROL);
        fiche.EndModal(wxID_CANCEL);
    });
    EXPECT_EQ(issue, IssueFiche::ANNULEE);
}
