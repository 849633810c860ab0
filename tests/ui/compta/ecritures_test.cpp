// An accounting piece typed in its window, and the year that closes over it.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "db/query_builder.h"
#include "services/compta/ecritures_service.h"
#include "services/postes/presence.h"
#include "services/postes/verrous.h"
#include "ui/compta/ecriture_saisie_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/onglets.h"
#include "ui/outils/searchable_combo_box.h"

using testing::HasSubstr;

namespace {

// The members are built in the order they are declared, before the body of the constructor: first
// the SQLite base, then db that refers to it, then the frame. The body can therefore write to db
// at once.
class EcrituresALEcran : public TestInterface {
protected:
    EcrituresALEcran() {
        // The year is that of today, so that a piece dated today falls inside it whenever the test
        // runs. EX is left alone in its table: the UPDATE without WHERE below touches nothing
        // else, and row 0 of the list of years is this one.
        const Date jour = Date::aujourdhui();
        db.execute("DELETE FROM exercices_comptables");
        db.insert("exercices_comptables", {{"code", "EX"},
                                           {"libelle", "Exercice"},
                                           {"date_debut", Date{jour.annee, 1, 1}.texte()},
                                           {"date_fin", Date{jour.annee, 12, 31}.texte()},
                                           {"statut", "OUVERT"},
                                           {"est_courant", 1}});
        fenetre->SetSize(1200, 760);
        montrer(*fenetre);
    }
    // Adds one line to an open piece. "Ajouter" opens a modal box and comes back only when that
    // box closes, so what fills the box is set up before the button is pressed. A null debit
    // leaves the amounts as the box proposes them.
    static void ajouter(wxWindow& piece, const char* compte, const char* debit) {
        dans_la_modale([&](wxDialog& ligne) {
            premier<SearchableComboBox>(ligne)->mettre(compte);
            // The label gives the way to its field: both have the same parent, and the first text
            // field under it is the one wanted.
            if (debit) premier<ui::TextCtrl>(*nommes(ligne, "Débit").at(0)->GetParent())->SetValue(en_wx(debit));
            presser(ligne, "Valider");
        });
        presser(piece, "Ajouter");
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    ui::Frame* fenetre = new ui::Frame(nullptr, "Comptabilité");
};

}  // namespace

TEST_F(EcrituresALEcran, une_piece_equilibree_s_enregistre_et_ne_change_plus_une_fois_l_annee_close) {
    wxWindow* journal = ecrans::creer("journal", "Journal", fenetre, db);
    journal->SetSize(fenetre->GetClientSize());
    laisser_faire();
    dans_la_modale([&](wxDialog& piece) {
        premier<ui::TextCtrl>(*nommes(piece, "Libellé de la pièce *").at(0)->GetParent())->SetValue(en_wx("Apport"));
        // One debit with nothing against it: the piece is not balanced and cannot be saved yet.
        // Only the end of the amount is looked for, whatever stands between the thousands.
        ajouter(piece, "571000", "1500,4");
        EXPECT_THAT(textes(piece), HasSubstr("500,40")) << "cents are shown in francs too: they unbalance a piece";
        EXPECT_FALSE(nommes(piece, "Enregistrer").at(0)->IsEnabled());
        ajouter(piece, "101000", nullptr);  // the other side is proposed
        // The lines were added under "Apport". The label is changed after them, and the count of 2
        // further down shows that both stored lines follow the last one typed.
        premier<ui::TextCtrl>(*nommes(piece, "Libellé de la pièce *").at(0)->GetParent())->SetValue(en_wx("Apport initial"));
        presser(piece, "Enregistrer");
    });
    dynamic_cast<BaseCrudPanel&>(*journal).on_new();
    // Only the debit of 1500,4 was typed. The same sum in credit shows that the second line took
    // the whole balance on the other side.
    EXPECT_EQ(db.table("ecritures_comptables").sum("credit"), 1500.4);
    EXPECT_EQ(db.table("ecritures_comptables").where("libelle", "=", "Apport initial").count(), 2);

    // The year is closed straight in the table, then the same piece is opened again by its number.
    // The window has to read the state of the year when it opens.
    db.execute("UPDATE exercices_comptables SET statut = 'CLOTURE'");
    const std::string numero = db.fetch_scalar("SELECT numero_piece FROM ecritures_comptables").texte();
    dans_la_modale([&](wxDialog& piece) {
        EXPECT_THAT(textes(piece), HasSubstr("Exercice clôturé"));
        EXPECT_FALSE(nommes(piece, "Ajouter").at(0)->IsEnabled());
        piece.EndModal(wxID_CANCEL);
    });
    EcritureSaisieDialog(fenetre, db, "EX", numero).ShowModal();
}

TEST_F(EcrituresALEcran, ce_qui_est_tape_attend_celui_qui_a_repris_la_piece_et_ne_l_efface_pas_sans_demander) {
    // Two lines that balance: the amount in debit of one account and in credit of the other. The
    // total of the debits is then the amount itself.
    const auto lignes = [](double montant) {
        return std::vector<Row>{{{"compte_numero", "571000"}, {"libelle", "Apport"}, {"debit", montant}, {"credit", 0}},
                                {{"compte_numero", "101000"}, {"libelle", "Apport"}, {"debit", 0}, {"credit", montant}}};
    };
    ecritures_service::Piece piece{.exercice_code = "EX", .journal = "OD", .date = aujourdhui(), .date_valeur = aujourdhui()};
    piece.lignes = lignes(100);
    // The number goes back into the piece, so saving it again later rewrites it: the debits go
    // from 100 to 300 and not to 400.
    piece.numero = ecritures_service::enregistrer(db, piece);
    presence().connecter(db, {.login = "awa"});
    Presence autre("autre");
    autre.connecter(db, {.login = "binta", .nom = "Binta"});
    const std::string cle = verrous::cle_ecriture("EX", piece.numero);
    const auto debit = [&] { return db.table("ecritures_comptables").sum("debit"); };
    // Presses "Enregistrer", closes the box that comes with the given answer and returns what it
    // said. The text is filled in while the button is being handled, so it is complete on return.
    const auto enregistrer = [](wxWindow& fiche, int reponse) {
        std::string dit;
        dans_la_modale([&](wxDialog& boite) { dit = textes(boite), boite.EndModal(reponse); });
        presser(fiche, "Enregistrer");
        return dit;
    };
    // The window read 100 when it opened and gets 20 more. It is first refused while the other
    // session holds the piece. Once that is released, the window finds that the piece has changed:
    // No leaves the 300, Yes writes its own lines over them.
    dans_la_modale([&](wxDialog& fiche) {
        ajouter(fiche, "571000", "20");
        ajouter(fiche, "101000", nullptr);
        // The server was out of reach for so long that somebody else opened the piece.
        db.delete_from("verrous_documents", "piece_cle = ?", {cle});
        verrous::prendre(db, Piece::ECRITURE, cle, {}, autre.session_id());
        EXPECT_THAT(enregistrer(fiche, wxID_OK), HasSubstr("Binta"));
        piece.lignes = lignes(300);
        ecritures_service::enregistrer(db, piece);
        verrous::liberer(db, Piece::ECRITURE, cle, autre.session_id());
        EXPECT_THAT(enregistrer(fiche, wxNO), HasSubstr("entre-temps"));
        EXPECT_EQ(debit(), 300);
        enregistrer(fiche, wxYES);
    });
    EXPECT_EQ(EcritureSaisieDialog(fenetre, db, "EX", piece.numero).ShowModal(), wxID_OK);
    // 100 read at the opening plus 20 typed. The 300 saved in between are replaced, not added to.
    EXPECT_EQ(debit(), 120);
    presence().quitter(db);
}

TEST_F(EcrituresALEcran, une_annee_ne_se_clot_pas_sur_un_mois_oublie_sans_un_mot) {
    const Date jour = Date::aujourdhui();
    // A valid expense in March without an accounting entry. This is what the closing must notice,
    // and its question counts it under its month.
    db.insert("depenses", {{"numero", "D1"},
                           {"libelle", "Loyer"},
                           {"date_depense", Date{jour.annee, 3, 5}.texte()},
                           {"montant_ht", 900},
                           {"montant_ttc", 900},
                           {"statut", "VALIDE"}});
    const auto etat = [&] { return db.fetch_scalar("SELECT statut FROM exercices_comptables").texte(); };
    wxWindow* exercices = ecrans::creer("exercices", "Exercices", fenetre, db);
    exercices->SetSize(fenetre->GetClientSize());
    laisser_faire();
    dans_la_modale([&](wxDialog& exercice) {
        // The key moves the tab bar on by one tab. ProcessWindowEvent handles it before it
        // returns, so the page has changed when the button is looked for.
        wxKeyEvent touche(wxEVT_KEY_DOWN);
        touche.m_keyCode = WXK_RIGHT;
        premier<ui::TabBar>(exercice)->ProcessWindowEvent(touche);
        // The boxes come one after the other: the question, then the generation once the answer is
        // Yes. The answer to the second is set up inside the first, before that one ends.
        dans_la_modale([&](wxDialog& question) {
            EXPECT_THAT(textes(question), HasSubstr("Mar " + std::to_string(jour.annee) + " : 1"));
            dans_la_modale([&](wxDialog& generation) {
                presser(generation, "Générer");
                generation.EndModal(wxID_CANCEL);
            });
            question.EndModal(wxYES);
        });
        presser(exercice, "Clôture provisoire");
        // Generating the missing entry does not close the year by itself: the button has to be
        // pressed again.
        EXPECT_EQ(etat(), "OUVERT");
        EXPECT_EQ(db.table("ecritures_comptables").sum("debit"), 900);
        // Cancelled since: its entry would stay in the year.
        db.execute("UPDATE depenses SET statut = 'ANNULE'");
        dans_la_modale([](wxDialog& question) {
            EXPECT_THAT(textes(question), HasSubstr("D1"));
            question.EndModal(wxCANCEL);
        });
        presser(exercice, "Clôture provisoire");
        EXPECT_EQ(etat(), "OUVERT");
        // With the expense valid again and its entry written, a plain confirmation is left, and
        // Yes closes the year.
        db.execute("UPDATE depenses SET statut = 'VALIDE'");
        dans_la_modale([](wxDialog& confirmation) { confirmation.EndModal(wxYES); });
        presser(exercice, "Clôture provisoire");
        exercice.EndModal(wxID_CANCEL);
    });
    // The function set up above has not run yet. It does when on_edit opens the window of the
    // selected year.
    premier<VirtualListCtrl>(*exercices)->selectionner(0);
    dynamic_cast<BaseCrudPanel&>(*exercices).on_edit();
    EXPECT_EQ(etat(), "CLOTURE_PROVISOIRE");
}
