/*
 * Checks that photos are set upright, lightened and cut down to thumbnails, and that damaged or
 * deceptive ones are refused. The fixture gives a test its own folder and writes raw bytes there;
 * alleger turns such a file into another whose name it completes with an extension. The results
 * are then judged by their pixels, their measures or their exact bytes.
 */
#include "images/photos.h"

#include "aide/dossier.h"
#include "aide/photos_de_test.h"
#include "base/erreurs.h"
#include "images/lecture.h"

#include <gtest/gtest.h>

using namespace photos;

namespace {

class Photos : public testing::Test {
protected:
    std::filesystem::path ecrire(const char* nom, const std::string& octets) {
        fichiers::ecrire(dossier / nom, octets);
        return dossier / nom;
    }
    DossierDeTest dossier;
};

/// 'R', 'V' or 'B' by the strongest colour, 'N' for black.
char couleur(const wxImage& image, int x, int y) {
    const int rvb[] = {image.GetRed(x, y), image.GetGreen(x, y), image.GetBlue(x, y)};
    const auto* forte = std::max_element(rvb, rvb + 3);
    // Compression shifts colours a little, so the strongest channel decides rather than an exact
    // value: (250, 10, 5) gives 'R', and a pixel with no channel at 100 counts as black.
    return *forte < 100 ? 'N' : "RVB"[forte - rvb];
}

}  // namespace

TEST_F(Photos, sont_droites_comme_le_telephone_l_a_dit) {
    // Indexed by orientation, with 0 unused. The stored picture has red and green above, blue and
    // black below; orientation 6 is a quarter turn clockwise, which brings blue to the left corner
    // and red to the right: "BR".
    const char* haut[] = {"", "RV", "VR", "NB", "BN", "RB", "BR", "NV", "VN"};  // the two upper corners
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const wxImage image = lire(photo_de_telephone(dossier / "", 80, 40, orientation));
        ASSERT_TRUE(image.IsOk());
        const int largeur = image.GetWidth();
        // Orientations 5 to 8 swap the sides, so 80 by 40 becomes 40 by 80.
        EXPECT_EQ(largeur, orientation < 5 ? 80 : 40);
        EXPECT_EQ((std::string{couleur(image, 5, 5), couleur(image, largeur - 6, 5)}), haut[orientation]) << orientation;
    }
    // A value outside 1 to 8 counts as upright.
    EXPECT_EQ(orientation_exif(photo_de_telephone(dossier / "", 80, 40, 9)), 1);
}

TEST_F(Photos, d_un_telephone_deviennent_legeres) {
    // Orientation 6 makes this wide picture a tall one, so height is the side to hold against the
    // limits.
    const auto source = ecrire("photo.JPG", photo_de_telephone(dossier / "", 4000, 3000, 6, true));
    const auto fichier = alleger(source, dossier / "legere");
    EXPECT_EQ(fichier, dossier / "legere.jpg");
    const std::string octets = fichiers::lire(fichier).value();
    const auto mesures = taille(octets).value();
    EXPECT_LT(mesures.largeur, mesures.hauteur);
    EXPECT_LE(mesures.hauteur, COTE_MAX);
    EXPECT_LE(octets.size(), POIDS_MAX);
    EXPECT_EQ(taille(miniature(octets).value())->hauteur, COTE_MINIATURE);
}

// Bytes that need no work, or that are no picture at all, are copied unchanged; just the extension
// is settled, .jpeg becoming .jpg. The BMP ends as .jpg in spite of its small size.
TEST_F(Photos, qui_conviennent_ou_ne_se_lisent_pas_restent_telles_quelles) {
    const std::string petite = photo_de_telephone(dossier / "", 800, 600, 1);
    for (const auto& [nom, octets, copie] :
         {std::tuple{"photo.jpeg", petite, "copie.jpg"}, {"abimee.png", std::string("rien"), "copie.png"}}) {
        const auto fichier = alleger(ecrire(nom, octets), dossier / "copie");
        EXPECT_EQ(fichier, dossier / copie);
        EXPECT_EQ(fichiers::lire(fichier), octets);
    }
    EXPECT_EQ(alleger(ecrire("petite.bmp", bmp(40, 30)), dossier / "bmp"), dossier / "bmp.jpg");
}

TEST_F(Photos, abimees_se_refusent) {
    // Two points by two, all red, then a code that stands for nothing.
    const std::string gif("GIF89a\2\0\2\0\xf0\0\0\xff\0\0\0\0\0,\0\0\0\0\2\0\2\0\0\2\2\x84\x51\0;", 35);
    std::string faux = gif;
    // One byte differs from a file that is first shown to read well, so the refusal can come from
    // nothing else.
    faux[31] = '\x3c';
    const wxImage image = lire(gif);
    ASSERT_TRUE(image.IsOk());
    EXPECT_EQ(couleur(image, 1, 1), 'R');
    // Unlike the plain text "rien" above, these begin as real pictures do and then fail to decode,
    // which throws.
    for (const auto& [nom, octets] :
         {std::pair{"a.gif", faux}, {"b.gif", gif.substr(0, 30)}, {"c.png", std::string("\x89PNG\r\n\x1a\n")}})
        EXPECT_THROW(alleger(ecrire(nom, octets), dossier / "x"), ErreurMetier) << nom;
}

TEST_F(Photos, trompeuses_ne_remplissent_pas_la_memoire) {
    std::string enorme = bmp(40, 30);
    // Bytes 18 to 25 of a BMP hold width then height, low byte first. At three bytes a pixel,
    // decoding would ask for some 12 GB although the file is tiny. alleger throws on it, while
    // miniature returns nothing.
    enorme.replace(18, 8, std::string("\0\0\1\0\0\0\1\0", 8));  // 65,536 a side
    EXPECT_THROW(alleger(ecrire("enorme.bmp", enorme), dossier / "x"), ErreurMetier);
    EXPECT_FALSE(miniature(enorme));
    // Cut anywhere, a photo is still read within its bounds.
    const std::string photo = photo_de_telephone(dossier / "", 80, 40, 6);
    // The answers do not matter here; what counts is that a header cut at any length from 0 to 59
    // is survived.
    for (std::size_t n = 0; n < 60; ++n) {
        std::ignore = orientation_exif(photo.substr(0, n));
        std::ignore = taille(photo.substr(0, n));
    }
}
