/*
 * Checks how a company's database is created, replaced and recognised. creer_base gives back an
 * open connection to a complete base, and the two verification functions return either nothing or
 * a message for the user. For SQLite, the tests look at what becomes of the file that already had
 * the name: replaced, kept after a failure, or refused because it is open. For the servers, a name
 * already in use is an error. Names given to a connection are relative and must lead to the same
 * files as paths built from the test folder.
 */
#include "migrations/bases.h"

#include "aide/base_de_test.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Optional;

namespace {

class Bases : public testing::Test {
protected:
    Connexion vers(const std::string& nom) { return {Moteur::SQLITE, {{"database", nom}}}; }
    /// A company with one client, closed.
    void societe(const std::string& nom, const std::string& client) {
        // The connection ends with this statement. Kept open, it would make the next creer_base on
        // this name refuse.
        creer_base(vers(nom))->insert("clients", {{"code", client}, {"raison_sociale", client}});
    }
    bool connait(const std::string& nom, const std::string& client) {
        DatabaseWorker db(Moteur::SQLITE, {{"database", nom}});
        return !db.fetch_scalar("SELECT 1 FROM clients WHERE code = ?", {client}).est_null();
    }

    DossierDeTest dossier;
};

}  // namespace

TEST_F(Bases, une_nouvelle_base_remplace_l_ancienne_une_fois_complete) {
    societe("data/s.db", "AWA");
    EXPECT_EQ(verifier_base_sqlite(dossier / "data/s.db"), std::nullopt);
    const auto neuve = creer_base(vers("data/s.db"));
    EXPECT_EQ(version_base(*neuve), SCHEMA_VERSION);
    EXPECT_FALSE(connait("data/s.db", "AWA"));
}

TEST_F(Bases, une_creation_qui_echoue_laisse_l_ancienne_entiere) {
    societe("s.db", "AWA");
    // A folder with something in it now holds the name under which the new base is prepared, so
    // the creation fails before the old file is touched.
    dossier.poser("s.db.nouvelle/occupe", "");
    EXPECT_THROW(creer_base(vers("s.db")), std::exception);
    EXPECT_TRUE(connait("s.db", "AWA"));
}

TEST_F(Bases, la_base_ouverte_n_est_jamais_remplacee) {
    societe("s.db", "AWA");
    // A second name for the same file: comparing the paths as text would not see that it is open.
    std::filesystem::create_symlink(dossier / "s.db", dossier / "lien.db");
    const DatabaseWorker ouverte(Moteur::SQLITE, {{"database", "s.db"}});
    for (const char* nom : {"s.db", "lien.db"}) EXPECT_THROW(creer_base(vers(nom)), ErreurMetier) << nom;
    EXPECT_TRUE(connait("s.db", "AWA"));
    EXPECT_THROW(creer_base(vers("")), ErreurMetier);
}

TEST_F(Bases, une_societe_se_cree_sur_un_serveur) {
    for (const Moteur moteur : {Moteur::FIREBIRD, Moteur::MYSQL}) {
        // Empty parameters mean that no such server is set up for the tests, and the engine is
        // passed over.
        Row params = BaseDeTest::serveur(moteur);
        if (params.empty()) continue;
        const std::string nom = "societe" + std::to_string(std::random_device{}());
        // MySQL takes a plain name, Firebird the path of a file in the server's folder. The random
        // number keeps runs from meeting each other's bases.
        params.mettre("database", moteur == Moteur::MYSQL ? nom : params.texte("dossier") + "/" + nom + ".fdb");

        if (moteur == Moteur::MYSQL) {  // its administrator has made it, and it is empty
            DatabaseWorker::creer_base(moteur, params);
            DatabaseWorker vide(moteur, params);
            EXPECT_THAT(verifier_base_serveur(vide), Optional(HasSubstr("Tables manquantes")));
        }
        // On MySQL this fills the empty database made above; on Firebird it makes the file too.
        const auto db = creer_base({moteur, params});
        EXPECT_EQ(version_base(*db), SCHEMA_VERSION);
        EXPECT_EQ(verifier_base_serveur(*db), std::nullopt);
        db->insert("clients", {{"code", "AWA"}, {"raison_sociale", "Awa"}});
        EXPECT_THROW(creer_base({moteur, params}), ErreurBase) << "the name is taken";
        EXPECT_EQ(db->fetch_scalar("SELECT code FROM clients WHERE code = 'AWA'"), Value("AWA"));
    }
}

TEST_F(Bases, un_fichier_qui_n_est_pas_une_base_du_programme_le_dit) {
    // SQLite reads the header at the first query and not on opening, hence a failed verification
    // below where the absent file gives a failed opening.
    dossier.poser("texte.db", std::string(2000, 'x'));
    {
        DatabaseWorker(Moteur::SQLITE, {{"database", "autre.db"}}).execute("CREATE TABLE clients (id INTEGER)");
    }
    EXPECT_THAT(verifier_base_sqlite(dossier / "absent.db"), Optional(HasSubstr("Impossible d'ouvrir la base")));
    EXPECT_THAT(verifier_base_sqlite(dossier / "texte.db"), Optional(HasSubstr("Impossible de vérifier la base")));
    // The clients table has almost none of its columns, yet the message is about absent tables,
    // and clients is not in the list.
    EXPECT_THAT(verifier_base_sqlite(dossier / "autre.db"),
                Optional(HasSubstr("Tables manquantes : articles, entetes_documents, parametres_societe")));
}

TEST_F(Bases, un_fichier_refuse_garde_son_journal) {
    {
        DatabaseWorker db(Moteur::SQLITE, {{"database", "abimee.db"}});
        db.execute("CREATE TABLE clients (id INTEGER)");
        // Copied while the connection is open, because the last one to close moves the journal
        // into the base and deletes it.
        for (const char* suffixe : {"", "-wal"})  // as a killed program leaves them
            std::filesystem::copy(dossier / (std::string("abimee.db") + suffixe), dossier / (std::string("reste.db") + suffixe));
    }
    EXPECT_THAT(verifier_base_sqlite(dossier / "reste.db"), Optional(HasSubstr("Tables manquantes")));
    // The verification has to leave the journal alone, where an ordinary connection would empty it
    // on closing.
    EXPECT_GT(std::filesystem::file_size(dossier / "reste.db-wal"), 0u) << "a rescue starts from it";
}

TEST_F(Bases, la_lecture_en_avance_ne_concerne_que_les_fichiers) {
    // A base in memory has no file to read ahead, so no thread is started.
    EXPECT_FALSE(prechauffer_fichier(DatabaseWorker(Moteur::SQLITE, {{"database", ":memory:"}})).joinable());
}
