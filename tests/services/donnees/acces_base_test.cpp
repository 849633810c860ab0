/*
 * Checks how a base is opened and how a failed opening is told to the user. Connections are built
 * by hand or read from a shortcut, then given to acces_base, which returns a worker or throws:
 * MotDePasseRequis carries the connection to complete, ErreurMetier the sentence to show. For
 * Firebird the same sentence must come from diagnostic_firebird, which tries a connection without
 * handing one back. The last test replaces a SQLite file under a leftover journal, so the order of
 * its steps is its subject. Server tests need a configured server and step aside without one.
 */
#include "services/donnees/acces_base.h"

#include "aide/base_de_test.h"
#include "db/firebird_client.h"
#include "migrations/bases.h"
#include "services/donnees/diagnostic_firebird.h"
#include "services/donnees/fichier_vnl.h"
#include "services/donnees/journal_sqlite.h"

#include <gmock/gmock.h>

using diagnostic_firebird::Echec;
using testing::HasSubstr;
using testing::Not;

TEST(AccesBase, le_mot_de_passe_d_un_serveur_se_demande_une_fois) {
    const DossierDeTest dossier;
    // A missing server is passed over with continue, since GTEST_SKIP would end the test before
    // the other engine had its turn.
    for (const Moteur moteur : {Moteur::FIREBIRD, Moteur::MYSQL}) {
        Row params = BaseDeTest::serveur(moteur);
        if (params.empty()) continue;
        const std::string nom = "acces" + std::to_string(std::random_device{}());
        // The random name keeps a run from meeting the base of an earlier one on the same server.
        // MySQL takes it bare, Firebird as a path in the server's folder.
        params.mettre("database", moteur == Moteur::MYSQL ? nom : params.texte("dossier") + "/" + nom + ".fdb");
        const auto admin = creer_base({moteur, params});
        if (moteur == Moteur::MYSQL) {
            // Accounts belong to the MySQL server and not to a base, so caisse may remain from an
            // earlier run. params changes user after admin has connected, which leaves admin with
            // the rights it needs for the GRANT.
            admin->execute("CREATE USER IF NOT EXISTS caisse IDENTIFIED BY 'Ouvre-toi'");
            admin->execute("GRANT ALL ON " + nom + ".* TO caisse");
            params.mettre("user", "caisse").mettre("password", "Ouvre-toi");
        }
        const auto raccourci = fichier_vnl::ecrire_raccourci(dossier / nom_moteur(moteur), {moteur, params});
        EXPECT_THAT(fichiers::lire(raccourci).value(), Not(HasSubstr(params.texte("password"))));

        // Declared outside the try so that the connection carried by the exception outlives the
        // catch and can receive a password.
        Connexion connexion;
        try {
            acces_base::ouvrir_societe(fichier_vnl::lire(raccourci));
            ADD_FAILURE() << "no password is known yet";
        } catch (const MotDePasseRequis& e) {
            connexion = e.connexion;
        }
        connexion.params.mettre("password", "faux");
        EXPECT_THROW(acces_base::ouvrir_societe(connexion), MotDePasseRequis) << "a wrong one may be typed again";
        connexion.params.mettre("password", params["password"]);
        // This success must come before the next reading of the shortcut: it is the opening that
        // makes the password known.
        EXPECT_EQ(version_base(*acces_base::ouvrir_societe(connexion)), SCHEMA_VERSION);
        // The shortcut holds no password, as checked above, so opening from it again proves that
        // the password was kept elsewhere.
        EXPECT_TRUE(acces_base::ouvrir_societe(fichier_vnl::lire(raccourci))) << "remembered";
    }
}

TEST(AccesBase, chaque_erreur_de_connexion_a_son_explication) {
    Row params = BaseDeTest::serveur(Moteur::FIREBIRD);
    if (params.empty()) GTEST_SKIP() << "no Firebird server";
    params.mettre("database", params.texte("dossier") + "/absente.fdb");
    // Changes one parameter in a copy, then takes both roads to the same failure: tester returns a
    // message, ouvrir throws one. An empty cle changes nothing and leaves absente.fdb as the sole
    // fault.
    const auto message = [&](std::string_view cle, const Value& valeur) {
        Row essayes = params;
        if (!cle.empty()) essayes.mettre(cle, valeur);
        const auto essai = diagnostic_firebird::tester(essayes);
        EXPECT_FALSE(essai.reussi);
        // Stays empty if ouvrir does not throw, and the comparison below then fails.
        std::string ouverture;
        try {
            acces_base::ouvrir({Moteur::FIREBIRD, essayes});
        } catch (const ErreurMetier& e) {
            ouverture = e.what();
        }
        EXPECT_EQ(ouverture, essai.message) << "a test says what opening would say";
        return essai.message;
    };
    // The .invalid domain is reserved and never resolves, so this case does not depend on the
    // network.
    EXPECT_THAT(message("host", "serveur.invalid"), HasSubstr("L'hôte « serveur.invalid » est inconnu"));
    EXPECT_THAT(message("port", 9), HasSubstr("rien n'y écoute sur le port 9"));
    EXPECT_THAT(message("password", "faux"), HasSubstr("refuse l'utilisateur « SYSDBA »"));
    EXPECT_THAT(message("", {}), HasSubstr("ne trouve pas le fichier"));
    // A bare name gets another sentence than a path: the server knows no such base, instead of not
    // finding a file.
    EXPECT_THAT(message("database", "compta"), HasSubstr("ne connaît pas de base « compta »"));
    // The same absent file that failed above succeeds when the second argument announces a
    // creation.
    EXPECT_TRUE(diagnostic_firebird::tester(params, true).reussi) << "the place is free for a new base";
}

TEST(AccesBase, un_serveur_mysql_qui_n_ouvre_pas_s_explique) {
    const Row params = BaseDeTest::serveur(Moteur::MYSQL);
    if (params.empty()) GTEST_SKIP() << "no MySQL server";
    const auto message = [&](std::string_view cle, const Value& valeur) {
        Connexion connexion{Moteur::MYSQL, params};
        // Set before cle so that each case aims at an absent base and the last one can name it
        // again, which amounts to changing nothing else.
        connexion.params.mettre("database", "absente");
        connexion.params.mettre(cle, valeur);
        try {
            acces_base::ouvrir(connexion);
        } catch (const ErreurMetier& e) {
            return std::string(e.what());
        }
        return std::string();
    };
    EXPECT_THAT(message("host", "serveur.invalid"), HasSubstr("« serveur.invalid » ne répond pas"));
    EXPECT_THAT(message("port", 9), HasSubstr("ne répond pas"));
    EXPECT_THAT(message("database", "absente"), HasSubstr("n'a pas de base « absente »"));
}

TEST(DiagnosticFirebird, la_nature_d_une_erreur) {
    struct Cas {
        std::vector<long> codes;
        std::string texte;
        Echec attendue;
    };
    for (const auto& [codes, texte, attendue] : {
             // The whole list of codes counts, not its first entry: 335544344 followed by
             // 335544472 gives IDENTIFIANTS although the text speaks of I/O, and 335544421 is
             // found behind a 1. With 335544344 alone the text decides between FICHIER_ABSENT and
             // ACCES_FICHIER, and the third case takes its text from the standard library at run
             // time, to match the platform's own wording. Without a code, the text alone gives
             // BASE_OCCUPEE.
             Cas{{335544344, 335544472}, "I/O error", Echec::IDENTIFIANTS},
             Cas{{335544344}, "I/O error … No such file or directory", Echec::FICHIER_ABSENT},
             Cas{{335544344}, std::make_error_condition(std::errc::no_such_file_or_directory).message(), Echec::FICHIER_ABSENT},
             Cas{{335544344}, "I/O error … autre", Echec::ACCES_FICHIER},
             Cas{{1, 335544421}, "connection rejected", Echec::RESEAU},
             Cas{{}, "Database is in use", Echec::BASE_OCCUPEE},
             Cas{{335544569}, "Dynamic SQL error", Echec::AUTRE},
         })
        EXPECT_EQ(diagnostic_firebird::nature(ErreurBase(ErreurBase::CONNEXION, texte, codes)), attendue) << texte;
    const std::string muet = "Le serveur ne répond pas";
    EXPECT_EQ(diagnostic_firebird::expliquer(DelaiConnexion(muet), {}), muet) << "our own words need no other";
}

TEST(DiagnosticFirebird, une_base_de_ce_poste_se_teste_sans_rien_creer) {
    if (!firebird_client::moteur_embarque_disponible()) GTEST_SKIP() << "no engine on this machine";
    const DossierDeTest dossier;
    const auto tester = [](const std::string& fichier, bool creation) {
        return diagnostic_firebird::tester({{"mode", "EMBARQUE"}, {"database", fichier}}, creation);
    };
    dossier.poser("prise.fdb", "x");
    EXPECT_TRUE(tester("pas/encore/la.fdb", true).reussi);
    // Missing parent folders do not prevent a creation, but a mere test must not make them.
    EXPECT_FALSE(std::filesystem::exists(dossier / "pas"));
    EXPECT_THAT(tester("prise.fdb", true).message, HasSubstr("existe déjà"));
    // The parent here is a plain file, so no folder can exist under that name.
    EXPECT_THAT(tester("prise.fdb/s.fdb", true).message, HasSubstr("n'est pas inscriptible"));
    EXPECT_THAT(tester("absente.fdb", false).message, HasSubstr("introuvable sur ce poste"));
    EXPECT_THAT(tester(dossier.chemin(), false).message, HasSubstr("est un dossier"));
    // The file exists but holds a single "x": being present is not enough to pass.
    EXPECT_FALSE(tester("prise.fdb", false).reussi);
}

TEST(AccesBase, une_sauvegarde_remise_apres_un_plantage_ne_recoit_pas_le_journal_de_l_ancienne_base) {
    const DossierDeTest dossier;
    const auto base = dossier / "societe.vnl", journal = dossier / "societe.vnl-wal";
    const Connexion connexion = {Moteur::SQLITE, {{"database", base.string()}}};
    const auto depots = [](DatabaseWorker& db) { return db.fetch_scalar("SELECT COUNT(*) FROM depots").entier(); };
    // VACUUM INTO writes a complete copy that needs no journal. Taken before the first planter, it
    // holds the starting number of depots, N.
    creer_base(connexion)->execute("VACUUM INTO '" + (dossier / "sauvegarde.vnl").string() + "'");
    EXPECT_FALSE(journal_sqlite::est_connue(base)) << "nobody has worked in it here";
    std::int64_t avant = 0;
    const auto planter = [&] {  // the journal stays, as it does when the program has no time to close
        auto db = acces_base::ouvrir_societe(connexion);
        // Read again at each call, which also keeps the NEUF codes distinct: N the first time, N +
        // 1 the second.
        avant = depots(*db);
        db->insert("depots", {{"code", "NEUF" + std::to_string(avant)}, {"libelle", "Neuf"}});
        // SQLite deletes the -wal file when the last connection closes. Moving it away before
        // db.reset() and back afterwards leaves it beside the base.
        std::filesystem::rename(journal, dossier / "garde");
        db.reset();
        std::filesystem::rename(dossier / "garde", journal);
    };
    planter();
    {
        const auto ouverte = acces_base::ouvrir_societe(connexion);
        EXPECT_EQ(depots(*ouverte), avant + 1) << "the journal of this file is played";
        // Changes the base in a session that closes normally at the end of this block, before
        // est_connue is asked again.
        ouverte->execute("UPDATE depots SET libelle = 'Ancien'");
    }
    EXPECT_TRUE(journal_sqlite::est_connue(base));
    planter();
    // The path stays the same and the old -wal is still next to it, so est_connue has to tell the
    // files apart by more than their name.
    std::filesystem::rename(dossier / "sauvegarde.vnl", base);
    EXPECT_FALSE(journal_sqlite::est_connue(base)) << "another file";
    // The second planter read avant = N + 1 and brought the base to N + 2. The backup holds N,
    // which is avant - 1; a higher count would mean that the old journal had been played into it.
    EXPECT_EQ(depots(*acces_base::ouvrir_societe(connexion)), avant - 1);
    // The foreign journal is set aside under another name, not destroyed.
    EXPECT_TRUE(std::filesystem::exists(dossier / "societe.vnl-wal.ancien"));
}
