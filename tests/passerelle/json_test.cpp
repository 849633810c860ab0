// What somebody sends who wants the gateway to think for long.

#include "passerelle/json.h"

#include <gtest/gtest.h>

namespace {

std::string repeter(const std::string& morceau, int fois) {
    std::string texte;
    for (int i = 0; i < fois; ++i) texte += morceau;
    return texte;
}

}  // namespace

TEST(JsonRecu, se_lit_en_un_temps_qui_suit_sa_taille) {
    // 300,000 times "{}," and a last "{}" make 300,001 values.
    const auto lu = json::lire("[" + repeter("{},", 300'000) + "{}]");
    ASSERT_TRUE(lu);
    EXPECT_EQ(lu->size(), 300'001);

    // Builds an object with the given number of members, named "0", "1" and so on, so none is a
    // duplicate.
    const auto objet = [](int membres) {
        std::string texte = "{";
        for (int i = 0; i < membres; ++i) texte += (i ? ",\"" : "\"") + std::to_string(i) + "\":0";
        return texte + "}";
    };
    // The limit itself is still read, one member more is not.
    EXPECT_TRUE(json::lire(objet(json::MEMBRES_MAX)));
    EXPECT_FALSE(json::lire(objet(json::MEMBRES_MAX + 1)));
    // VALEURS_MAX zeros and one more.
    EXPECT_FALSE(json::lire("[" + repeter("0,", json::VALEURS_MAX) + "0]"));
    EXPECT_FALSE(json::lire("{\"a\": 1"));
}
