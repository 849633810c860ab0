/*
 * Checks that passwords kept under a connection key come back unchanged and leave no file in the
 * test folder, and that those of an older `connexions.ini` are still found.
 */
#include "config/trousseau.h"

#include "aide/dossier.h"

#include <gmock/gmock.h>
#include <cstdlib>

namespace fs = std::filesystem;

static bool avec_magasin() {
    return std::getenv("VERNALIS_TROUSSEAU") != nullptr;
}

TEST(Trousseau, un_mot_de_passe_n_est_jamais_dans_un_fichier) {
    const DossierDeTest dossier;
    trousseau::retenir("FIREBIRD|srv|3050|compta|AWA", " é%%\"'\\ ");
    EXPECT_EQ(trousseau::lire("FIREBIRD|srv|3050|compta|AWA"), " é%%\"'\\ ");
    EXPECT_TRUE(fs::is_empty(dossier.chemin()));
    trousseau::retenir("FIREBIRD|srv|3050|compta|AWA", "");
    EXPECT_EQ(trousseau::lire("FIREBIRD|srv|3050|compta|AWA"), "");
}

TEST(Trousseau, ceux_d_un_ancien_fichier_servent_puis_rejoignent_le_magasin) {
    const DossierDeTest dossier;
    dossier.poser("config/connexions.ini", "; Mots de passe\n[MYSQL|srv|3306|a|AWA]\npassword = un%\n");
    EXPECT_EQ(trousseau::lire("MYSQL|srv|3306|a|AWA"), "un%");
    trousseau::retenir("MYSQL|srv|3306|b|AWA", "deux");
    // Keeping a password for base "b" also moves the old ones into the store and removes the file;
    // without a store the file stays. The password of base "a" has to be found either way.
    EXPECT_EQ(fs::exists(dossier / "config/connexions.ini"), !avec_magasin());
    EXPECT_EQ(trousseau::lire("MYSQL|srv|3306|a|AWA"), "un%");
}
