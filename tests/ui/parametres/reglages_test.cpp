/*
 * Checks the settings tabs and the setup assistant from typed text down to the stored rows. A tab
 * is opened by its title, filled through the helpers that find fields by label, then saved with
 * enregistrer, whose result tells whether the input was accepted. The stored values are then read
 * anew from the base. The assistant tests arm their steps first and run them inside ShowModal,
 * which returns once "Terminer" has succeeded.
 */
#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "modules/compta_model.h"
#include "modules/societe_model.h"
#include "services/parametres/assistant_config.h"
#include "services/societe/numerotation.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/formulaire.h"
#include "ui/parametres/assistant_dialog.h"
#include "ui/parametres/onglet_reglages.h"

using testing::IsEmpty;

namespace {

class Reglages : public TestInterface {
protected:
    /// A tab of the parameters, on the screen.
    OngletReglages& ouvrir(const char* titre) {
        // The title serves twice, as the caption of the frame and as the key that finds the
        // function building the tab.
        auto* cadre = new ui::Frame(nullptr, titre);
        cadre->SetClientSize(890, 620);
        auto* onglet = dynamic_cast<OngletReglages*>(ecrans::onglet(titre)(cadre, *base));
        onglet->SetSize(cadre->GetClientSize());
        montrer(*cadre);
        return *onglet;
    }
    // Sends the checkbox event after setting the value, since SetValue alone would leave the boxes
    // that depend on this one as they were.
    static void cocher(wxWindow& ou, std::string_view libelle, bool coche) {
        auto& case_ = dynamic_cast<ui::CheckBox&>(*nommes(ou, libelle).at(0));
        case_.SetValue(coche);
        wxCommandEvent clic(wxEVT_CHECKBOX, case_.GetId());
        case_.ProcessWindowEvent(clic);
    }
    /// Types into the field under this label.
    static void saisir(wxWindow& ou, std::string_view libelle, const char* texte) {
        // The name is found on the label, and the label's parent is the FormField that takes the
        // text.
        dynamic_cast<FormField&>(*nommes(ou, libelle).at(0)->GetParent()).mettre(texte);
    }
    Row options() { return societe_model::options(*base).valeurs(); }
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
    // Spaces group the thousands and the comma marks the decimals, so "1 500 000,5" is stored as
    // 1500000.5.
    EXPECT_EQ(societe().reel("capital_social"), 1500000.5);
    EXPECT_EQ(societe().texte("devise_code"), "XAF");

    // What another station changed meanwhile stays.
    base->update("parametres_societe", {{"ville", "Libreville"}}, "id = 1");
    saisir(onglet, "Capital social", "beaucoup");
    // Text that is no number makes the save fail here, unlike the bounded fields of other tabs,
    // which replace it.
    EXPECT_FALSE(onglet.enregistrer());
    saisir(onglet, "Capital social", "2000000");
    ASSERT_TRUE(onglet.enregistrer());
    // The tab was filled before the outside update, so writing back all its fields would have put
    // the old city in place again.
    EXPECT_EQ(societe().texte("ville"), "Libreville");
    EXPECT_EQ(societe().reel("capital_social"), 2000000);
}

TEST_F(Reglages, vendre_sans_stock_vaut_pour_les_articles_d_avant_si_on_le_veut) {
    // The company needs a name before anything on its tab can be saved.
    base->insert("parametres_societe", {{"raison_sociale", "Quincaillerie du Port"}});
    base->insert("articles", {{"code", "CLOU"}, {"designation", "Clous"}, {"vendre_en_negatif", 0}});
    const auto permis = [&] { return base->fetch_scalar("SELECT vendre_en_negatif FROM articles").vrai(); };
    OngletReglages& onglet = ouvrir("Société");
    laisser_faire();
    // Three saves in a row on one tab. Allowing with "Non" leaves the existing article at 0,
    // forbidding again asks nothing, and allowing with "Oui" carries the permission over to the
    // article.
    for (const auto& [coche, reponse, suivi] : {std::tuple{true, "Non", false}, {false, "", false}, {true, "Oui", true}}) {
        cocher(onglet, "Autoriser la vente en stock négatif", coche);
        if (*reponse) dans_la_modale([&](wxDialog& question) { presser(question, reponse); });
        EXPECT_TRUE(onglet.enregistrer());
        EXPECT_EQ(permis(), suivi);
    }
}

TEST_F(Reglages, un_module_se_ferme_apres_question) {
    OngletReglages& onglet = ouvrir("Options");
    EXPECT_THAT(textes_coupes(onglet), IsEmpty());
    cocher(onglet, "Module Gestion de stock actif", false);
    cocher(onglet, "Module Facturation actif", false);
    // With stock and billing both unticked, the box of the till can no longer be changed.
    EXPECT_FALSE(nommes(onglet, "Module Caisse actif").at(0)->IsEnabled());
    // "Non" makes the save fail and leaves the module open in the base, but the boxes stay
    // unticked, so the second save asks the same question without any new click.
    for (const bool oui : {false, true}) {
        dans_la_modale([=](wxDialog& question) { presser(question, oui ? "Oui" : "Non"); });
        EXPECT_EQ(onglet.enregistrer(), oui);
        EXPECT_EQ(options().vrai("module_stock_actif"), !oui);
    }
    // The till's box was greyed, yet its stored option is untouched by the save.
    EXPECT_TRUE(options().vrai("module_caisse_actif"));
    EXPECT_FALSE(onglet.modifie());
}

TEST_F(Reglages, ce_qui_est_tape_est_ramene_dans_ses_bornes) {
    OngletReglages& codes = ouvrir("Codification");
    const auto longueurs = nommes(codes, "Longueur de séquence");
    // Several fields share this label, so they are told apart by their position.
    const auto longueur = [&](std::size_t i) -> FormField& { return dynamic_cast<FormField&>(*longueurs.at(i)->GetParent()); };
    longueur(0).mettre("40");
    longueur(1).mettre("0");
    longueur(2).mettre("abc");
    saisir(codes, "Racine", "");
    ASSERT_TRUE(codes.enregistrer());
    // The three values read one after the other: 40 is brought down to 12, 0 is raised to 1, and
    // "abc" gives way to 3, hence "12", "1" and "3".
    EXPECT_EQ(longueur(0).valeur() + longueur(1).valeur() + longueur(2).valeur(), "1213");
    EXPECT_EQ(options().texte("racine_code_client"), "CLI-");

    OngletReglages& commercial = ouvrir("Commercial");
    EXPECT_THAT(textes_coupes(commercial), IsEmpty());
    // A rate is held between 0 and 100: 150 becomes 100, -3 becomes 0, and text that is no number
    // counts as 0. The save succeeds in each case.
    for (const auto& [tape, taux] : {std::pair{"12,5", 12.5}, {"150", 100}, {"-3", 0}, {"x", 0}}) {
        saisir(commercial, "Remise libre maximale (%)", tape);
        ASSERT_TRUE(commercial.enregistrer());
        EXPECT_EQ(options().reel("remise_libre_max"), taux) << tape;
    }
}

TEST_F(Reglages, l_assistant_met_une_societe_en_place) {
    AssistantDialog assistant(nullptr, *base);
    // Building the dialog is enough to mark the setup as interrupted; it counts as done after
    // "Terminer" goes through.
    EXPECT_EQ(assistant_config::etat(*base).statut, assistant_config::INTERROMPU);
    dans_la_modale([&](wxDialog&) {
        EXPECT_THAT(textes_coupes(assistant), IsEmpty());
        // Twelve presses lead from the first page to the last.
        for (int i = 0; i < 12; ++i) presser(assistant, "Suivant  ▶");
        presser(assistant, "✓  Terminer");  // back to the name
        EXPECT_TRUE(nommes(assistant, "Raison sociale *").at(0)->IsShownOnScreen());
        saisir(assistant, "Raison sociale *", "Quincaillerie du Port");
        saisir(assistant, "Facture de vente", "FQP-");
        // One press fewer than before, because "Terminer" went back to the page of the name, which
        // is the second one.
        for (int i = 0; i < 11; ++i) presser(assistant, "Suivant  ▶");
        presser(assistant, "Activer");  // the point of sale, said to be off
        EXPECT_FALSE(nommes(assistant, "Activer").at(0)->IsShown());
        // The closing notice opens from inside the press on "Terminer" and would block it if
        // nothing were armed to answer.
        dans_la_modale([](wxDialog& fait) { presser(fait, "OK"); });
        presser(assistant, "✓  Terminer");
    });
    EXPECT_EQ(assistant.ShowModal(), wxID_OK);
    EXPECT_TRUE(assistant_config::etat(*base).execute);
    EXPECT_TRUE(options().vrai("module_pos_actif"));
    EXPECT_EQ(societe().texte("raison_sociale"), "Quincaillerie du Port");
    EXPECT_TRUE(numerotation::apercu(*base, "FACTURE_VENTE").starts_with("FQP-"));
    // Finishing the assistant leaves the company with exactly one depot.
    EXPECT_EQ(base->fetch_scalar("SELECT COUNT(*) FROM depots").entier(), 1);
}

TEST_F(Reglages, l_assistant_ouvre_l_annee_suivante_a_cote_de_celle_qui_a_des_pieces) {
    const int annee = Date::aujourdhui().annee;
    const std::string passee = std::to_string(annee - 1), presente = std::to_string(annee);
    // Clears the fiscal years already in the base, so that last year's is the sole one the
    // assistant finds.
    base->execute("DELETE FROM exercices_comptables");
    base->insert("exercices_comptables", compta_model::exercice_propose(1, passee + "-06-01").mettre("est_courant", 1));
    // Dated on the last day of last year, so that year holds a piece and may not simply be
    // replaced.
    base->insert("depenses", {{"numero", "DEP-1"}, {"libelle", "Eau"}, {"date_depense", passee + "-12-31"}});
    AssistantDialog assistant(nullptr, *base);
    dans_la_modale([&](wxDialog&) {
        presser(assistant, "Suivant  ▶");
        saisir(assistant, "Raison sociale *", "Quincaillerie du Port");
        // With the press before the name this makes eleven, which leads to the page of the fiscal
        // year; a twelfth follows once the dates are proposed.
        for (int i = 0; i < 10; ++i) presser(assistant, "Suivant  ▶");
        presser(assistant, "Proposer les dates");
        EXPECT_THAT(textes_coupes(assistant), IsEmpty());
        presser(assistant, "Suivant  ▶");
        dans_la_modale([](wxDialog& fait) { presser(fait, "OK"); });
        presser(assistant, "✓  Terminer");
    });
    EXPECT_EQ(assistant.ShowModal(), wxID_OK);
    std::string annees;
    for (const Row& e : base->fetch_all("SELECT * FROM exercices_comptables ORDER BY date_debut"))
        annees += e.texte("code") + " " + e.texte("date_fin") + " " + e.texte("est_courant") + "\n";
    // Run in 2026, this expects EX2025 ending 2025-12-31 with flag 0, then EX2026 ending
    // 2026-12-31 with flag 1: the old year stays and hands over its place as the current one.
    EXPECT_EQ(annees, "EX" + passee + " " + passee + "-12-31 0\nEX" + presente + " " + presente + "-12-31 1\n");
}

TEST_F(Reglages, facturer_chaque_ticket_demande_un_client_comptoir) {
    OngletReglages& onglet = ouvrir("Point de vente");
    EXPECT_THAT(textes_coupes(onglet), IsEmpty());
    ASSERT_TRUE(premier<ui::Choice>(onglet)->mettre("Une facture de vente par ticket"));
    dans_la_modale([](wxDialog& refus) { presser(refus, "OK"); });
    EXPECT_FALSE(onglet.enregistrer());
    // The refused choice must not reach the base, so the option read back is still the earlier
    // one.
    EXPECT_EQ(options().texte("pos_mode_facturation"), "TICKET");
}
