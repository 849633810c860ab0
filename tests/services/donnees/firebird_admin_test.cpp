/*
 * Checks backup, restore, validation and information calls on Firebird bases, first with the
 * embedded engine on a local file, then with a base held by a server. Each embedded test starts
 * from its own folder with one company base, and reads client AWA back to tell which content the
 * base now has. Refusals are tested as closely as successes: a refused restore must leave the base
 * in place, a refused backup must leave the earlier backup file, and neither may add files to the
 * folder of bases. Tests skip themselves when the engine or the server isn't there.
 */
#include "services/donnees/firebird_admin.h"

#include "aide/base_de_test.h"
#include "db/firebird_client.h"
#include "migrations/bases.h"
#include "services/donnees/copie_base.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using testing::HasSubstr;

namespace {

/// A company with one client.
void societe(const Row& params) {
    creer_base({Moteur::FIREBIRD, params})->insert("clients", {{"code", "AWA"}, {"raison_sociale", "Awa & Fils"}});
}

// Opens a new worker for each call, so the answer comes from the base as it is now, even after a
// restore has replaced it. The worker ends with the statement: one kept open would make a later
// restore refuse the base as in use.
std::string client(const Row& params) {
    return DatabaseWorker(Moteur::FIREBIRD, params).fetch_scalar("SELECT raison_sociale FROM clients WHERE code = 'AWA'").texte();
}

// Overwrites 40 blocks of 8192 bytes from offset 491,520 up to 819,200. Opening with both in and
// out keeps the rest of the file, where out alone would empty it first.
void abimer(const fs::path& fichier) {
    std::fstream flux(fichier, std::ios::in | std::ios::out | std::ios::binary);
    const std::string bruit(8192 * 40, '\x5a');
    flux.seekp(8192 * 60).write(bruit.data(), static_cast<std::streamsize>(bruit.size()));
}

}  // namespace

class FirebirdEmbarque : public testing::Test {
protected:
    void SetUp() override {
        if (!firebird_client::moteur_embarque_disponible()) GTEST_SKIP() << "no engine on this machine";
        // Shared by the tests of one process: the first SetUp that succeeds fills it with the
        // bytes of a complete base, and later ones write those bytes into their own folder.
        static std::string modele;  // the schema takes seconds
        if (!modele.empty()) {
            dossier.poser("bases/société.fdb", modele);
            return;
        }
        try {
            societe(params);
            modele = dossier.lire("bases/société.fdb");
        } catch (const ErreurMetier& e) {
            // Only a refusal that asks for Firebird 4 is a reason to skip. Any other ErreurMetier
            // fails this check, and the test then counts as failed in spite of the skip.
            EXPECT_THAT(e.what(), HasSubstr("il faut Firebird 4"));
            EXPECT_FALSE(fs::exists(fichier)) << "half a base was left";
            GTEST_SKIP() << e.what();
        }
    }

    // Must stay declared before fichier and sauvegarde, which are built from it: members are
    // initialised in the order of their declaration.
    DossierDeTest dossier;
    const Row params = {{"mode", "EMBARQUE"}, {"database", "bases/société.fdb"}};
    const fs::path fichier = dossier / "bases/société.fdb", sauvegarde = dossier / "société.fbk";
};

TEST_F(FirebirdEmbarque, une_base_abimee_revient_de_sa_sauvegarde) {
    ASSERT_TRUE(firebird_admin::backup(params, sauvegarde).reussi);
    // Validated once before the damage, so that the failure below can only come from the
    // overwritten blocks.
    const auto saine = firebird_admin::validate(params);
    EXPECT_TRUE(saine.reussi) << saine.texte;

    abimer(fichier);
    const auto abimee = firebird_admin::validate(params);
    EXPECT_FALSE(abimee.reussi) << abimee.texte;

    // With no fourth argument an existing base is replaced; passing false, as the next test does,
    // makes the same call fail.
    const auto restauration = firebird_admin::restore(params, sauvegarde, params.texte("database"));
    EXPECT_TRUE(restauration.reussi) << restauration.texte;
    EXPECT_EQ(client(params), "Awa & Fils");
}

TEST_F(FirebirdEmbarque, ce_qui_echoue_laisse_l_ancienne_base_et_l_ancienne_sauvegarde) {
    EXPECT_ANY_THROW(creer_base({Moteur::FIREBIRD, params})) << "the name is taken";
    ASSERT_TRUE(firebird_admin::backup(params, sauvegarde).reussi);
    const std::string complete = dossier.lire("société.fbk");

    // Half a backup starts like a good one, so the restore can fail after it has begun, and the
    // old base must still be there.
    const fs::path coupee = dossier.poser("coupée.fbk", complete.substr(0, complete.size() / 2));
    EXPECT_FALSE(firebird_admin::restore(params, coupee, params.texte("database")).reussi);
    EXPECT_FALSE(firebird_admin::restore(params, sauvegarde, params.texte("database"), false).reussi) << "the base exists";
    {
        // Held open for this block only. It must be closed before the checks that follow, which
        // expect an ordinary base that nobody uses.
        const DatabaseWorker ouverte(Moteur::FIREBIRD, params);
        const auto rapport = firebird_admin::restore(params, sauvegarde, params.texte("database"));
        EXPECT_FALSE(rapport.reussi) << "a base in use was replaced";
        EXPECT_THAT(rapport.texte, HasSubstr("déjà ouverte"));
    }
    EXPECT_EQ(client(params), "Awa & Fils");

    // The source doesn't exist but the target is the good backup: the failed run must leave that
    // file byte for byte as it was.
    EXPECT_FALSE(firebird_admin::backup({{"mode", "EMBARQUE"}, {"database", "absente.fdb"}}, sauvegarde).reussi);
    EXPECT_TRUE(dossier.lire("société.fbk") == complete);
    // Counts the entries of the folder of bases: 1 is the base itself, so a temporary or
    // half-restored file beside it would give 2. The backups lie one level up and don't count.
    EXPECT_EQ(std::distance(fs::directory_iterator(fichier.parent_path()), fs::directory_iterator()), 1) << "something was left";
}

TEST_F(FirebirdEmbarque, une_sauvegarde_sans_societe_ne_remplace_personne) {
    ASSERT_TRUE(firebird_admin::backup(params, dossier / "vide.fbk", true).reussi);
    ASSERT_TRUE(firebird_admin::backup(params, sauvegarde).reussi);
    // A valid Firebird base with none of the company's tables. It is dropped again once backed up,
    // since the count at the end expects a single file in the folder.
    const Row etrangere = {{"mode", "EMBARQUE"}, {"database", "bases/étrangère.fdb"}};
    DatabaseWorker::creer_base(Moteur::FIREBIRD, etrangere);
    DatabaseWorker(Moteur::FIREBIRD, etrangere).execute("CREATE TABLE VENTES (N INTEGER)");
    ASSERT_TRUE(firebird_admin::backup(etrangere, dossier / "étrangère.fbk").reussi);
    DatabaseWorker::supprimer_base(Moteur::FIREBIRD, etrangere);
    const Connexion base{Moteur::FIREBIRD, params};
    for (const auto& [nom, motif] : {std::pair("vide.fbk", "aucune donnée"), {"étrangère.fbk", "Tables manquantes"}}) {
        const auto rapport = firebird_admin::restore(params, dossier / nom, params.texte("database"));
        EXPECT_FALSE(rapport.reussi) << nom;
        EXPECT_THAT(rapport.texte, HasSubstr(motif));
        // The examination alone must reach the same verdict as the restore, by throwing instead of
        // returning a report.
        EXPECT_THROW(copie_base::examiner(base, dossier / nom), ErreurMetier) << nom;
        EXPECT_EQ(client(params), "Awa & Fils");
    }
    EXPECT_NO_THROW(copie_base::examiner(base, sauvegarde));
    EXPECT_EQ(std::distance(fs::directory_iterator(fichier.parent_path()), fs::directory_iterator()), 1) << "something was left";
}

TEST_F(FirebirdEmbarque, les_informations_du_moteur) {
    const auto infos = firebird_admin::server_info(params);
    EXPECT_EQ(infos.erreur, "");
    // params holds only a relative name; the engine's information must give the path under the
    // test folder.
    EXPECT_EQ(infos.lignes.at(1).second, fichier);
    EXPECT_THAT(firebird_admin::fdb_size(params), testing::EndsWith(" Mo"));
    // The size is read from the file alone, whatever it contains: 1536 / 1024 = 1.5.
    dossier.poser("petit.fdb", std::string(1536, 'x'));
    EXPECT_EQ(firebird_admin::fdb_size({{"mode", "EMBARQUE"}, {"database", "petit.fdb"}}), "1.5 Ko");
}

TEST(FirebirdServeur, une_base_du_serveur_se_sauvegarde_sur_ce_poste) {
    Row params = BaseDeTest::serveur(Moteur::FIREBIRD);
    if (params.empty()) GTEST_SKIP() << "no Firebird server";
    const DossierDeTest dossier;
    // The random number keeps two runs on the same server from meeting under one name.
    const std::string base = params.texte("dossier") + "/admin" + std::to_string(std::random_device{}());
    params.mettre("database", base + ".fdb");
    societe(params);

    const auto sauvegarde = firebird_admin::backup(params, dossier / "s.fbk");
    ASSERT_TRUE(sauvegarde.reussi) << sauvegarde.texte;
    EXPECT_TRUE(firebird_admin::validate(params).reussi);
    const auto restauration = firebird_admin::restore(params, dossier / "s.fbk", base + "-2.fdb", false);
    ASSERT_TRUE(restauration.reussi) << restauration.texte;
    EXPECT_EQ(client(Row(params).mettre("database", base + "-2.fdb")), "Awa & Fils");

    // A backup that is cut short, and a base in use, leave everything as it was.
    const std::string complete = dossier.lire("s.fbk");
    // Cut at nine tenths, so most of the content is there and only the end is missing.
    const fs::path coupee = dossier.poser("coupée.fbk", complete.substr(0, complete.size() * 9 / 10));
    // Counts the files whose name begins with that of the base, such as admin7.fdb and
    // admin7-2.fdb. A leftover of the refused "-3" restore would be counted too.
    const auto bases = [&] {
        const fs::path racine = params.texte("racine") + params.texte("dossier");
        return std::count_if(fs::directory_iterator(racine), {}, [&](const auto& f) {
            return f.path().filename().string().starts_with(fs::path(base).filename().string());
        });
    };
    // Makes the live base differ from its backup: reading "Awa" proves that the base was left
    // alone, and "Awa & Fils" that the backup was restored.
    DatabaseWorker(Moteur::FIREBIRD, params).execute("UPDATE clients SET raison_sociale = 'Awa' WHERE code = 'AWA'");
    EXPECT_FALSE(firebird_admin::restore(params, coupee, params.texte("database")).reussi);
    EXPECT_FALSE(firebird_admin::restore(params, coupee, base + "-3.fdb").reussi);
    EXPECT_FALSE(firebird_admin::restore(params, dossier / "s.fbk", params.texte("database"), false).reussi);
    {
        const DatabaseWorker ouverte(Moteur::FIREBIRD, params);
        EXPECT_FALSE(firebird_admin::restore(params, dossier / "s.fbk", params.texte("database")).reussi);
    }
    EXPECT_EQ(client(params), "Awa");
    EXPECT_EQ(bases(), 2);
    const auto remplacement = firebird_admin::restore(params, dossier / "s.fbk", params.texte("database"));
    EXPECT_TRUE(remplacement.reussi) << remplacement.texte;
    EXPECT_EQ(client(params), "Awa & Fils");
    EXPECT_EQ(bases(), 2);

    // From here the server refuses the login, while the target of the backup is still the good
    // file.
    params.mettre("password", "faux");
    EXPECT_FALSE(firebird_admin::backup(params, dossier / "s.fbk").reussi);
    EXPECT_GT(fs::file_size(dossier / "s.fbk"), 1000u) << "a refused backup took the place of a good one";
}
