/*
 * Checks the round trip of `config/db.config`: `ecrire_db_config` writes a connection,
 * `load_db_config` reads it back and `moteur_configure` tells its engine. The password takes
 * another way: it is left out of the file and yet comes back with the connection. The last tests
 * cover files that can't be followed and the key that names a server.
 */
#include "db/configuration.h"

#include "aide/dossier.h"
#include "base/textes.h"
#include "config/trousseau.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

TEST(Configuration, le_fichier_ecrit_montre_aussi_les_autres_moteurs) {
    const DossierDeTest dossier;
    ecrire_db_config({Moteur::SQLITE, {{"database", "data/caldor.db"}}});
    // The whole text is compared, so a change to the template has to be made here too. Line ends
    // are unified first, since the file may have CRLF. The chosen engine is active and the two
    // others follow as comments.
    EXPECT_EQ(remplacer(dossier.lire("config/db.config"), "\r\n", "\n"),
              "[database]\n"
              "; ─── SQLite (développement / standalone) ──────────────────────────────────────\n"
              "engine   = SQLITE\n"
              "database = data/caldor.db\n"
              " \n"
              "; ─── MySQL (production) ────────────────────────────────────────────────────────\n"
              "; Commenter le bloc actif ci-dessus et décommenter celui-ci.\n"
              ";\n"
              "; engine   = MYSQL\n"
              "; host     = localhost\n"
              "; user     = vernalis_user\n"
              "; password =\n"
              "; database = vernalis\n"
              " \n"
              "; ─── Firebird ──────────────────────────────────────────────────────────────────\n"
              "; mode = EMBARQUE : moteur chargé par l'application, base sur ce poste,\n"
              ";                   aucun serveur ni mot de passe (défaut) ;\n"
              "; mode = SERVEUR  : serveur Firebird installé, host/port/password requis.\n"
              "; engine   = FIREBIRD\n"
              "; mode     = EMBARQUE\n"
              "; database = data/vernalis.fdb\n"
              "; user     = SYSDBA\n"
              "; password =\n"
              "; host     = localhost\n"
              "; port     = 3050\n"
              "; role     =\n");
}

TEST(Configuration, ce_qui_est_ecrit_se_relit_le_mot_de_passe_ailleurs) {
    const DossierDeTest dossier;
    // Values with `%` and `;`, which ini readers may treat as special, and Firebird with and
    // without a host, which `est_serveur` has to tell apart after reading.
    for (const Connexion& c :
         {Connexion{Moteur::SQLITE, {{"database", "d:/bases/a%b.db"}}},
          {Moteur::MYSQL, {{"host", "srv"}, {"port", "3307"}, {"user", "awa"}, {"database", "vernalis"}, {"password", "a%b;c"}}},
          {Moteur::FIREBIRD, {{"host", "srv"}, {"database", "societe"}, {"role", "GESTION"}, {"password", "p"}}},
          {Moteur::FIREBIRD, {{"database", "a.fdb"}}}}) {
        ecrire_db_config(c);
        const Connexion lue = load_db_config();
        EXPECT_EQ(lue.moteur, c.moteur);
        EXPECT_EQ(moteur_configure(), c.moteur);
        EXPECT_EQ(lue.est_serveur(), c.est_serveur());
        for (const auto& [cle, valeur] : c.params) EXPECT_EQ(lue.params[cle], valeur) << cle;
        // The file may still hold the commented line `; password =`, so only a line that begins
        // with the word counts.
        EXPECT_THAT(dossier.lire("config/db.config"), Not(HasSubstr("\npassword")));
    }
}

TEST(Configuration, un_fichier_que_l_on_ne_peut_suivre_dit_pourquoi) {
    const DossierDeTest dossier;
    // Without a file the engine is taken to be SQLite, but loading a connection is refused.
    EXPECT_EQ(moteur_configure(), Moteur::SQLITE);
    EXPECT_THROW(load_db_config(), ErreurMetier);
    // Refused in turn: no [database] section, an unknown engine, and a key given twice.
    for (const char* texte :
         {"[autre]\nengine = MYSQL\n", "[database]\nengine = ORACLE\n", "[database]\nengine = SQLITE\nengine = MYSQL\n"}) {
        dossier.poser("config/db.config", texte);
        EXPECT_THROW(load_db_config(), ErreurMetier) << texte;
    }
    dossier.poser("config/db.config", "[DATABASE]\n");
    EXPECT_THROW(load_db_config(), ErreurMetier);
    dossier.poser("config/db.config", "[database]\nEngine = mysql\npassword = %s%%\n");
    EXPECT_EQ(load_db_config().moteur, Moteur::MYSQL);
    EXPECT_EQ(load_db_config().params.texte("password"), "%s%%");
}

TEST(Configuration, la_cle_d_un_serveur_ignore_la_casse_et_les_valeurs_par_defaut) {
    const Connexion c{Moteur::FIREBIRD,
                      {{"mode", "SERVEUR"}, {"host", " LocalHost "}, {"database", "vernalis.fdb"}, {"user", "sysdba"}}};
    // The host is trimmed and put in lower case, the user in upper case, and the missing port
    // becomes 3050. Two spellings of one server thus give the same key.
    EXPECT_EQ(c.cle(), "FIREBIRD|localhost|3050|vernalis.fdb|SYSDBA");
}
