/*
 * Checks how a path chosen by the user becomes an open base, whether the file is the base itself
 * or a small text shortcut leading to it. fichier_vnl::lire turns the path into a Connexion,
 * acces_base opens it, and refus reduces the outcome to a message. Bad files must get a clear
 * sentence and keep their bytes. In the other direction, ecrire_raccourci writes the shortcut, and
 * tests check its text, its name, what it refuses to overwrite and the absence of the password.
 */
#include "services/donnees/fichier_vnl.h"

#include "aide/base_de_test.h"
#include "db/firebird_client.h"
#include "services/donnees/acces_base.h"

#include <gmock/gmock.h>
#include <unistd.h>

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

namespace {

/// What opening a data file answers; empty when it opens.
std::string refus(const fs::path& chemin) {
    // Reading and opening share one try because a bad file may be noticed at either step. An
    // exception that is not an ErreurMetier gets through and fails the test, so each refusal seen
    // here is one meant for the user.
    try {
        acces_base::ouvrir_societe(fichier_vnl::lire(chemin));
        return "";
    } catch (const ErreurMetier& e) {
        return e.what();
    }
}

}  // namespace

TEST(FichierVnl, un_fichier_abime_ou_etranger_est_refuse_clairement_et_reste_tel_quel) {
    const BaseDeTest societe(Moteur::SQLITE, BaseDeTest::SOCIETE);
    // Brings the journal's content into the main file, so that the bytes read next are the whole
    // base and can be copied as one file.
    societe->execute("PRAGMA wal_checkpoint(TRUNCATE)");
    const std::string base = fichiers::lire(societe.params().texte("database")).value();
    const DossierDeTest dossier;
    {
        DatabaseWorker(Moteur::SQLITE, {{"database", "autre.db"}}).execute("CREATE TABLE clients (id INTEGER)");
    }
    std::string trouee = base;
    // Overwrites the bytes from 8192 up to 65536 and keeps both the header and the size, so the
    // fault lies inside the base. The base must be at least 65536 bytes long.
    std::fill(trouee.begin() + 8192, trouee.begin() + 65536, '\x5a');
    std::string sans_titre = base;
    // One wrong character in the title that opens a SQLite file is enough for it not to be
    // recognised.
    sans_titre[3] = 'X';
    const auto raccourci = [](const std::string& lignes) { return "[vernalis]\n" + lignes; };

    struct Cas {
        std::string nom, contenu, attendu;
    };
    // The cases follow the stages of opening. Content that is neither a known base nor a shortcut
    // is refused at once; a correct SQLite title, even 16 bytes alone, leads on to the
    // verification, which fails; a sound base with other tables is told which ones it lacks;
    // shortcuts fail on their own lines.
    for (const auto& [nom, contenu, attendu] : {
             // Size matters as well as content: 1000 bytes of \1 are not recognised, while 8192 of
             // the same byte get as far as a message about Firebird. The image gives its length
             // explicitly because its text contains zero bytes, which would otherwise cut it
             // short.
             Cas{"vide.vnl", "", "n'est pas un fichier Vernalis"},
             Cas{"texte.vnl", "Liste des clients à rappeler\n", "n'est pas un fichier Vernalis"},
             Cas{"long.vnl", std::string(9000, 'x'), "n'est pas un fichier Vernalis"},
             Cas{"image.vnl", std::string("\x89PNG\r\n\x1a\n\0\0\0\rIHDR", 16) + std::string(3000, '\0'),
                 "n'est pas un fichier Vernalis"},
             Cas{"zeros.vnl", std::string(4096, '\0'), "n'est pas un fichier Vernalis"},
             Cas{"titre_gratte.vnl", sans_titre, "n'est pas un fichier Vernalis"},
             Cas{"bref.vnl", std::string(1000, '\1'), "n'est pas un fichier Vernalis"},
             Cas{"latin1.vnl", "Soci\xe9t\xe9 g\xe9n\xe9rale", "n'est pas un fichier Vernalis"},
             Cas{"titre_seul.vnl", base.substr(0, 16), "Impossible de vérifier la base"},
             Cas{"coupee_tot.vnl", base.substr(0, 3000), "Impossible de vérifier la base"},
             Cas{"coupee.vnl", base.substr(0, base.size() / 2), "Impossible de vérifier la base"},
             Cas{"trouee.vnl", trouee, "la base"},
             Cas{"autre.vnl", dossier.lire("autre.db"), "Tables manquantes : articles, entetes_documents"},
             Cas{"sans_base.vnl", raccourci("engine = MYSQL\n"), "ne dit pas quelle base ouvrir"},
             Cas{"moteur.vnl", raccourci("engine = ORACLE\ndatabase = x\n"), "moteur inconnu : « ORACLE »"},
             Cas{"futur.vnl", raccourci("format = 2\nengine = SQLITE\ndatabase = x\n"), "version plus récente"},
             Cas{"format.vnl", raccourci("format = un\nengine = SQLITE\ndatabase = x\n"), "version plus récente"},
             Cas{"casse.vnl", raccourci("n'importe quoi\n"), "est illisible"},
             Cas{"deux_fois.vnl", raccourci("engine = SQLITE\nengine = MYSQL\n"), "est illisible"},
             Cas{"deplacee.vnl", raccourci("engine = SQLITE\ndatabase = ailleurs/s.db\n"), "introuvable"},
             Cas{"faux_firebird.vnl", std::string(8192, '\1'), "irebird"},
         }) {
        const fs::path chemin = dossier.poser(nom, contenu);
        EXPECT_THAT(refus(chemin), HasSubstr(attendu)) << nom;
        // Compared inside EXPECT_TRUE, so a failure names the file without printing a whole binary
        // base.
        EXPECT_TRUE(dossier.lire(nom) == contenu) << nom;
    }
    EXPECT_THAT(refus(dossier.chemin()), HasSubstr("est un dossier"));
    EXPECT_THAT(refus(dossier / "absent.vnl"), HasSubstr("est introuvable"));
    // SQLite can create a missing file when it opens one, so a refusal has to be shown to leave
    // nothing behind.
    EXPECT_FALSE(fs::exists(dossier / "absent.vnl"));
    EXPECT_FALSE(fs::exists(dossier / "ailleurs"));

    // Without the right to read it, or to write it.
    if (getuid() != 0) return;
    // Files made by root: for another user the first cannot be read, and the second can be read
    // but not written.
    fs::permissions(dossier.poser("secrete.vnl", base), fs::perms::owner_read);
    fs::permissions(dossier.poser("figee.vnl", base), fs::perms{0444});
    // Root is not stopped by permission bits, hence the change of effective user. The real user
    // stays root, which allows the return two lines below; both openings must take place in
    // between.
    ASSERT_EQ(seteuid(65534), 0);
    const std::string secrete = refus(dossier / "secrete.vnl"), figee = refus(dossier / "figee.vnl");
    ASSERT_EQ(seteuid(0), 0);
    EXPECT_THAT(secrete, HasSubstr("ne peut pas être lu"));
    EXPECT_THAT(figee, HasSubstr("lecture seule"));
    EXPECT_TRUE(dossier.lire("figee.vnl") == base);
}

TEST(FichierVnl, une_base_s_ouvre_sous_n_importe_quel_nom_et_par_son_raccourci) {
    const BaseDeTest societe(Moteur::SQLITE, BaseDeTest::SOCIETE);
    const DossierDeTest dossier;
    const std::string base = societe.params().texte("database");
    // No extension at all: the file must be recognised by its content.
    fs::copy_file(base, dossier / "Comptes 2026");
    EXPECT_EQ(refus(dossier / "Comptes 2026"), "");
    // A shortcut as a person might edit it: byte order mark, comment first, capitals in the
    // section and keys, engine in small letters, and a name containing a space.
    dossier.poser("relatif.vnl", "\xEF\xBB\xBF; à copier avec la base\n[Vernalis]\nEngine = sqlite\nDATABASE = Comptes 2026\n");
    EXPECT_EQ(refus(dossier / "relatif.vnl"), "");

    const Connexion connexion{Moteur::SQLITE, {{"database", base}, {"host", "srv"}, {"user", "awa"}}};
    const fs::path raccourci = fichier_vnl::ecrire_raccourci(dossier / "Ma société.db", connexion);
    // The extension is added after ".db", not put in its place.
    EXPECT_EQ(raccourci, dossier / "Ma société.db.vnl");
    // The path is written in its canonical form, and the host and user given above are left out,
    // as they mean nothing to a SQLite file.
    EXPECT_EQ(dossier.lire("Ma société.db.vnl"),
              "; Fichier Vernalis — raccourci vers une base de données.\n"
              "; Double-cliquez dessus pour l'ouvrir avec Vernalis.\n"
              "; Il ne contient aucun mot de passe.\n"
              "[vernalis]\nformat   = 1\nengine   = SQLITE\ndatabase = " +
                  fs::canonical(base).string() + "\n");
    EXPECT_EQ(refus(raccourci), "");
}

TEST(FichierVnl, un_raccourci_n_ecrase_jamais_une_base) {
    const BaseDeTest societe(Moteur::SQLITE, BaseDeTest::SOCIETE);
    const DossierDeTest dossier;
    const fs::path base = dossier / "s.vnl", autre = dossier / "autre.vnl";
    for (const auto& copie : {base, autre}) fs::copy_file(societe.params().texte("database"), copie);
    const Connexion connexion{Moteur::SQLITE, {{"database", "s.vnl"}}};
    EXPECT_THROW(fichier_vnl::ecrire_raccourci(base, connexion), ErreurMetier);
    // Becomes autre.vnl once the extension is added, so the check has to look at the final name
    // and not at the one given.
    EXPECT_THROW(fichier_vnl::ecrire_raccourci(dossier / "autre", connexion), ErreurMetier);
    // Without a database the shortcut would lead nowhere, and reading it back would be refused
    // too.
    EXPECT_THROW(fichier_vnl::ecrire_raccourci(dossier / "x", {Moteur::SQLITE, {}}), ErreurMetier);
    for (const auto& copie : {base, autre}) EXPECT_EQ(refus(copie), "");
}

TEST(FichierVnl, un_raccourci_vers_un_serveur_ne_dit_pas_le_mot_de_passe) {
    const DossierDeTest dossier;
    const Row params = {{"host", "srv01"}, {"port", "3051"}, {"database", "compta"}, {"user", "awa"}, {"password", "s3cret"}};
    fichier_vnl::ecrire_raccourci(dossier / "compta", {Moteur::FIREBIRD, params});
    // The parameters name no mode, yet the file states SERVEUR.
    EXPECT_THAT(dossier.lire("compta.vnl"),
                testing::AllOf(HasSubstr("mode     = SERVEUR\nhost     = srv01\n"), Not(HasSubstr("s3cret"))));
    const Connexion lue = fichier_vnl::lire(dossier / "compta.vnl");
    // The user is put in capitals in the key, awa becoming AWA, so two spellings of a Firebird
    // account give the same key.
    EXPECT_EQ(lue.cle(), "FIREBIRD|srv01|3051|compta|AWA");
    EXPECT_FALSE(lue.params.contient("password"));
}
