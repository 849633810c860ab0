// Labels: how they fill their pages, and barcodes that a reader reads.

#include "aide/pages_pdf.h"
#include "aide/societe_de_test.h"
#include "impression/code_barres.h"
#include "impression/document_pdf.h"
#include "impression/etiquettes_articles.h"
#include "modules/modeles.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

class Etiquettes : public testing::Test {
protected:
    // Prints one article `copies` times and returns the size of each page, so the length of the
    // result is the number of pages.
    std::vector<DocumentPdf::Taille> imprimer(int copies, const OptionsEtiquettes& options,
                                              std::optional<ModeleDocument> modele = {}) {
        generer_pdf_etiquettes(pdf, {{.code = "A", .code_barre = "A1", .copies = copies}}, options, std::move(modele));
        return DocumentPdf(fichiers::lire(pdf).value()).pages();
    }

    // Must stay declared above `pdf`, which is initialised from it: members are built in the order
    // of declaration.
    DossierDeTest dossier;
    const std::filesystem::path pdf = dossier / "e.pdf";
};

class ArticlesAEtiqueter : public SocieteDeTest {};
SUR_CHAQUE_MOTEUR(ArticlesAEtiqueter);

}  // namespace

TEST_F(Etiquettes, les_pages_se_remplissent) {
    // Pairs on both sides of a limit: 24 labels fill a sheet of 24 and the 25th opens another.
    EXPECT_THAT(imprimer(24, {.par_feuille = 24}), SizeIs(1));
    EXPECT_THAT(imprimer(25, {.par_feuille = 24}), SizeIs(2));
    EXPECT_THAT(imprimer(48, {}), SizeIs(1));
    // Asking for 100 a sheet does not squeeze 49 labels onto one page.
    EXPECT_THAT(imprimer(49, {.par_feuille = 100}), SizeIs(2));
    EXPECT_THAT(imprimer(25, {.format = "A5"}), SizeIs(2));
    // A label printer gets one label a page, and the page takes the label's own width, 43 mm.
    const auto etiqueteuse = imprimer(2, {.etiqueteuse = true});
    ASSERT_THAT(etiqueteuse, SizeIs(2));
    EXPECT_NEAR(etiqueteuse[0].largeur, 43 * MM, 0.1);
    EXPECT_THROW(imprimer(1, {.largeur = 195}), ErreurMetier);

    // The template decides, whatever is asked.
    EXPECT_THAT(imprimer(19, {.par_feuille = 24}, ModeleDocument{.marge = 4, .largeur = 60}), SizeIs(2));
    // The label printer is asked for and would make 16 pages, but the template puts the 16 on a
    // single landscape sheet.
    EXPECT_THAT(imprimer(16, {.etiqueteuse = true}, ModeleDocument{.marge = 4, .largeur = 60, .paysage = true}), SizeIs(1));
    // No article gives a count of 0, yet a page is still written to say so.
    EXPECT_EQ(generer_pdf_etiquettes(pdf, {}, {}), 0);
    EXPECT_THAT(pages_pdf(pdf), ElementsAre(HasSubstr("Aucune étiquette à imprimer.")));
}

TEST_F(Etiquettes, un_lecteur_lit_les_codes) {
    // EAN-13 is asked for throughout, but just the first code qualifies: 2 × 1 + 1 × 3 = 5, so its
    // check digit is 10 - 5 = 5. The third has the same digits with a 0 at the end, which is
    // wrong; the second has the eight digits of an EAN-8.
    const char* codes[] = {"2000000000015", "20000004", "2000000000010", "ABC-12345678", "a B~!#z 998877", "12345", "Réf"};
    std::vector<ArticleEtiquette> articles;
    for (const char* code : codes) articles.push_back({.code_barre = code});
    generer_pdf_etiquettes(pdf, articles, {.type_code_barres = "EAN13", .afficher_code = false});
    const auto image = DocumentPdf(fichiers::lire(pdf).value()).rendre(0, 4);
    // A binary PPM is this short header followed by the raw pixels, which spares the test an image
    // encoder.
    std::string ppm = "P6 " + std::to_string(image.largeur) + " " + std::to_string(image.hauteur) + " 255\n";
    dossier.poser("e.ppm", ppm.append(image.pixels.begin(), image.pixels.end()));
    // Needs the zbarimg program on the machine. Its output ends with a line break, so the split
    // leaves an empty last piece to remove.
    auto lus = decouper(processus::executer({"zbarimg", "-q", "--nodbus", (dossier / "e.ppm").string()}).sortie, "\n");
    lus.pop_back();
    // What is no EAN-13 with its check digit comes as Code 128; what neither can write, as text.
    EXPECT_THAT(lus, UnorderedElementsAre("EAN-13:2000000000015", "CODE-128:20000004", "CODE-128:2000000000010",
                                          "CODE-128:ABC-12345678", "CODE-128:a B~!#z 998877", "CODE-128:12345"));
    EXPECT_THAT(pages_pdf(pdf)[0], HasSubstr("Réf"));
    // 67 is the width of an EAN-8: two guards of 3, a middle of 5 and eight digits of 7.
    EXPECT_EQ(CodeBarres::coder("20000004", "EAN8")->modules(), 67);
}

TEST_P(ArticlesAEtiqueter, prix_du_jour) {
    creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}, {"prix_vente_ht", 1234567.4}});
    creer(ARTICLES, {{"code", "SEL"}, {"designation", "Sel"}, {"prix_vente_ht", 2.5}, {"code_barre", "S1"}});
    const auto tous = charger_etiquettes(db, {PorteeEtiquettes::TOUS});
    ASSERT_THAT(tous, SizeIs(2));
    // Thousands are parted by a narrow no-break space, U+202F, and decimals are rounded away; the
    // tie 2.5 gives 2.
    EXPECT_EQ(tous[0].prix_ht, "1\u202F234\u202F567");
    EXPECT_EQ(tous[1].prix_ht, "2");
    // The till asks what the usual price category says.
    creer(TYPES_TARIFS, {{"code", "COMPTOIR"}, {"libelle", "Comptoir"}, {"est_defaut", 1}, {"est_ttc", 1}});
    // The article itself has no price with tax here; 1,500 comes from the default category.
    creer(TARIFS_ARTICLES, {{"code_tarif", "COMPTOIR"}, {"code_article", "SEL"}, {"prix_ttc", 1500}});
    const auto sel = charger_etiquettes(db, {PorteeEtiquettes::ARTICLE, "SEL"});
    ASSERT_THAT(sel, SizeIs(1));
    EXPECT_EQ(sel.front().prix_ttc, "1\u202F500");
}
