/*
 * Checks that a company's base can be copied, restored, converted and verified without losing data
 * or touching files that are not its own. The fixture puts depot "A" in a live SQLite base; tests
 * copy it, change the base, restore, and read the depots back to see which state won. Refusals
 * arrive as ErreurMetier, and the tests then look at the target again, since a refusal must leave
 * it as it was. FichierSqlite opens files directly, to forge damaged or outdated ones and to
 * inspect results. The last test verifies a schema on the engines under test.
 */
#include "services/donnees/copie_base.h"

#include "aide/base_de_test.h"
#include "db/fichier_sqlite.h"
#include "services/donnees/entretien_base.h"
#include "services/donnees/firebird_admin.h"
#include "services/droits/rbac.h"
#include "services/societe/numerotation.h"

namespace fs = std::filesystem;
using testing::HasSubstr;

namespace {

class Restauration : public testing::Test {
protected:
    // "A" is there before any copy, so it marks the saved state; tests add "B" to mark what came
    // later.
    void SetUp() override { noter(*base, "A"); }
    static void noter(DatabaseWorker& db, const char* code) { db.insert("depots", {{"code", code}, {"libelle", code}}); }
    static std::vector<std::string> depots(DatabaseWorker& db) {
        std::vector<std::string> codes;
        // Limited to the two markers, so that other depots in the base cannot disturb the
        // comparisons.
        for (const auto& d : db.fetch_all("SELECT code FROM depots WHERE code IN ('A', 'B') ORDER BY code"))
            codes.push_back(d.texte("code"));
        return codes;
    }
    Connexion connexion() const { return {Moteur::SQLITE, base.params()}; }

    const DroitQuiSuit copier{"sauvegarde_base"}, restaurer{"restauration_base"};
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    DossierDeTest lieu;
    // Built from lieu, so it must stay declared after it: members are initialised in the order of
    // declaration.
    const fs::path copie = lieu / "copie.db";
};

}  // namespace

TEST_F(Restauration, rend_les_donnees_a_tous_ceux_qui_travaillent_sur_la_base) {
    copie_base::copier(connexion(), copie);
    base->execute("DELETE FROM depots WHERE code = 'A'");
    noter(*base, "B");
    // This second connection is open before the restoration and must see the restored rows without
    // being reopened.
    const auto autre = base.ouvrir();
    EXPECT_THAT(depots(*autre), testing::ElementsAre("B"));
    copie_base::restaurer(connexion(), copie);
    EXPECT_THAT(depots(*autre), testing::ElementsAre("A"));
    // Writing through one connection and reading through the other proves that both still work on
    // the same base. A connection left on a replaced file would pass the previous check on neither
    // side or hide this "B".
    noter(*autre, "B");
    EXPECT_THAT(depots(*base), testing::ElementsAre("A", "B"));
    EXPECT_EQ(base->fetch_scalar("PRAGMA integrity_check").texte(), "ok");
}

TEST_F(Restauration, ne_donne_pas_une_seconde_fois_les_numeros_deja_imprimes) {
    // The instant is passed in, so the year in the number does not depend on the day the test
    // runs.
    const auto prochain = [&](const char* type, const char* instant) { return numerotation::suivant(*base, type, instant); };
    struct Cas {
        const char *type, *avant, *depuis, *apres, *numero;
    } const cas[] = {{"FACTURE_VENTE", "2026-05-03 08:00:00", "2026-05-04 09:00:00", "2026-05-04 10:00:00", "2026-000004"},
                     {"DEPENSE", "2026-12-31 08:00:00", "2027-01-01 09:00:00", "2027-01-02 10:00:00", "2027-000003"},
                     {"PROJET", "2026-05-03 08:00:00", nullptr, "2026-05-04 10:00:00", "2026-0002"}};
    // First number of each type, the one the copy will know.
    for (const Cas& c : cas) prochain(c.type, c.avant);
    copie_base::copier(connexion(), copie);
    // Two more numbers are given after the copy, then forgotten by the restored data.
    // FACTURE_VENTE goes 1, copy, 2, 3, so the next must be 4 although the copy stops at 1.
    // DEPENSE changes year: its 1 and 2 of 2027 are unknown to the copy, and 3 must follow. PROJET
    // has no depuis, gave nothing since the copy, and goes on with 2.
    for (const Cas& c : cas)
        if (c.depuis) prochain(c.type, c.depuis), prochain(c.type, c.depuis);
    copie_base::restaurer(connexion(), copie);
    for (const Cas& c : cas) EXPECT_THAT(prochain(c.type, c.apres), HasSubstr(c.numero)) << c.type;

    // The open base now names a company that the copy does not, so its counters must not be
    // carried over: the copy's own 1 is followed by 2, not by 5.
    base->insert("parametres_societe", {{"raison_sociale", "Une autre"}, {"date_creation", "2020-01-01 00:00:00"}});
    copie_base::restaurer(connexion(), copie);
    EXPECT_THAT(prochain("FACTURE_VENTE", "2026-05-04 10:00:00"), HasSubstr("2026-000002")) << "another company counts by itself";
}

TEST_F(Restauration, sait_qu_un_autre_programme_a_la_base_ouverte) {
    // Turns the check into text: the refusal's message, or an empty string when exiger_seul lets
    // the caller go on.
    const auto refus = [&]() -> std::string {
        try {
            copie_base::exiger_seul(connexion());
        } catch (const ErreurMetier& e) {
            return e.what();
        }
        return {};
    };
    EXPECT_THAT(refus(), HasSubstr("fermez-y le logiciel"));
    // The fixture's own connection played the other program; once it is closed, nothing holds the
    // base.
    base->close();
    EXPECT_EQ(refus(), "");
    // The base must still open and keep its data after the check.
    const auto rouverte = base.ouvrir();
    EXPECT_THAT(depots(*rouverte), testing::ElementsAre("A"));
    EXPECT_TRUE(copie_base::est_au_travail(base.params().texte("database")));
}

TEST_F(Restauration, une_sauvegarde_remplace_une_sauvegarde_et_jamais_une_societe) {
    const fs::path voisine = lieu / "voisine.db";
    // The temporary worker closes at the end of the statement, so the refusal below cannot come
    // from a file still in use.
    DatabaseWorker(Moteur::SQLITE, {{"database", voisine.string()}}).execute("CREATE TABLE ventes (n INTEGER)");
    EXPECT_THROW(copie_base::copier(connexion(), voisine), ErreurMetier);
    // Reading the count also proves that the table is still there, since the query would fail
    // without it.
    EXPECT_EQ(FichierSqlite(voisine).lire("SELECT COUNT(*) FROM ventes").at(0), "0");
    copie_base::copier(connexion(), copie);
    // Repeated on purpose: the target now exists, but it is a backup and may be replaced.
    copie_base::copier(connexion(), copie);

    const Connexion firebird{Moteur::FIREBIRD, {{"mode", "EMBARQUE"}, {"database", "data/une.fdb"}}};
    EXPECT_THROW(copie_base::exiger_place_firebird(firebird, voisine.string()), ErreurMetier);
    EXPECT_NO_THROW(copie_base::exiger_place_firebird(firebird, (lieu / "neuve.fdb").string()));
}

TEST_F(Restauration, accepte_une_copie_aux_pages_d_une_autre_taille) {
    // The page size asked for on this read-only connection applies to the file written by VACUUM
    // INTO; the source keeps its own.
    FichierSqlite(base.params().texte("database"), FichierSqlite::LIRE)
        .lire("PRAGMA page_size = 8192; VACUUM INTO " + citer_sqlite(copie.string()));
    // Without this the copy might have the usual page size and the test would prove nothing.
    ASSERT_EQ(FichierSqlite(copie).lire("PRAGMA page_size").at(0), "8192");
    base->execute("DELETE FROM depots WHERE code = 'A'");
    copie_base::restaurer(connexion(), copie);
    EXPECT_THAT(depots(*base), testing::ElementsAre("A"));
}

TEST_F(Restauration, refuse_ce_qui_n_est_pas_une_sauvegarde_entiere) {
    copie_base::copier(connexion(), copie);
    const fs::path tronquee = lieu / "tronquee.db", texte = lieu / "texte.db", etrangere = lieu / "etrangere.db",
                   lien = lieu / "lien.db", recente = lieu / "recente.db";
    fs::copy_file(copie, tronquee);
    // Half the file keeps a valid header, so the damage can't be seen from the first bytes alone.
    fs::resize_file(tronquee, fs::file_size(copie) / 2);
    std::ofstream(texte) << "Bonjour";
    FichierSqlite(etrangere, FichierSqlite::CREER).lire("CREATE TABLE x (a)");
    // Another path to the very base being restored: comparing path texts would not notice it.
    fs::create_symlink(base.params().texte("database"), lien);
    fs::copy_file(copie, recente);
    // A sound copy in every other respect, refused for its version alone.
    FichierSqlite(recente, FichierSqlite::ECRIRE).lire("UPDATE schema_version SET version = '99.0'");
    const std::pair<fs::path, const char*> cas[] = {{tronquee, "abîmé"},
                                                    {texte, "abîmé"},
                                                    {etrangere, "Tables manquantes"},
                                                    {lien, "la base ouverte elle-même"},
                                                    {recente, "plus récente"},
                                                    {lieu / "absente.db", "Impossible d'ouvrir"}};
    for (const auto& [fichier, motif] : cas) {
        try {
            copie_base::restaurer(connexion(), fichier);
            ADD_FAILURE() << fichier;
        } catch (const ErreurMetier& e) {
            EXPECT_THAT(e.what(), HasSubstr(motif)) << fichier;
        }
        // Checked after each refusal, so that a file which spoils the base is named by its own
        // round of the loop.
        EXPECT_THAT(depots(*base), testing::ElementsAre("A"));
    }
}

TEST_F(Restauration, la_conversion_laisse_les_fichiers_d_autres_programmes) {
    const fs::path autre = lieu / "autre.db";
    FichierSqlite(autre, FichierSqlite::CREER).lire("CREATE TABLE x (a)");
    EXPECT_THROW(entretien_base::convertir(autre), ErreurMetier);
    EXPECT_EQ(FichierSqlite(autre, FichierSqlite::LIRE).lire("SELECT name FROM sqlite_master"), std::vector<std::string>{"x"});
    // copie is not written in this test, so autre.db is the one entry expected; a second would be
    // something the refused conversion left behind.
    EXPECT_EQ(std::distance(fs::directory_iterator(lieu / ""), fs::directory_iterator()), 1);
}

TEST_F(Restauration, la_conversion_dit_vrai_et_rend_le_fichier_quand_elle_rate) {
    copie_base::copier(connexion(), copie);
    // Makes the copy look old: an earlier version, no empreinte and one table less. The report
    // must then give the old version, the current one and 1 table added.
    FichierSqlite(copie, FichierSqlite::ECRIRE)
        .lire("UPDATE schema_version SET version = '0.39', empreinte = NULL; DROP TABLE assistant_historique");
    EXPECT_THAT(entretien_base::convertir(copie),
                testing::AllOf(HasSubstr("avant : 0.39"), HasSubstr(SCHEMA_VERSION), HasSubstr("ajoutées : 1")));
    EXPECT_TRUE(entretien_base::verifier(*base).conforme) << entretien_base::verifier(*base).texte;

    // A version above the program's own makes the conversion fail, which leads to the path that
    // puts the file back.
    FichierSqlite(copie, FichierSqlite::ECRIRE).lire("UPDATE schema_version SET version = '99.0'");
    try {
        entretien_base::convertir(copie);
        ADD_FAILURE();
    } catch (const ErreurMetier& e) {
        EXPECT_THAT(e.what(), HasSubstr("remis dans son état d'avant"));
    }
    // The message claims that the file was put back; the version read from disk confirms it.
    EXPECT_EQ(FichierSqlite(copie).lire("SELECT version FROM schema_version").at(0), "99.0");
}

class VerifierBase : public SurChaqueMoteur {};
SUR_CHAQUE_MOTEUR(VerifierBase);

TEST_P(VerifierBase, nomme_ce_qui_manque) {
    appliquer_schema(db);
    // Verified once while whole, so that the later verdict can be due to the dropped table and
    // nothing else.
    const auto saine = entretien_base::verifier(db);
    EXPECT_TRUE(saine.conforme) << saine.texte;
    db.execute("DROP TABLE assistant_historique");
    const auto abimee = entretien_base::verifier(db);
    EXPECT_FALSE(abimee.conforme);
    EXPECT_THAT(abimee.texte, HasSubstr("Tables manquantes (1) : assistant_historique"));
}
