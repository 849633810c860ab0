#include "ui/outils/rafale.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

TEST(Scanner, se_reconnait_a_son_rythme_et_jamais_une_main) {
    struct Cas {
        const char* quoi;
        std::string texte;
        std::vector<long> pauses;  // between its keys, in turn
        long entree;
        bool scan;
    };
    const std::vector<Cas> cas = {
        {"fast", "3250392000028", {2}, 2, true},
        {"short and fast", "6181", {10}, 10, true},
        {"slow, with a late key", "3250392000028", {50, 50, 50, 90, 40}, 60, true},
        {"four digits that fingers roll", "2500", {50, 40, 60}, 60, false},
        {"a word in a hurry", "serrures", {70, 90, 60}, 80, false},
        {"Enter came later", "3250392000028", {50}, 300, false},
    };
    for (const auto& c : cas) {
        SCOPED_TRACE(c.quoi);
        Rafale rafale;
        long instant = 1000;
        rafale.frapper('9', instant);  // what somebody typed before
        instant += 500;
        for (std::size_t i = 0; i < c.texte.size(); ++i) {
            EXPECT_EQ(rafale.frapper(static_cast<wxChar>(c.texte[i]), instant), i == 0);
            instant += c.pauses[i % c.pauses.size()];
        }
        instant -= c.pauses[(c.texte.size() - 1) % c.pauses.size()];
        EXPECT_EQ(rafale.finir(instant + c.entree), c.scan ? c.texte : "");
    }
}
