// The sheet of a project: its pieces are written at once, its record waits, and nothing changes in a closed one.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "db/query_builder.h"
#include "modules/societe_model.h"
#include "services/projets/projets_service.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/liste_a_cocher.h"
#include "ui/projets/projet_dialog.h"

using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Makes these members of ProjetDialog reachable from the tests. The sheets are built as this type
// so that the modal handlers can cast the wxDialog they receive back to it.
class Fiche : public ProjetDialog {
public:
    using ProjetDialog::champ, ProjetDialog::montrer_page, ProjetDialog::ProjetDialog;
};

class FichesDeProjet : public TestInterface {
protected:
    FichesDeProjet() {
        societe_model::options(db);
        db.update("options_logiciel", {{"module_projets_actif", 1}}, "1 = 1");
        // An expense that belongs to no project yet, ready to be attached by the tests.
        db.insert("depenses", {{"numero", "D1"},
                               {"date_depense", "2026-03-01"},
                               {"libelle", "Sable"},
                               {"montant_ht", 5000},
                               {"montant_ttc", 5000},
                               {"statut", "VALIDE"}});
    }
    std::string libelle(const char* code) {
        return db.fetch_scalar("SELECT libelle FROM projets WHERE code = ?", {code}).texte();
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    // Has to stay below base: members are built in the order they are declared, and this reference
    // needs the base to exist.
    BaseEcrite& db = *base;
};

}  // namespace

TEST_F(FichesDeProjet, un_nouveau_projet_reste_ouvert_pour_ses_pieces) {
    // Nothing in here runs until montrer opens the sheet at the end of the test; that call then
    // blocks until the sheet closes.
    dans_la_modale([&](wxDialog& dialogue) {
        auto& fiche = dynamic_cast<Fiche&>(dialogue);
        EXPECT_THAT(textes_coupes(fiche), IsEmpty());
        fiche.champ("libelle").mettre("Villa");
        fiche.champ("budget_depenses").mettre(2500.5);
        // Ctrl+S writes the new project and leaves the sheet open, which gives the pieces a
        // project code to point to.
        taper('S', wxMOD_CONTROL);
        laisser_faire();
        EXPECT_EQ(db.fetch_scalar("SELECT budget_depenses FROM projets").reel(), 2500.5);

        fiche.montrer_page("③ Dépenses");
        dans_la_modale([&](wxDialog& choix) {
            presser(choix, "Tout sélectionner");
            presser(choix, "Rattacher la sélection");
        });
        // Searches from the bar that holds "Nouvelle dépense...", so that the button pressed is
        // the one of the expenses.
        presser(*nommes(fiche, "Nouvelle dépense...").at(0)->GetParent(), "Rattacher...");
        // The link is already in the base although the sheet was not saved again.
        EXPECT_EQ(db.table("depenses").where_null("projet_code", false).count(), 1);
        // With no income and 5000 of expenses the result is 0 - 5000, written with a narrow
        // no-break space (U+202F) between the thousands.
        EXPECT_THAT(textes(fiche), HasSubstr("Perte HT : -5\u202F000"));
        fiche.Close();
    });
    // Closing the window still reports a creation, since the project was saved earlier on.
    EXPECT_EQ(Fiche(nullptr, db).montrer(), IssueFiche::CREEE);
}

TEST_F(FichesDeProjet, supprime_ailleurs_il_se_recree) {
    const auto id = db.insert("projets", {{"code", "P1"}, {"libelle", "Villa"}, {"budget_depenses", 700}}, "id");
    dans_la_modale([&](wxDialog& dialogue) {
        auto& fiche = dynamic_cast<Fiche&>(dialogue);
        fiche.champ("libelle").mettre("Immeuble");
        // The row disappears while the sheet holds a changed label, so the coming save finds
        // nothing to update.
        db.execute("DELETE FROM projets");
        // Armed before Ctrl+S, as the question comes up during the save.
        dans_la_modale([](wxDialog& question) { presser(question, "La créer de nouveau"); });
        taper('S', wxMOD_CONTROL);
        laisser_faire();
        fiche.EndModal(wxID_CANCEL);
    });
    Fiche(nullptr, db, id).montrer();
    // The budget was never touched in the sheet, so finding 700 shows that the whole record was
    // written again and not just the changed label.
    EXPECT_EQ(db.fetch_scalar("SELECT budget_depenses FROM projets WHERE libelle = 'Immeuble'"), Value(700));
}

TEST_F(FichesDeProjet, clos_ailleurs_il_ne_s_enregistre_plus) {
    const auto id = db.insert("projets", {{"code", "P1"}, {"libelle", "Villa"}});
    dans_la_modale([&](wxDialog& dialogue) {
        auto& fiche = dynamic_cast<Fiche&>(dialogue);
        fiche.champ("libelle").mettre("Immeuble");
        // A second connection to the same base plays another station.
        const auto autre_poste = base.ouvrir();
        projets_service::cloturer(*autre_poste, "P1");
        dans_la_modale([](wxDialog& refus) {
            EXPECT_THAT(textes(refus), HasSubstr("Le projet P1 est clôturé"));
            refus.EndModal(wxOK);
        });
        taper('S', wxMOD_CONTROL);
        laisser_faire();
        fiche.EndModal(wxID_CANCEL);
    });
    Fiche(nullptr, db, id).montrer();
    // The refused save leaves the old label in place, and the closing made elsewhere stands.
    EXPECT_EQ(libelle("P1"), "Villa");
    EXPECT_EQ(db.fetch_scalar("SELECT cloture FROM projets").entier(), 1);

    // Opened again, the closed project offers no save button until it is reopened and the question
    // is answered with yes.
    dans_la_modale([&](wxDialog& fiche) {
        EXPECT_FALSE(nommes(fiche, "✓  Enregistrer").at(0)->IsShown());
        dans_la_modale([](wxDialog& question) { question.EndModal(wxYES); });
        presser(fiche, "Rouvrir le projet");
        EXPECT_TRUE(nommes(fiche, "✓  Enregistrer").at(0)->IsShown());
        fiche.Close();
    });
    Fiche(nullptr, db, id).montrer();
    // Reopening is written at once: the sheet was closed without being saved.
    EXPECT_EQ(db.fetch_scalar("SELECT cloture FROM projets").entier(), 0);
}
