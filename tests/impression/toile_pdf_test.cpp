/*
 * Draws on a ToilePdf, saves the result in a test folder and reads it back to see what really
 * reached the PDF. DocumentPdf gives the page count and the rendered pixels, while the pdftotext
 * and pdffonts programs give the text and the fonts. The fixture's ouvrir is what writes t.pdf, so
 * it has to run before a tool is started on that file. Measuring, folding and shortening of texts
 * are checked on the canvas itself, without saving. The remaining tests cover the joining of
 * Arabic letters and the refusal of damaged images and of files that are no PDF.
 */
#include "impression/toile_pdf.h"
#include "aide/dossier.h"
#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "impression/document_pdf.h"
#include "impression/lettres_jointes.h"

#include <gmock/gmock.h>

using namespace charte_impression;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Toile : public testing::Test {
protected:
    /// Saves what was drawn and opens it.
    DocumentPdf ouvrir() {
        toile.enregistrer(dossier / "t.pdf");
        return DocumentPdf(fichiers::lire(dossier / "t.pdf").value());
    }
    // The "-" makes pdftotext write to its standard output, which is what comes back here.
    std::string lire(const char* outil) {
        return processus::executer({outil, fichiers::en_texte(dossier / "t.pdf"), "-"}).sortie;
    }
    static vn_theme::Couleur pixel(const DocumentPdf::Image& image, int x, int y) {
        // Three bytes a pixel, rows from the top without padding: in an image 200 wide, pixel (20,
        // 80) starts at byte (80 * 200 + 20) * 3 = 48060. Nothing checks that x and y are inside.
        const auto* p = &image.pixels[static_cast<std::size_t>((y * image.largeur + x) * 3)];
        vn_theme::Couleur c;
        c.r = p[0], c.v = p[1], c.b = p[2];
        return c;
    }

    DossierDeTest dossier;
    ToilePdf toile{"Été"};
};

}  // namespace

TEST_F(Toile, dessine_ou_on_le_lui_dit) {
    toile.nouvelle_page({100, 50});
    // The canvas counts y upwards from the bottom, the image downwards from the top. At two pixels
    // a point, pixel (20, 80) is the point (10, 10), inside this box, and pixel (20, 40) is at
    // height 30, above it.
    toile.boite(0, 0, 50, 25, {.fond = BLEU});
    toile.boite(60, 0, 40, 20, {.fond = VERT, .rayon = 10});
    // Four points thick around y = 40, so it covers heights 38 to 42, and pixel row 20 falls in
    // its middle.
    toile.ligne(0, 40, 100, 40, {4, ROUGE});
    const auto logo = toile.charger_image(resource_path("assets/icones/Vernalis.png"));
    ASSERT_TRUE(logo);
    toile.image(*logo, 60, 21, 15, 15);
    const auto pdf = ouvrir();
    const auto image = pdf.rendre(0, 2);
    ASSERT_EQ(image.largeur, 200);
    ASSERT_EQ(image.hauteur, 100);
    EXPECT_EQ(pixel(image, 20, 80), BLEU);
    EXPECT_EQ(pixel(image, 20, 40), BLANC);
    EXPECT_EQ(pixel(image, 160, 80), VERT);
    EXPECT_EQ(pixel(image, 121, 99), BLANC);  // the corner that is cut off
    EXPECT_EQ(pixel(image, 100, 20), ROUGE);
    EXPECT_EQ(pixel(image, 120, 28), BLANC);  // a transparent one
    EXPECT_NE(pixel(image, 135, 43), BLANC);
}

TEST_F(Toile, mesure_replie_et_coupe_les_textes) {
    for (const auto police : {F, std::string_view("Courier")}) {
        const ToilePdf::Ecriture e{police, 10};
        const double mot = toile.largeur("garage", e);
        EXPECT_NEAR(toile.largeur("garagegarage", e), 2 * mot, 1e-6);
        // In Courier the limit is 15 letters: "garage garage" takes 13, and "port" would make it
        // 18. The spaces at the fold go, the blank line stays.
        EXPECT_THAT(toile.replier("garage garage  port\n\nx", e, 2.5 * mot), ElementsAre("garage garage", "port", "", "x"));
        // A word wider than the line is broken, and its pieces put end to end lose no letter.
        EXPECT_EQ(joindre(toile.replier("garagegarage", e, 1.5 * mot), ""), "garagegarage");
        EXPECT_EQ(toile.raccourcir("garage", e, mot), "garage");
        // Missing a tenth of a point costs two letters, because the ellipsis needs room as well.
        EXPECT_EQ(toile.raccourcir("garage", e, mot - 0.1), "gara…");
        EXPECT_EQ(toile.raccourcir("garage", e, 0), "…");
        // A single letter comes back as it is, so the result can be wider than the limit.
        EXPECT_EQ(toile.raccourcir("g", e, 0), "g");
    }
}

TEST_F(Toile, garde_les_accents_et_embarque_ses_polices) {
    for (int i = 0; i < 2; ++i) {
        toile.nouvelle_page();
        toile.texte(50, 700, "Œuvre d’été — 12 € ▸ ici", {F, 12});
        toile.texte(50, 600, "Reçu\nn° 4 Ж", {"Times-Bold", 12});
    }
    // Given after both pages are drawn, and still expected on them with the final total.
    toile.sur_chaque_page([&](int page, int total) {
        toile.texte(300, 20, "page " + std::to_string(page) + " / " + std::to_string(total), {F, 8}, Alignement::CENTRE);
    });
    EXPECT_EQ(ouvrir().nb_pages(), 2);
    // Some signs are replaced: ▸ is read back as ›, Ж as a question mark, and the line break as a
    // space.
    EXPECT_THAT(lire("pdftotext"),
                AllOf(HasSubstr("Œuvre d’été — 12 € › ici"), HasSubstr("Reçu n° 4 ?"), HasSubstr("page 2 / 2")));
    // The plus sign follows the prefix of a subset font, and the two "yes" say that it is embedded
    // and subset.
    EXPECT_THAT(processus::executer({"pdffonts", fichiers::en_texte(dossier / "t.pdf")}).sortie,
                testing::ContainsRegex("\\+Lato-Medium +CID TrueType +Identity-H +yes yes"));
}

TEST_F(Toile, ecrit_les_noms_arabes_et_chinois) {
    for (const auto police : {F, std::string_view("Courier")}) {
        const ToilePdf::Ecriture e{police, 12};
        toile.nouvelle_page();
        toile.texte(50, 700, "Client 王小明 (2)", e);
        toile.texte(50, 600, "أُرز بسمتي 5 kg", e);
        EXPECT_EQ(toile.raccourcir("أحمد", e, toile.largeur("أحمد", e)), "أحمد");
        // Measured again after the cut, since an Arabic letter changes shape, and so width, when
        // it loses its neighbour.
        EXPECT_LE(toile.largeur(toile.raccourcir("أحمد الإدريسي", e, 40), e), 40);
    }
    ouvrir();
    EXPECT_THAT(lire("pdftotext"), AllOf(HasSubstr("Client 王小明 (2)"), HasSubstr("5 kg"), testing::Not(HasSubstr("?"))));
}

TEST(LettresJointes, comme_on_les_trace_de_gauche_a_droite) {
    using namespace std::string_view_literals;
    // Arabic letters come out in their joined shapes, last one first, while numbers and Latin
    // words keep their own order. The four letters of the second case give three signs, as lam and
    // alef merge, and the vowel mark of the third is dropped. A text that starts in Latin stays in
    // place and only its Arabic word is turned round.
    for (const auto& [ecrit, trace] : {std::pair{U"Riz 5 kg (2)"sv, U"Riz 5 kg (2)"sv},
                                       {U"سلام"sv, U"\uFEE1\uFEFC\uFEB3"sv},
                                       {U"أُرز 5 kg"sv, U"5 kg \uFEAF\uFEAD\uFE83"sv},
                                       {U"بيت (2)"sv, U"(2) \uFE96\uFEF4\uFE91"sv},
                                       {U"Riz (بيت) 2"sv, U"Riz (\uFE96\uFEF4\uFE91) 2"sv}})
        EXPECT_EQ(lettres_jointes(ecrit), trace);
}

TEST_F(Toile, une_image_abimee_ne_gate_pas_le_document) {
    const auto png = fichiers::lire(resource_path("assets/icones/Vernalis.png")).value();
    EXPECT_FALSE(toile.charger_image(dossier / "absente.png"));
    EXPECT_FALSE(toile.charger_image(dossier.poser("t.txt", "bonjour")));
    EXPECT_FALSE(toile.charger_image(dossier.poser("p.png", png.substr(0, png.size() / 2))));
    EXPECT_FALSE(toile.charger_image(dossier.poser("p.jpg", "\xFF\xD8\xFF\xE0 rien")));
    // The canvas must still take a page and save it after four refused images.
    toile.nouvelle_page();
    EXPECT_EQ(ouvrir().nb_pages(), 1);
}

TEST_F(Toile, ce_qui_n_est_pas_un_pdf_est_refuse) {
    EXPECT_THROW(DocumentPdf(""), ErreurMetier);
    EXPECT_THROW(DocumentPdf("bonjour"), ErreurMetier);
}
