/*
 * Writes installer answers to an ini file in a test folder and checks what `Installation` makes of
 * them: contradictions settled, unusable values replaced, Firebird parameters prefilled, and
 * nothing at all without answers. `Installation::lire` takes no path, so the test folder has to
 * exist before it is called.
 */
#include "config/installation.h"

#include "aide/dossier.h"

#include <gtest/gtest.h>

namespace {

// Puts a UTF-8 byte order mark before the section and ends that line with CRLF, while the answers
// end with LF. `value()` throws if nothing was read.
Installation lire(const std::string& lignes) {
    const DossierDeTest dossier;
    dossier.poser("config/installation.ini", "\xEF\xBB\xBF[installation]\r\n" + lignes);
    return Installation::lire().value();
}

}  // namespace

TEST(InstallationTest, les_reponses_contradictoires_sont_remises_d_accord) {
    // 70000 is above 65535, the highest port, hence the 3050 expected below.
    const Installation reseau = lire("type = reseau\nmoteur = SQLITE\nport = 70000\nlangue = EN\nhote = ailleurs\n");
    EXPECT_EQ(reseau.type, Installation::SERVEUR);
    EXPECT_TRUE(reseau.firebird) << "stations don't share a file";
    EXPECT_EQ(reseau.port, 3050);
    EXPECT_EQ(reseau.langue, "en");
    EXPECT_EQ(reseau.hote, "") << "a server is its own host";

    const Installation seul = lire("type = MONOPOSTE\nmoteur = FIREBIRD\nposte = CLIENT\nhote = srv01\nbase = x\n");
    EXPECT_EQ(seul.type, Installation::MONOPOSTE);
    EXPECT_TRUE(seul.firebird);
    EXPECT_TRUE(seul.params_firebird().empty());
}

TEST(InstallationTest, le_formulaire_firebird_part_de_ce_que_l_installeur_a_fait) {
    const Row attendue = {{"host", "localhost"}, {"port", 3050}, {"database", "vernalis.fdb"}};
    EXPECT_EQ(lire("type = RESEAU\nserveur_firebird = INSTALLE\n").params_firebird(), attendue);
    EXPECT_EQ(lire("type = RESEAU\nserveur_firebird = EXISTANT\n").params_firebird().texte("database"), "");
    EXPECT_EQ(lire("type = RESEAU\nposte = CLIENT\nhote = srv01\nport = 3051\n").params_firebird().texte("host"), "srv01");
}

TEST(InstallationTest, sans_reponses_il_n_y_en_a_pas) {
    const DossierDeTest dossier;
    EXPECT_FALSE(Installation::lire());
    // A file without an [installation] section counts as no answers.
    dossier.poser("config/installation.ini", "[autre]\ntype = RESEAU\n");
    EXPECT_FALSE(Installation::lire());
}
