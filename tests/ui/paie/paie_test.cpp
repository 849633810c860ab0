// The windows of payroll: an employee keeps all that one did not touch, and a payslip is paid once.

#include "aide/societe_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/paie/bulletins_service.h"
#include "services/paie/paie_service.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "ui/paie/bulletin_saisie_dialog.h"
#include "ui/paie/fiche_employe.h"
#include "ui/paie/ligne_bulletin_dialog.h"
#include "ui/paie/rubriques_employe.h"

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

namespace {

// Makes the page switch and the field lookup public, so that the tests can work the sheet as a
// user would.
class Employe : public FicheEmploye {
public:
    using FicheEmploye::champ, FicheEmploye::FicheEmploye, FicheEmploye::montrer_page;
};

// One company with a single employee, E1, on a base salary of 200000. Dialog scripts are queued
// before the dialog opens, and titres gathers in order the titles of the boxes answered through
// repondre.
class FenetresDePaie : public TestInterface {
protected:
    FenetresDePaie() {
        connecter("admin");
        garnir_la_caisse(db);
        id = db.insert("employes", {{"code", "E1"},
                                    {"raison_sociale", "Nze Marie"},
                                    {"nom", "Nze"},
                                    {"prenom", "Marie"},
                                    {"situation_familiale", "CELIBATAIRE"},
                                    {"type_contrat", "cdd"},
                                    {"civilite", "Me"},
                                    {"salaire_base", 200000}});
        // Gives the employee's contribution a known rate: 2.5 % of 200000 is 5000, which leaves
        // the net pay of 195000 expected below.
        db.execute("UPDATE rubriques_paie SET valeur = 2.5 WHERE code = 'CNSS_SAL'");
    }
    // Reads the database again on each call, so a copy taken earlier can serve as the state before
    // a change.
    Row employe() { return db.table("employes").where("id", "=", id).first().value(); }
    // Opens the sheet on E1 and runs agir once it is modal. agir has to close the sheet, here by
    // saving with Ctrl+S, or montrer would not return.
    void modifier(const std::function<void(Employe&)>& agir) {
        Employe fiche(nullptr, db, id);
        dans_la_modale([&](wxDialog&) { agir(fiche); });
        fiche.montrer();
    }
    /// Answers the next box, and keeps its title.
    void repondre(int reponse) {
        // Captures the reply by value, because the box comes after repondre has returned.
        dans_la_modale([=, this](wxDialog& boite) {
            titres.push_back(ui::source(&boite));
            boite.EndModal(reponse);
        });
    }
    /// Of the code, value and so on.
    std::vector<std::string> propres() {
        // One \"code value\" string per item of the employee's own, sorted by code; a null value
        // reads as \"-\", as in \"SB -\".
        std::vector<std::string> lues;
        for (const Row& r : db.table("employes_rubriques_paie").order_by("rubrique_code").get())
            lues.push_back(r.texte("rubrique_code") + " " + r.texte("valeur", "-"));
        return lues;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    Value id;
    std::vector<std::string> titres;
};

}  // namespace

TEST_F(FenetresDePaie, le_telephone_d_un_employe_change_seul) {
    // The null value matters: saving the sheet must not turn it into a zero or an empty string.
    db.insert("employes_rubriques_paie", {{"employe_code", "E1"}, {"rubrique_code", "CNSS_SAL"}, {"valeur", nullptr}});
    db.insert("employes_profils", {{"employe_code", "E1"}, {"profil_code", "COMMERCIAL"}});
    const auto avant = db.table("employes_rubriques_paie").get();
    Row attendu = employe();
    modifier([](Employe& fiche) {
        // Visits the other pages without changing them, since a page that has been opened could
        // write its fields back on saving.
        for (const char* page : {"② Contact", "③ Poste & Contrat", "④ Banque & Paie", "⑤ Divers", "⑥ Profils"}) {
            fiche.montrer_page(page);
            SCOPED_TRACE(page);
            attendre([&] { return textes_coupes(fiche).empty(); });  // once the page is laid out
        }
        // The stored code CELIBATAIRE is shown as its label, yet must go back as the code; the row
        // comparison below checks that.
        EXPECT_EQ(fiche.champ("situation_familiale").valeur(), Value("Célibataire"));
        EXPECT_EQ(fiche.champ("civilite").valeur(), Value("Me"));
        EXPECT_EQ(fiche.champ("date_naissance").valeur().texte(), "");
        fiche.champ("mobile").mettre("077 12 34 56");
        taper('S', wxMOD_CONTROL);
    });
    const Row lu = employe();
    // The row may differ only in the phone number and the modification date. The date is copied
    // from the row just read, as its value cannot be foreseen.
    attendu.mettre("mobile", "077 12 34 56").mettre("date_modification", lu["date_modification"]);
    EXPECT_EQ(lu, attendu);
    EXPECT_EQ(db.table("employes_rubriques_paie").get(), avant);
    EXPECT_EQ(db.table("employes_profils").count(), 1);
}

TEST_F(FenetresDePaie, les_rubriques_propres_s_ecrivent_avec_la_fiche) {
    modifier([](Employe& fiche) {
        fiche.montrer_page("③ Poste & Contrat");
        // The new salary is not saved yet, but the list on the payroll page must already show it.
        dynamic_cast<ui::TextCtrl*>(fiche.champ("salaire_base").controle())->SetValue(en_wx("1 234 567"));
        fiche.montrer_page("④ Banque & Paie");
        auto* rubriques = premier<RubriquesEmploye>(fiche);
        auto* liste = premier<VirtualListCtrl>(*rubriques);
        // Thousands are parted by narrow no-break spaces (U+202F), so ordinary spaces would not
        // match.
        EXPECT_THAT(en_utf8(liste->GetItemText(0, 2)), HasSubstr("1\u202F234\u202F567 (lecture seule)"));
        premier<ui::Choice>(*rubriques)->SetSelection(0);
        // Typed with a decimal comma and stored as 12.5.
        premier<ui::TextCtrl>(*rubriques)->mettre("12,5");
        presser(*rubriques, "+  Ajouter");
        // One item was added, yet more than two lines appear.
        EXPECT_GT(liste->GetItemCount(), 2);
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_THAT(propres(), testing::IsSupersetOf({"IND_TRANSP 12.5", "SB -", "CNSS_SAL -"}));  // his contributions came along
}

TEST_F(FenetresDePaie, un_bulletin_se_genere_se_valide_et_se_paie_une_fois) {
    // With this option on, saving a validated payslip also creates its payment.
    db.bloc([&] { return societe_model::options(db).mettre("generation_auto_paiement_salaire", 1).save(); });
    Value cle;
    {
        BulletinSaisieDialog saisie(nullptr, db, {}, "E1");
        dans_la_modale([&](wxDialog&) {
            // Queued before the press that opens the box, and from inside the dialog's own script,
            // so the reply goes to the box on top of it.
            repondre(wxID_OK);  // rates that are missing
            presser(saisie, "⚙  Générer depuis les rubriques");
            laisser_faire();
            EXPECT_EQ(premier<VirtualListCtrl>(saisie)->GetItemCount(), 2);
            EXPECT_THAT(textes_coupes(saisie), IsEmpty());
            // The label and its list share a parent, so the right list is found through the
            // label's text.
            premier<ui::Choice>(*nommes(saisie, "Statut").at(0)->GetParent())->mettre("Validé");
            repondre(wxID_OK);  // the payment
            taper('S', wxMOD_CONTROL);
        });
        EXPECT_EQ(saisie.montrer(), IssueFiche::CREEE);
        EXPECT_THAT(saisie.paiement_auto_genere(), HasSubstr("RGF-"));
    }
    const Row paye = db.table("bulletins_paie").first().value();
    // Saved as validated, the payslip is already paid: the payment moved its status on. The net is
    // 200000 less 5000.
    EXPECT_EQ(paye.texte("statut") + " " + paye.texte("salaire_net"), "PAYE 195000");

    BulletinSaisieDialog relu(nullptr, db, paye["id"]);
    dans_la_modale([&](wxDialog&) {
        // A paid payslip can no longer have its lines generated again.
        EXPECT_FALSE(nommes(relu, "⚙  Générer depuis les rubriques").at(0)->IsEnabled());
        repondre(wxID_OK);  // nothing left to pay
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(relu.montrer(), IssueFiche::MODIFIEE);
    // Saving the paid payslip again adds no second payment.
    EXPECT_EQ(db.table("reglements").count(), 1);
    // The third box comes from the second save, which found nothing to pay.
    EXPECT_THAT(titres, ElementsAre("Rubriques non calculées", "Paiement automatique du salaire", "Paiement automatique"));
}

TEST_F(FenetresDePaie, un_bulletin_qui_attendait_est_paye_le_jour_meme) {
    // Saved through the service, with no dialog, so no payment is made yet; the planned payment
    // date lies in March 2026.
    const BaseModel valide = bulletins_service::enregistrer(db, {.employe_code = "E1",
                                                                 .periode = {"2026-03-01", "2026-03-31"},
                                                                 .date_paiement = "2026-03-31",
                                                                 .statut = "VALIDE",
                                                                 .lignes = paie_service::generer_lignes(db, "E1").lignes});
    BulletinSaisieDialog saisie(nullptr, db, valide.cle());
    dans_la_modale([&](wxDialog&) {
        auto* statut = premier<ui::Choice>(*nommes(saisie, "Statut").at(0)->GetParent());
        ASSERT_TRUE(statut->mettre("Payé"));
        // wxWidgets sends no choice event when a program sets the selection, so it is sent by hand
        // for the dialog to react as to a user.
        wxCommandEvent choisi(wxEVT_CHOICE, statut->GetId());
        statut->ProcessWindowEvent(choisi);
        repondre(wxID_OK);  // the payment
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(saisie.montrer(), IssueFiche::MODIFIEE);
    // The payment bears today's date and not the payslip's planned one. The first ten characters
    // are the date without the time.
    EXPECT_EQ(db.fetch_scalar("SELECT date_reglement FROM reglements").texte().substr(0, 10), aujourdhui());
}

TEST_F(FenetresDePaie, qui_est_parti_n_est_paye_que_si_l_on_insiste) {
    // Tries to save a payslip for an employee who left on the given day and returns how many
    // payslips exist afterwards. A reply of 0 means that no question is expected.
    const auto enregistrer = [&](const std::string& depart, int reponse) {
        db.execute("UPDATE employes SET date_depart = ?", {depart});
        BulletinSaisieDialog saisie(nullptr, db, {}, "E1");
        dans_la_modale([&](wxDialog&) {
            repondre(wxID_OK);  // rates that are missing
            presser(saisie, "⚙  Générer depuis les rubriques");
            laisser_faire();
            if (reponse) repondre(reponse);
            presser(saisie, "✓  Enregistrer");
            laisser_faire();
            // After a refusal the dialog stays open with nothing saved, so the script has to close
            // it.
            if (reponse == wxNO) saisie.EndModal(wxID_CANCEL);
        });
        saisie.montrer();
        return db.table("bulletins_paie").count();
    };
    EXPECT_EQ(enregistrer("2020-06-15", wxNO), 0);
    EXPECT_EQ(enregistrer("2020-06-15", wxYES), 1);
    // Back to none, so that the next count of 1 can only come from the third try.
    db.execute("DELETE FROM bulletins_paie");
    // Leaving today does not count as gone, so the payslip is saved without a question.
    EXPECT_EQ(enregistrer(aujourdhui(), 0), 1) << "his last payslip";
    // Two questions for three tries: the last one asked nothing.
    EXPECT_EQ(std::ranges::count(titres, "Employé parti"), 2);
}

TEST_F(FenetresDePaie, un_bulletin_d_avant_la_paie_simplifiee_garde_ses_lignes) {
    const Row brouillon = bulletins_service::enregistrer(db, {.employe_code = "E1",
                                                              .periode = {"2026-03-01", "2026-03-31"},
                                                              .date_paiement = "2026-03-31",
                                                              .statut = "BROUILLON",
                                                              .lignes = paie_service::generer_lignes(db, "E1").lignes})
                              .valeurs();
    // Switched on after the payslip was made, so that an older, fuller payslip is opened in
    // simplified mode.
    db.execute("UPDATE options_logiciel SET paie_simplifiee = 1");
    const auto avant = db.table("lignes_bulletin_paie").count();
    BulletinSaisieDialog saisie(nullptr, db, brouillon["id"]);
    dans_la_modale([&](wxDialog&) { taper('S', wxMOD_CONTROL); });
    EXPECT_EQ(saisie.montrer(), IssueFiche::MODIFIEE);
    // With a single line, the comparison below could not show that lines were dropped.
    EXPECT_GT(avant, 1);
    EXPECT_EQ(db.table("lignes_bulletin_paie").count(), avant);
}

TEST_F(FenetresDePaie, une_ligne_se_recalcule_avec_les_autres) {
    db.execute("UPDATE rubriques_paie SET mode_calcul = 'FORMULE', formule = 'TOTAL_GAINS / 10' WHERE code = 'IRPP'");
    const auto autres = paie_service::generer_lignes(db, "E1").lignes;
    std::optional<paie_service::Ligne> ligne;
    // The first formula can be worked out; the second names something unknown, and the line must
    // then keep its amount of 7.
    for (const char* formule : {"TOTAL_GAINS / 10", "ABSENTE"}) {
        db.execute("UPDATE rubriques_paie SET formule = ? WHERE code = 'IRPP'", {formule});
        // Only the first generated line is passed as the others. It is the gain of 200000, so
        // TOTAL_GAINS / 10 gives 20000.
        LigneBulletinDialog saisie(nullptr, db, "E1",
                                   paie_service::Ligne{.rubrique = "IRPP", .libelle = "Impôt", .montant = 7, .type = "RETENUE"},
                                   {autres.begin(), autres.begin() + 1});
        dans_la_modale([&](wxDialog&) {
            presser(saisie, "∑ Recalculer");
            presser(saisie, "✓  Valider");
        });
        EXPECT_EQ(saisie.ShowModal(), wxID_OK);
        EXPECT_EQ(saisie.ligne().montant, std::string_view(formule) == "ABSENTE" ? 7 : 20000);
    }

    LigneBulletinDialog demi_mois(nullptr, db, "E1", autres.front(), {});
    dans_la_modale([&](wxDialog&) {
        // Recalculate is not pressed here: the new rate alone must bring the amount to half the
        // base.
        premier<ui::TextCtrl>(*nommes(demi_mois, "Taux %").at(0)->GetParent())->SetValue(en_wx("50"));
        presser(demi_mois, "✓  Valider");
    });
    EXPECT_EQ(demi_mois.ShowModal(), wxID_OK);
    EXPECT_EQ(demi_mois.ligne().montant, autres.front().base / 2);
}
