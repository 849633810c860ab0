/*
 * Checks PDF previews and printing on small files drawn on the spot. The preview is driven by keys
 * and buttons inside its modal run, while its label and zoom are read back. Printing is drawn into
 * bitmaps whose pixels are then probed, and the web preview is checked through a fake print
 * command that records its arguments.
 */
#include "ui/outils/apercu_pdf.h"
#include "aide_ui/interface.h"
#include "base/erreurs.h"
#include "base/fichiers.h"
#include "impression/toile_pdf.h"
#include "ui/outils/apercu_pdf_dialog.h"
#include "ui/outils/apercu_web_dialog.h"
#include "ui/outils/pdf_printout.h"

namespace {

class Apercu : public TestInterface {
protected:
    /// A PDF with pages of these sizes, each in its own colour.
    std::filesystem::path pdf(const std::vector<FormatPage>& pages) {
        ToilePdf toile;
        for (const auto& page : pages) {
            toile.nouvelle_page(page);
            // The box covers the page from edge to edge, so a coloured pixel means that the page
            // reaches that point. The file name is fixed: a second call overwrites the first
            // document.
            toile.boite(0, 0, page.largeur, page.hauteur, {.fond = charte_impression::BLEU});
        }
        toile.enregistrer(dossier / "a.pdf");
        return dossier / "a.pdf";
    }
};

}  // namespace

TEST_F(Apercu, se_feuillette_et_s_agrandit) {
    dans_la_modale([&](wxDialog& fenetre) {
        std::filesystem::remove(dossier / "a.pdf");  // already read
        auto& vue = *premier<VuePages>(fenetre);
        const auto actif = [&](const char* bouton) { return nommes(fenetre, bouton).at(0)->IsEnabled(); };
        const auto page = [&] { return en_utf8(premier<ui::StaticText>(fenetre)->GetLabel()); };
        attendre([&] { return page() == "Page 1 / 3"; });
        EXPECT_FALSE(actif("Page précédente"));
        EXPECT_TRUE(nommes(fenetre, "Imprimer").at(0)->HasFocus());

        taper(WXK_PAGEDOWN, wxMOD_CONTROL);
        taper(WXK_PAGEDOWN, wxMOD_CONTROL);
        // One press more than there are pages to turn: from page 1, the third must stay on page 3.
        taper(WXK_PAGEDOWN, wxMOD_CONTROL);
        attendre([&] { return page() == "Page 3 / 3"; });
        EXPECT_FALSE(actif("Page suivante"));
        presser(fenetre, "Page précédente");
        attendre([&] { return page() == "Page 2 / 3"; });

        // Sets a known start, as the opening zoom depends on the window. One step multiplies by
        // 1.2, so twenty more run past the upper bound of 4, and thirty steps down reach the lower
        // one, 0.25.
        vue.definir_zoom(1);
        presser(fenetre, "Agrandir");
        EXPECT_DOUBLE_EQ(vue.zoom(), 1.2);
        // page_courante counts from 0: 1 here is "Page 2 / 3".
        EXPECT_EQ(vue.page_courante(), 1);
        for (int i = 0; i < 20; ++i) presser(fenetre, "Agrandir");
        EXPECT_EQ(vue.zoom(), 4);
        for (int i = 0; i < 30; ++i) presser(fenetre, "Réduire");
        EXPECT_EQ(vue.zoom(), 0.25);
        // All three are in sight: a command still turns one page.
        EXPECT_EQ(vue.page_courante(), 1);
        presser(fenetre, "Page précédente");
        EXPECT_EQ(vue.page_courante(), 0);
        presser(fenetre, "Pleine largeur");
        EXPECT_EQ(vue.zoom(), vue.zoom_largeur());
        taper(WXK_ESCAPE);
    });
    apercu_pdf(nullptr, pdf({A4, A4, A4}));
}

TEST_F(Apercu, ce_qui_n_est_pas_un_pdf_n_ouvre_rien) {
    // No dialog is awaited here: the error has to come before any window opens.
    EXPECT_THROW(apercu_pdf(nullptr, dossier.poser("a.pdf", "bonjour")), ErreurMetier);
    EXPECT_THROW(apercu_pdf(nullptr, dossier / "absent.pdf"), ErreurMetier);
}

TEST_F(Apercu, imprime_a_la_taille_reelle_et_reduit_ce_qui_depasse) {
    const FormatPage A3{297 * MM, 420 * MM}, TICKET{80 * MM, 100 * MM};
    const DocumentPdf document(fichiers::lire(pdf({A4, A3, TICKET})).value());
    // A sheet of A4 at 100 and 600 dots an inch, whose edges the printer can't reach.
    for (const int ppi : {100, 600}) {
        // Pixels per millimetre: about 3.94 at 100 dots an inch and 23.6 at 600.
        const double points = ppi / 25.4;
        // The sheet starts 4 mm before the origin, as on a printer whose printable area begins
        // inside the paper.
        const wxRect feuille(-4 * points, -4 * points, 210 * points, 297 * points);
        PdfPrintout travail(document, "Essai");
        // Expected sizes in millimetres: A4 unchanged, A3 (297 x 420) reduced to the A4 sheet, and
        // the ticket left at 80 x 100, not enlarged.
        for (const auto& [page, largeur, hauteur] : {std::tuple{1, 210, 297}, {2, 210, 297}, {3, 80, 100}}) {
            wxBitmap papier(feuille.width, feuille.height, 24);
            wxMemoryDC dc(papier);
            dc.SetBackground(*wxWHITE);
            dc.Clear();
            travail.SetDC(&dc);
            travail.SetPPIPrinter(ppi, ppi);
            travail.SetPageSizePixels(papier.GetWidth(), papier.GetHeight());
            travail.SetPaperRectPixels(feuille);
            ASSERT_TRUE(travail.OnPrintPage(page));
            // The bitmap must leave the DC before its pixels are read.
            dc.SelectObject(wxNullBitmap);
            const wxImage image = papier.ConvertToImage();
            // Takes millimetres from the corner of the paper and removes the 4 mm margin to find
            // the pixel. White has red at 255, the blue less than 128.
            const auto bleu = [&](int x, int y) { return image.GetRed((x - 4) * points, (y - 4) * points) < 128; };
            EXPECT_TRUE(bleu(5, 5) && bleu(largeur - 2, hauteur - 2)) << page;
            EXPECT_EQ(bleu(largeur + 2, 5) || bleu(5, hauteur + 2), false) << page;
        }
    }
}

TEST_F(Apercu, sans_pdfium_la_commande_du_systeme_recoit_le_fichier_tel_quel) {
    const auto recu = dossier / "recu";
    // Writes each argument followed by a bar, so a path split at its space would leave two bars
    // instead of one.
    const auto lp = dossier.poser("bin/lp", "#!/bin/sh\nprintf '%s|' \"$@\" > " + fichiers::en_texte(recu));
    std::filesystem::permissions(lp, std::filesystem::perms::owner_all);
    // Copied into a string, because setenv may invalidate what getenv returned.
    const std::string avant = std::getenv("PATH");
    ::setenv("PATH", (fichiers::en_texte(lp.parent_path()) + ":" + avant).c_str(), 1);
    // A shell would split this name at the space, cut it at the semicolon and run what is in
    // $(id). It must arrive whole, as a single argument.
    const auto nom = dossier.poser("FV 12;$(id).pdf", *fichiers::lire(pdf({A4})));
    ApercuWebDialog fenetre(nullptr, nom, "Essai");
    presser(fenetre, "Imprimer");
    ::setenv("PATH", avant.c_str(), 1);
    EXPECT_EQ(fichiers::lire(recu), fichiers::en_texte(nom) + "|");
}
