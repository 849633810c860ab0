// Letters that a ticket printer lacks, drawn by the toolkit.

#include "ui/caisse/ticket_thermique.h"
#include "aide_ui/interface.h"

using testing::HasSubstr;
using enum LigneRouleau::Genre;

namespace {

class TicketThermique : public TestInterface {};

}  // namespace

TEST_F(TicketThermique, un_nom_arabe_ou_chinois_est_une_image_de_sa_ligne) {
    constexpr std::size_t RANGEE = 72, HAUTEUR = 30;
    const std::string image("\x1Dv0\0\x48\0\x1E\0", 8);
    for (const char* nom : {"أرز 5 kg", "中国茶叶"}) {
        const std::string octets = ticket_thermique::composer({{PAIRE, nom, "3 000"}, {PAIRE, "Riz", "500"}}, {.colonnes = 48});
        const auto debut = octets.find(image);
        ASSERT_NE(debut, octets.npos) << nom;
        const std::string points = octets.substr(debut + image.size(), RANGEE * HAUTEUR);
        // Where there is ink: the name, a blank, and the amount up to the last column.
        const auto encre = [&](std::size_t de, std::size_t a) {
            for (std::size_t i = 0; i < points.size(); ++i)
                if (i % RANGEE >= de && i % RANGEE < a && points[i]) return true;
            return false;
        };
        EXPECT_TRUE(encre(0, 12) && !encre(24, 62) && encre(64, 67) && encre(70, 72)) << nom;
        EXPECT_THAT(octets.substr(debut + image.size() + points.size()), HasSubstr("Riz" + std::string(42, ' ') + "500\n"));
    }
}
