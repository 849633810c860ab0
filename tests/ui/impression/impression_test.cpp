// Printed documents seen from the screens: previews, templates, labels.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "ui/articles/champ_article.h"
#include "ui/impression/apercu_pieces.h"
#include "ui/impression/impression_etiquettes_dialog.h"
#include "ui/impression/modeles_documents_dialog.h"
#include "ui/outils/apercu_pdf_dialog.h"

#include <wx/clrpicker.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// A dialog blocks its caller until it closes, so each test hands dans_la_modale what to do in the
// next one before making the call that opens it. message carries what was read in a dialog back to
// the test, and each reading overwrites the last.
class Impression : public TestInterface {
protected:
    /// Picks an entry of the choice that holds it.
    static void choisir(wxWindow& f, const char* entree) {
        // Walks the window tree with a stack instead of recursion. A choice that lacks the entry
        // makes mettre fail and the search goes on, so a test names an entry without saying which
        // choice holds it.
        std::vector<wxWindow*> reste{&f};
        while (!reste.empty()) {
            wxWindow* w = reste.back();
            reste.pop_back();
            for (wxWindow* enfant : w->GetChildren()) reste.push_back(enfant);
            auto* choix = dynamic_cast<ui::Choice*>(w);
            if (!choix || !choix->mettre(entree)) continue;
            // Selecting from code sends no event in wxWidgets. It is sent by hand so that the
            // dialog reacts as it does to a user, and its handlers have run when choisir returns.
            wxCommandEvent change(wxEVT_CHOICE, choix->GetId());
            change.SetInt(choix->GetSelection());
            choix->ProcessWindowEvent(change);
            return;
        }
        ADD_FAILURE() << entree;
    }
    static std::string textes(wxWindow& f) {
        std::string tout;
        // Keeps static texts, one per line in child order. Labels of buttons and contents of
        // fields are left out.
        for (wxWindow* enfant : f.GetChildren())
            tout += (dynamic_cast<ui::StaticText*>(enfant) ? en_utf8(enfant->GetLabel()) + "\n" : "") + textes(*enfant);
        return tout;
    }
    /// What the next box says.
    void lire_la_boite() {
        dans_la_modale([this](wxDialog& boite) {
            message = textes(boite);
            boite.EndModal(wxOK);
        });
    }
    /// The title of the next preview, which closes at once.
    void lire_l_apercu() {
        dans_la_modale([this](wxDialog& apercu) {
            EXPECT_TRUE(dynamic_cast<ApercuPdfDialog*>(&apercu));
            message = en_utf8(apercu.GetTitle());
            apercu.EndModal(wxID_CANCEL);
        });
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    std::string message;
};

}  // namespace

TEST_F(Impression, une_piece_se_montre_et_une_piece_absente_se_dit) {
    base->insert("entetes_documents", {{"numero", "FAV/1"},
                                       {"type_document", "FACTURE_VENTE"},
                                       {"sens", "VENTE"},
                                       {"tiers_type", "CLIENT"},
                                       {"tiers_nom", "Binta"}});
    // The preview is awaited from inside the question, before it is saved, because it opens before
    // apercu_piece gives control back to the test.
    dans_la_modale([this](wxDialog& question) {  // the first paper of a company without a name
        premier<ui::TextCtrl>(question)->mettre("Boutique Awa");
        lire_l_apercu();
        presser(question, "Enregistrer");
    });
    apercu_piece(nullptr, *base, PiecePdf::DOCUMENT, "FAV/1");
    EXPECT_EQ(message, "Aperçu — FAV/1");
    EXPECT_EQ(base->fetch_scalar("SELECT raison_sociale FROM parametres_societe"), Value("Boutique Awa"));
    // The name is now stored, so no question comes first: the next dialog is the message box
    // itself.
    lire_la_boite();
    apercu_piece(nullptr, *base, PiecePdf::DOCUMENT, "FAV/2");
    EXPECT_THAT(message, HasSubstr("Document « FAV/2 » introuvable."));
    // An empty array is valid JSON but not a usable configuration. FAV/1 could be previewed a
    // moment ago, so the refusal comes from this file and not from the document.
    base.dossier().poser("config/modeles_documents.json", "[]");
    lire_la_boite();
    apercu_piece(nullptr, *base, PiecePdf::DOCUMENT, "FAV/1");
    EXPECT_THAT(message, HasSubstr("Configuration des modèles illisible"));
}

TEST_F(Impression, un_modele_s_enregistre_et_ne_touche_pas_aux_autres_documents) {
    dans_la_modale([&](wxDialog& f) {
        EXPECT_THAT(textes_coupes(f), IsEmpty());
        choisir(f, "Ticket");
        choisir(f, "Moderne");
        // Nobody touched the picker: its colour comes from choosing Moderne.
        EXPECT_EQ(premier<wxColourPickerCtrl>(f)->GetColour(), wxColour(wxS("#123C45")));
        lire_l_apercu();
        presser(f, "Aperçu");
        EXPECT_EQ(message, "Aperçu du document");

        auto* marge = premier<ui::SpinCtrlDouble>(f);
        marge->SetValue(12);
        // Leaving the ticket for Devis is what checks the margin, so the box opens inside choisir
        // and has to be awaited before it.
        lire_la_boite();
        choisir(f, "Devis");
        EXPECT_THAT(message, HasSubstr("Marges trop grandes"));
        // The refused switch leaves the ticket under edit: this 5 is found under TICKET below, and
        // no entry appears for the quote.
        marge->SetValue(5);
        presser(f, "Enregistrer");
    });
    EXPECT_EQ(ModelesDocumentsDialog(nullptr).ShowModal(), wxID_OK);
    const auto modeles = modeles_documents::charger();
    ASSERT_EQ(modeles.size(), 1u);  // invoices were only looked at
    EXPECT_EQ(modeles.at("TICKET").modele, "moderne");
    EXPECT_EQ(modeles.at("TICKET").marge, 5);

    // Resetting and saving removes the entry instead of storing default values, hence the empty
    // map afterwards.
    dans_la_modale([&](wxDialog& f) {
        choisir(f, "Ticket");
        presser(f, "Réinitialiser");
        presser(f, "Enregistrer");
    });
    EXPECT_EQ(ModelesDocumentsDialog(nullptr).ShowModal(), wxID_OK);
    EXPECT_TRUE(modeles_documents::charger().empty()) << "tickets go to their printer again";
}

TEST_F(Impression, etiquettes_des_articles_qui_ont_un_code) {
    // Neither article has a barcode yet. The dialog then goes through three answers: nothing
    // selected, two articles without a barcode, and one of two that can be printed.
    for (const char* code : {"A", "B"}) base->insert("articles", {{"code", code}, {"designation", code}}, "code");
    dans_la_modale([&](wxDialog& f) {
        EXPECT_THAT(textes_coupes(f), IsEmpty());
        lire_la_boite();
        presser(f, "Imprimer étiquette simple");
        EXPECT_THAT(message, HasSubstr("Aucun article ne correspond à ce critère."));
        dynamic_cast<wxRadioButton*>(nommes(f, "Tous les articles").at(0))->SetValue(true);
        lire_la_boite();
        presser(f, "Imprimer étiquette simple");
        EXPECT_THAT(message, HasSubstr("Aucun des articles sélectionnés n'a de code-barres."));

        // Changed while the dialog is open, so the next print must read the articles again. A gets
        // a code and B still has none, which makes the one ignored article announced below.
        base->execute("UPDATE articles SET code_barre = 'A1' WHERE code = 'A'");
        presser(f, "Choisir les textes…");
        laisser_faire();
        EXPECT_THAT(textes_coupes(f), IsEmpty());
        dans_la_modale([&](wxDialog& boite) {
            EXPECT_THAT(textes(boite), HasSubstr("1 article(s) ignoré(s)"));
            // Accepting the box leads on to the preview, so its reading is prepared before
            // EndModal.
            lire_l_apercu();
            boite.EndModal(wxOK);
        });
        presser(f, "Imprimer étiquette complète");
        EXPECT_EQ(message, "Aperçu — Étiquettes codes-barres");
        f.EndModal(wxID_CANCEL);
    });
    ImpressionEtiquettesDialog(nullptr, *base).ShowModal();
}

// The dialog opens on RIZ, which has a barcode and could be printed. SEL matches no article: if
// the earlier choice survived the typing, a label would come out instead of the message.
TEST_F(Impression, un_article_mal_tape_n_imprime_pas_celui_d_avant) {
    base->insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}, {"code_barre", "6181"}}, "code");
    dans_la_modale([&](wxDialog& f) {
        activer(f);
        premier<ChampArticle>(f)->champ()->SetFocus();
        for (const char touche : {'S', 'E', 'L'}) taper(touche);
        // Tab leaves the field, and laisser_faire lets the pending events run before the button is
        // pressed.
        taper(WXK_TAB);
        laisser_faire();
        lire_la_boite();
        presser(f, "Imprimer étiquette simple");
        EXPECT_THAT(message, HasSubstr("Aucun article ne correspond à ce critère."));
        f.EndModal(wxID_CANCEL);
    });
    ImpressionEtiquettesDialog(nullptr, *base, "RIZ").ShowModal();
}
