/*
 * Drives the translation window as a user would, with typed keys and pressed buttons, over a frame
 * holding one button labelled in French. The fixture sets the language and shows the frame, then
 * runs each scenario inside the window's modal loop and hands back the code that ended it. One
 * test types a translation and then looks for it on the open frame. The other sends 450
 * translations to a local HTTP server that refuses the second request, and checks what is reported
 * as sent and what is left.
 */
#include "ui/traduction/tradolis_dialog.h"

#include "aide/serveur_http_de_test.h"
#include "aide_ui/interface.h"
#include "base/textes.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "utils/langues.h"

#include <cstdlib>

using testing::AllOf;
using testing::HasSubstr;

namespace {

class Tradolis : public TestInterface {
protected:
    // The default initialisers of cadre and bouton run before this body, so the frame already
    // holds its button when it is shown.
    Tradolis() {
        langues::definir("wo");
        montrer(*cadre);
    }

    /// Works in the window of a language, as the interface shows it in French.
    int ouvrir(const std::function<void(tradolis::TradolisDialog&)>& agir) {
        tradolis::TradolisDialog fenetre(cadre, "wo");
        // The action has to be handed over before ShowModal, which does not return until the
        // window is closed.
        dans_la_modale([&](wxDialog&) {
            agir(fenetre);
            // A failed ASSERT returns early from agir and would leave ShowModal waiting forever.
            // When the scenario has closed the window itself, the guard keeps its own code for the
            // caller.
            if (fenetre.IsModal()) fenetre.EndModal(wxID_CANCEL);  // a check has ended it
        });
        return fenetre.ShowModal();
    }
    static void chercher(wxWindow& fenetre, const char* texte) { premier<ui::SearchCtrl>(fenetre)->SetValue(en_wx(texte)); }
    static VirtualListCtrl& liste(wxWindow& fenetre) { return *premier<VirtualListCtrl>(fenetre); }
    /// The field of the translation; the French text stands above it.
    static ui::TextCtrl& saisie(wxWindow& fenetre) {
        std::vector<ui::TextCtrl*> champs;
        // Takes the second text field among the children of the list's parent, so the result
        // depends on their order. With fewer than two fields, at() throws instead of giving a wild
        // pointer.
        for (wxWindow* enfant : liste(fenetre).GetParent()->GetChildren())
            if (auto* champ = dynamic_cast<ui::TextCtrl*>(enfant)) champs.push_back(champ);
        return *champs.at(1);
    }
    static void ecrire(const char* texte) {
        // One key is sent per byte, so the text has to be plain ASCII.
        for (; *texte; ++texte) taper(*texte);
    }

    // Declared before bouton, which needs it as a parent.
    ui::Frame* cadre = new ui::Frame(nullptr, "Cadre");
    ui::Button* bouton = new ui::Button(cadre, "Enregistrer");
};

}  // namespace

TEST_F(Tradolis, une_traduction_se_tape_d_une_touche_et_se_voit_dans_les_fenetres_ouvertes) {
    const int issue = ouvrir([&](tradolis::TradolisDialog& fenetre) {
        EXPECT_THAT(textes_coupes(fenetre), testing::IsEmpty());
        chercher(fenetre, "enregistrer");
        auto& textes = liste(fenetre);
        const long n = textes.GetItemCount();
        ASSERT_GT(n, 2);
        const auto source = [&](long rang) { return std::string(rogner(en_utf8(textes.GetItemText(rang, 0)))); };
        // The search may match several texts, so Return is pressed on an untouched field until the
        // exact one is reached. The ASSERT in the loop also bounds it: once the selection stops
        // moving, the test fails instead of turning forever.
        while (source(textes.selection()) != "Enregistrer") {
            const long rang = textes.selection();
            saisie(fenetre).SetFocus();
            taper(WXK_RETURN);  // nothing typed: the next one
            ASSERT_EQ(textes.selection(), rang + 1);
        }
        const long rang = textes.selection();
        saisie(fenetre).SetFocus();
        saisie(fenetre).SelectAll();  // it may be translated already
        ecrire("denc");
        taper(WXK_RETURN);
        EXPECT_EQ(textes.selection(), rang + 1);
        EXPECT_EQ(textes.GetItemCount(), n);  // it stays in view until the next search
        EXPECT_THAT(en_utf8(textes.GetItemText(rang, 1)), HasSubstr("denc"));
        // The frame keeps its French label while the window is open; the new one is read after
        // ouvrir returns.
        EXPECT_EQ(en_utf8(bouton->GetLabel()), "Enregistrer");
        taper(WXK_ESCAPE);
    });
    // wxID_CLOSE proves that Escape closed the window, since the fallback in ouvrir would give
    // wxID_CANCEL.
    EXPECT_EQ(issue, wxID_CLOSE);
    EXPECT_EQ(en_utf8(bouton->GetLabel()), "denc");
}

TEST_F(Tradolis, un_envoi_refuse_en_chemin_dit_ce_qui_est_parti) {
    std::string json = R"({"textes": {)";
    // Makes 450 entries, T1000 to T1449, with a comma before each but the first.
    for (int i = 1000; i < 1450; ++i) json += (i == 1000 ? "\"T" : ", \"T") + std::to_string(i) + R"(": {"traduction": "W"})";
    dossier.poser("config/traductions/wo.json", json + "}}");
    int demandes = 0;
    ServeurHttpDeTest serveur([&](auto&, auto&) -> ServeurHttpDeTest::Reponse {
        return {++demandes == 2 ? R"({"ok": false, "message": "Revenez demain."})" : R"({"ok": true})"};
    });
    setenv("ORIFLAM_TRADUCTIONS_URL", serveur.adresse.c_str(), 1);

    std::string question, fin;
    ouvrir([&](tradolis::TradolisDialog& fenetre) {
        // The handler is set before the press, because the question opens as a modal box.
        dans_la_modale([&](wxDialog& boite) { question = textes(boite), boite.EndModal(wxYES); });
        presser(fenetre, "Envoyer mes traductions…");
        EXPECT_FALSE(nommes(fenetre, "Fermer").at(0)->IsEnabled());
        dans_la_modale([&](wxDialog& boite) { fin = textes(boite), boite.EndModal(wxID_OK); });
        // Sending goes on after the press returns, with the close button disabled meanwhile; fin
        // is filled once the closing message appears.
        attendre([&] { return !fin.empty(); });
        // The first request took 200 of the 450, so 250 remain.
        EXPECT_THAT(textes(fenetre), HasSubstr(tr("{n} traduction(s) à envoyer", {{"n", 250}})));
        presser(fenetre, "Fermer");
    });
    EXPECT_THAT(question, HasSubstr("450 traduction(s)"));
    EXPECT_THAT(fin, AllOf(HasSubstr("200 traduction(s) envoyée(s), puis :"), HasSubstr("Revenez demain.")));
    // A refusal stops the sending: no third request follows.
    EXPECT_EQ(demandes, 2);
}
