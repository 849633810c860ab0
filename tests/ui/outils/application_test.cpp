/*
 * Drives message boxes, deferred destruction, replies from a thread and uncaught errors through a
 * real event loop. The answer to a modal box is handed to dans_la_modale before the call that
 * opens the box, because that call blocks until the box closes. Work posted to the loop is waited
 * for with attendre, so the checks after it run once the loop has caught up.
 */
#include "ui/outils/application.h"
#include "aide_ui/interface.h"
#include "ui/donnees/panneau_donnees.h"
#include "ui/outils/widgets.h"
#include "utils/fils.h"

#include <wx/clipbrd.h>

namespace {
class Vie : public TestInterface {};
class Messages : public TestInterface {};
}  // namespace

TEST_F(Messages, echap_donne_la_reponse_prudente) {
    // Escape takes the answer that commits to nothing: Cancel where there is one, No when No is
    // the default, and OK when the box offers only that.
    for (auto [style, attendu] :
         {std::pair{wxYES_NO | wxNO_DEFAULT, wxNO}, {wxYES_NO | wxCANCEL, wxCANCEL}, {wxOK | wxCANCEL, wxCANCEL}, {wxOK, wxOK}}) {
        dans_la_modale([](wxDialog&) { taper(WXK_ESCAPE); });
        EXPECT_EQ(ui::messageBox("Continuer ?", "Essai", style), attendu);
    }
}

TEST_F(Messages, entree_confirme_sauf_une_suppression) {
    dans_la_modale([](wxDialog&) { taper(WXK_RETURN); });
    EXPECT_EQ(ui::messageBox("Continuer ?", "Essai", wxYES_NO), wxYES);
    dans_la_modale([](wxDialog&) { taper(WXK_RETURN); });
    EXPECT_FALSE(ui::confirm_delete(nullptr, "Client & Fils"));
}

TEST_F(Messages, montrent_tout_leur_texte) {
    for (const char* texte : {"Fait.", "Enregistrer les changements de la facture avant de fermer ?",
                              "Le fichier ne peut pas être écrit : il est ouvert dans un autre programme.\n\nFermez-le."}) {
        dans_la_modale([](wxDialog& boite) {
            EXPECT_THAT(textes_coupes(boite), testing::IsEmpty());
            boite.EndModal(wxOK);
        });
        ui::messageBox(texte, "Essai");
    }
}

TEST_F(Vie, un_widget_peut_se_detruire_dans_son_geste) {
    auto* fenetre = new ui::Frame(nullptr, "Vie");
    fenetre->Show();
    bool vivant_pendant_la_boite = false;
    ui::Panel* page = new ui::Panel(fenetre);
    const wxWeakRef<wxWindow> reference = page;
    // The button is a child of the page that its own handler destroys, so the page must outlive
    // the handler, including the nested event loop that the message box runs.
    auto* bouton = new ui::Button(page, "Fermer", [&] {
        ui::detruire(page);
        dans_la_modale([&](wxDialog& boite) {
            laisser_faire();
            vivant_pendant_la_boite = reference;
            boite.EndModal(wxOK);
        });
        ui::messageBox("Fermée", "Vie");
    });
    wxCommandEvent clic(wxEVT_BUTTON, bouton->GetId());
    clic.SetEventObject(bouton);
    bouton->ProcessWindowEvent(clic);
    EXPECT_TRUE(vivant_pendant_la_boite);
    // With the handler finished the page may really go, and the weak reference turns null when it
    // does.
    attendre([&] { return !reference; });
}

TEST_F(Vie, une_reponse_tardive_ne_trouve_que_les_vivants) {
    int recues = 0;
    auto vivants = std::make_unique<ui::Retours>(), partis = std::make_unique<ui::Retours>();
    {
        const auto fil = lancer_fil("essai", [&, a = vivants->reponse(), b = partis->reponse()](std::stop_token) {
            b([&] { recues += 100; });
            a([&] { recues += 1; });
        });
    }
    // The loop has not run since the thread started, so the owner of b disappears before its
    // callback can be delivered. A total of 1 proves that it was dropped; it would have added 100.
    partis.reset();
    attendre([&] { return recues; });
    EXPECT_EQ(recues, 1);
}

TEST_F(Vie, une_erreur_non_geree_est_dite_une_fois_et_le_programme_continue) {
    int boites = 0;
    dans_la_modale([&](wxDialog& boite) {
        ++boites;
        boite.EndModal(wxOK);
    });
    wxTheApp->CallAfter([] { throw std::runtime_error("panne"); });
    attendre([&] { return boites; });
    bool suite = false;
    // A second posted call that runs proves that the loop outlived the exception.
    wxTheApp->CallAfter([&] { suite = true; });
    attendre([&] { return suite; });
}

TEST_F(Messages, un_rapport_s_emporte_en_texte) {
    const std::string rapport = "Base : épicerie\nVersion du schéma : 1";
    wxString pris;
    dans_la_modale([&](wxDialog& d) {
        presser(d, "Copier");
        EXPECT_FALSE(nommes(d, "Copié").empty());
        const wxClipboardLocker presse_papiers;
        wxTextDataObject texte;
        if (wxTheClipboard->GetData(texte)) pris = texte.GetText();
        d.Close();
    });
    montrer_rapport(nullptr, "Rapport de vérification", rapport);
    EXPECT_EQ(en_utf8(pris), rapport);
}
