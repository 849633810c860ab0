/*
 * Checks that a database is copied whole, that surplus copies are cleared away and that automatic
 * copies run when they are due. The fixture gives a SQLite database and a temporary folder; tests
 * pass fixed instants instead of the clock and then compare the file names left behind, because
 * those names carry the base, the date and, when there is one, the company. Settings feed est_due,
 * which says whether the period lacks a copy, and executer, which writes one and removes the
 * excess. The last test goes through Planificateur, which does this work in the background and
 * hands its result over afterwards.
 */
#include "services/donnees/planificateur.h"

#include "aide/base_de_test.h"
#include "base/dates.h"
#include "config/user_prefs.h"
#include "db/fichier_sqlite.h"
#include "services/droits/rbac.h"

#ifdef __linux__
#include <sys/resource.h>
#include <csignal>
#endif

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using namespace sauvegarde_service;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// value() throws on a moment that cannot be read, so a mistyped date stops the test instead of
// being compared as some other instant.
Instant le(const char* moment) {
    return lire_instant(moment).value();
}
// Sorted because directory_iterator promises no order, while the tests compare whole lists and
// even pick entries by index.
std::vector<std::string> noms(const fs::path& dossier) {
    std::vector<std::string> noms;
    for (const auto& f : fs::directory_iterator(dossier)) noms.push_back(f.path().filename().string());
    std::ranges::sort(noms);
    return noms;
}
// The content is not a database. This serves the cases where the name of a file, or its age, is
// enough to decide.
void poser(const fs::path& fichier) {
    std::ofstream(fichier) << "x";
}

class Sauvegardes : public testing::Test {
protected:
    void SetUp() override { fs::create_directories(dossier); }
    // Two tests save settings of their own; writing default ones after each test keeps them from
    // reaching the next.
    void TearDown() override { enregistrer_reglages({}); }
    // Built anew on each call, so a call made after nommer goes with the company that was just
    // set.
    Cible cible_() const { return identifier({{Moteur::SQLITE, base.params()}, "base"}); }
    /// The base has this company, which was set up then.
    void nommer(const char* raison_sociale, const char* creee_le = "2024-01-05 08:15:00") {
        // The row is replaced, not added to, so the base has a single company however often a test
        // calls this. The creation date counts as much as the name, since two shops may differ by
        // it alone.
        base->execute("DELETE FROM parametres_societe");
        base->insert("parametres_societe", {{"raison_sociale", raison_sociale}, {"date_creation", creee_le}});
    }

    const DroitQuiSuit copier{"sauvegarde_base"};
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    DossierDeTest lieu;
    // Initialised from lieu, so it must stay declared after it: members are built in declaration
    // order.
    const fs::path dossier = lieu / "copies";
};

}  // namespace

TEST_F(Sauvegardes, copient_ce_qui_vient_d_etre_ecrit_pendant_que_l_on_ecrit) {
    base->insert("depots", {{"code", "AVANT"}, {"libelle", "Avant"}});
    std::atomic<bool> fini = false;
    // The writer works on a connection of its own, from base.ouvrir(), and the counter gives each
    // depot a new code.
    std::thread autre([&] {
        const auto db = base.ouvrir();
        for (int i = 0; !fini; ++i) db->insert("depots", {{"code", "D" + std::to_string(i)}, {"libelle", "D"}});
    });
    fs::path copie;
    // The instant is the same five times, hence the same file name: each copy takes the place of
    // the one before, and a single name is expected below.
    for (int i = 0; i < 5; ++i) copie = sauvegarder(cible_(), dossier, le("2025-03-14 09:30:00"));
    // The flag must be set before join, or the writer's loop would not end and join would wait for
    // ever.
    fini = true;
    autre.join();
    EXPECT_THAT(noms(dossier), ElementsAre("base_auto_20250314_093000.db"));
    EXPECT_EQ(FichierSqlite(copie, FichierSqlite::LIRE).lire("SELECT code FROM depots WHERE code = 'AVANT'").size(), 1u);
}

// Makes copies fail in different ways after a good one. Those that go to the same folder use the
// instant of the good copy, so a failed attempt that wrote under its final name would damage it;
// the name list and the size at the end would show that.
TEST_F(Sauvegardes, qui_ratent_ne_laissent_rien_et_gardent_les_anciennes) {
    const fs::path bonne = sauvegarder(cible_(), dossier, le("2025-03-14 09:30:00"));
    const auto taille = fs::file_size(bonne);
    Cible absente = cible_();
    // Only the path changes. The name in the Cible is still "base", so the attempt aims at the
    // same file as the good copy.
    absente.base.params.mettre("database", (lieu / "absente.db").string());
    EXPECT_THROW(sauvegarder(absente, dossier, le("2025-03-14 09:30:00")), ErreurMetier);
    EXPECT_THROW(sauvegarder(cible_(), lieu / "debranchee"), ErreurMetier);
    std::stop_source arret;
    // The stop is requested before the copy begins, so the result does not depend on timing.
    arret.request_stop();
    EXPECT_THROW(sauvegarder(cible_(), dossier, le("2025-03-14 09:30:00"), arret.get_token()), ErreurMetier);
    // Source and destination are the same file here, which has to be refused before anything is
    // written over it.
    EXPECT_THROW(copie_base::copier(cible_().base, base.params().texte("database")), ErreurMetier);
#ifdef __linux__
    // A disk that is full half-way.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit avant;
    getrlimit(RLIMIT_FSIZE, &avant);
    // Only the soft limit drops, to 300,000 bytes; keeping rlim_max is what lets the old limit be
    // put back afterwards. With SIGXFSZ ignored, a write beyond the limit returns an error instead
    // of ending the process.
    const rlimit peu{300'000, avant.rlim_max};
    setrlimit(RLIMIT_FSIZE, &peu);
    EXPECT_THROW(sauvegarder(cible_(), dossier, le("2025-03-14 09:30:00")), ErreurMetier);
    // The limit holds for the whole process, so it is lifted before any other test writes a file.
    setrlimit(RLIMIT_FSIZE, &avant);
#endif
    EXPECT_THAT(noms(dossier), ElementsAre("base_auto_20250314_093000.db"));
    EXPECT_EQ(fs::file_size(bonne), taille);
}

TEST_F(Sauvegardes, dues_selon_la_date_des_fichiers) {
    // Periods follow the calendar, not elapsed time: a copy of 23:59 on the 13th leaves one due a
    // minute later, at midnight. Weeks start on Monday, so one of Monday the 10th lasts through
    // Sunday the 16th. A date one day ahead still counts, but six days or ten years ahead does
    // not. A month 13, a .DB extension or the name of another base do not count either.
    const struct {
        const char *fichier, *periode, *quand;
        bool due;
    } cas[] = {
        {"", JOUR, "2025-03-14 09:00:00", true},
        {"base_auto_20250313_235900.db", JOUR, "2025-03-14 00:00:00", true},
        {"base_auto_20250314_000100.fbk", JOUR, "2025-03-14 23:00:00", false},
        {"base_auto_20250310_235900.db", SEMAINE, "2025-03-16 23:59:00", false},
        {"base_auto_20250310_235900.db", SEMAINE, "2025-03-17 00:00:00", true},
        {"base_auto_20250315_000100.db", JOUR, "2025-03-14 09:00:00", false},
        {"base_auto_20350314_000100.db", JOUR, "2025-03-14 09:00:00", true},  // a clock that was wrong for a day
        {"base_auto_20250320_000100.db", JOUR, "2025-03-14 09:00:00", true},
        {"base_auto_20251314_000100.db", JOUR, "2025-03-14 09:00:00", true},
        {"base_auto_20250314_000100.DB", JOUR, "2025-03-14 09:00:00", true},
        {"base2_auto_20250314_000100.db", JOUR, "2025-03-14 09:00:00", true},
    };
    for (const auto& c : cas) {
        // The folder is emptied for each case, so that only the file of that case can decide.
        fs::remove_all(dossier);
        fs::create_directories(dossier);
        if (*c.fichier) poser(dossier / c.fichier);
        EXPECT_EQ(est_due({true, dossier.string(), c.periode}, cible_(), le(c.quand)), c.due) << c.fichier << " " << c.quand;
    }
    // The file left by the last case belongs to base2, so a copy was due a moment ago; with the
    // settings switched off it no longer is.
    EXPECT_FALSE(est_due({false, dossier.string()}, cible_()));
}

TEST_F(Sauvegardes, effacent_les_plus_anciennes_et_rien_d_autre) {
    for (const char* nom : {"base_auto_20250301_100000.db", "base_auto_20250302_100000.db", "base_auto_20350101_100000.db",
                            "base_auto_20250303_100000.db.partiel", "base_auto_20250303_100000.db.0a1b2c3d.partiel",
                            "base_auto_20250314_093000.db.0e0e0e0e.partiel", "base_copie.db", "autre_auto_20250301_100000.db"})
        poser(dossier / nom);
    // Aged by two hours, these two look abandoned and are expected to go. The 0e0e0e0e one keeps
    // its fresh time and stays, as a copy still being written.
    for (const char* reste : {"base_auto_20250303_100000.db.partiel", "base_auto_20250303_100000.db.0a1b2c3d.partiel"})
        fs::last_write_time(dossier / reste, fs::file_time_type::clock::now() - 2h);
    // With two to keep, the new copy and the one dated 2035 remain, while those of 1 and 2 March
    // go. base_copie.db has no automatic name and autre_ is another base, so neither is counted or
    // removed.
    executer(cible_(), {true, dossier.string(), JOUR, 2}, le("2025-03-14 09:30:00"));
    EXPECT_THAT(noms(dossier),
                ElementsAre("autre_auto_20250301_100000.db", "base_auto_20250314_093000.db",
                            "base_auto_20250314_093000.db.0e0e0e0e.partiel", "base_auto_20350101_100000.db", "base_copie.db"))
        << "another program is writing its own";
    fs::remove(dossier / "base_auto_20250314_093000.db.0e0e0e0e.partiel");
    // With one to keep, the copy just made wins over the one dated 2035, although its name sorts
    // earlier.
    executer(cible_(), {true, dossier.string(), JOUR, 1}, le("2025-03-15 09:30:00"));
    EXPECT_THAT(noms(dossier), ElementsAre("autre_auto_20250301_100000.db", "base_auto_20250315_093000.db", "base_copie.db"));
}

// With 1,050 MB free on a 10,000 MB disk, the new 100 MB copy plus a reserve of 1,000 needs 1,100,
// so one old copy goes. With 120 free, the reserve would cost ten of the thirteen, but only seven
// go: six stay and the new one makes seven. At six or fewer, the reserve no longer counts, only
// room for the copy itself.
TEST(Sauvegarde, prend_la_place_des_plus_anciennes_et_laisse_la_derniere) {
    constexpr std::uintmax_t MO = 1'000'000;
    const struct {
        std::size_t copies;  // of 100 MB each, as the base
        std::uintmax_t libre, disque;
        std::size_t en_trop;
    } cas[] = {
        {0, 50, 10'000, 0},   {13, 5'000, 10'000, 0}, {13, 1'050, 10'000, 1},  // a tenth of the disk for everything else
        {13, 120, 10'000, 7},                                                  // and yet a week of them
        {6, 120, 10'000, 0},  {6, 20, 10'000, 1},     {2, 20, 10'000, 1},
        {1, 20, 10'000, 0},  // the last one stays, and the next says that the disk is full
    };
    for (const auto& c : cas)
        EXPECT_EQ(en_trop(std::vector(c.copies, 100 * MO), 100 * MO, {c.disque * MO, c.libre * MO, c.libre * MO}), c.en_trop)
            << c.copies << " " << c.libre;
    // Removing both would give 20 + 60 = 80 MB, still short of 100, so neither is given up.
    EXPECT_EQ(en_trop({30 * MO, 30 * MO}, 100 * MO, {200 * MO, 20 * MO, 20 * MO}), 0u) << "nothing goes in vain";
}

TEST_F(Sauvegardes, portent_leur_societe_et_laissent_celle_ou_l_on_travaille) {
    nommer("Librairie Nzamba");
    const std::string ouverte = dossier / "base_auto_20250301_100000.db";
    // Opened as a real database, unlike the file of 2 March, which only has a name. With one copy
    // to keep, the newer of the two goes and this older one stays.
    DatabaseWorker(Moteur::SQLITE, {{"database", ouverte}}).execute("CREATE TABLE t (n INTEGER)");
    poser(dossier / "base_auto_20250302_100000_Librairie_Nzamba.db");
    executer(cible_(), {true, dossier.string(), JOUR, 1}, le("2025-03-14 09:30:00"));
    EXPECT_THAT(noms(dossier),
                ElementsAre("base_auto_20250301_100000.db", "base_auto_20250314_093000_Librairie_Nzamba_s6s490.db"));
    // The longer name, with the company and its suffix, must still be recognised as a copy of this
    // base.
    EXPECT_FALSE(est_due({true, dossier.string(), JOUR}, cible_(), le("2025-03-14 12:00:00")));
}

TEST_F(Sauvegardes, de_deux_boutiques_se_partagent_une_cle) {
    // One owner, one name, one file name, and copies of before, which told neither.
    const struct {
        const char *nom, *creee_le;
    } boutiques[] = {
        {"Chez Awa", "2024-01-05 08:15:00"}, {"Chez Awa", "2024-06-01 10:00:00"}, {"Chez Issa", "2024-06-01 10:00:00"}};
    // The index goes into the last digit of the seconds, so the six old copies do not overwrite
    // each other. Nothing in their names tells whose they are; only the company stored inside
    // does.
    for (int i = 0; i < 3; ++i) {
        nommer(boutiques[i].nom, boutiques[i].creee_le);
        for (const char* jour : {"01", "02"})
            copie_base::copier(cible_().base,
                               dossier / ("base_auto_202503" + std::string(jour) + "_08000" + std::to_string(i) + ".db"));
    }
    for (int jour = 10; jour < 17; ++jour)
        for (const auto& b : boutiques) {
            nommer(b.nom, b.creee_le);
            const Instant quand = le(("2025-03-" + std::to_string(jour) + " 09:30:00").c_str());
            const Reglages reglages = {true, dossier.string(), JOUR, 3};
            // The shops run at the same instant, one after the other. Each must still be due after
            // its neighbour has copied, and no longer due after its own run.
            EXPECT_TRUE(est_due(reglages, cible_(), quand)) << jour << " " << b.nom;
            executer(cible_(), reglages, quand);
            EXPECT_FALSE(est_due(reglages, cible_(), quand));
        }
    // Three shops with three copies each: of the 6 old and 21 new files, 18 have been removed.
    EXPECT_EQ(noms(dossier).size(), 9u);
    for (const auto& b : boutiques) {
        nommer(b.nom, b.creee_le);
        const auto siennes = sauvegardes(dossier, cible_());
        ASSERT_EQ(siennes.size(), 3u) << b.nom;
        for (const auto& s : siennes) EXPECT_EQ(identite_base::lire_societe(s.chemin).creee_le, b.creee_le);
    }
}

// Eight copies are made, from 2 to 9 March, and six remain: the last five, 5 to 9 March, and the
// first, which is passed in as the file being restored and so is not counted. The handmade copy
// and the one of the other shop bring the total to eight.
TEST_F(Sauvegardes, d_avant_une_restauration_gardent_les_cinq_dernieres_de_la_societe) {
    nommer("Chez Awa");
    poser(dossier / "Chez_Awa_20250301_093000.db");  // made by hand
    poser(dossier / "Chez_Issa_avant_restauration_20250301_093000.db");
    fs::path premiere;
    for (int jour = 2; jour <= 9; ++jour) {
        const auto copie = garder_avant_restauration(cible_().base, premiere, dossier,
                                                     le(("2025-03-0" + std::to_string(jour) + " 09:30:00").c_str()));
        if (premiere.empty()) premiere = copie;
    }
    const auto restent = noms(dossier);
    EXPECT_EQ(restent.size(), 8u);
    EXPECT_TRUE(fs::exists(premiere)) << "it is being restored";
    // In sorted order, the handmade file comes first, then the copy of 2 March, so index 2 is the
    // oldest of the five kept.
    EXPECT_EQ(restent[2], "Chez_Awa_avant_restauration_20250305_093000.db");
    EXPECT_EQ(restent[7], "Chez_Issa_avant_restauration_20250301_093000.db");
}

TEST_F(Sauvegardes, d_avant_une_mise_a_niveau_se_font_sans_personne_et_restent_deux) {
    nommer("Chez Awa");
    // Empties the rights, as when nobody is logged in: this copy must not depend on a user's
    // permission.
    rbac().clear();
    for (const char* quand : {"2025-03-02 09:30:00", "2025-03-03 09:30:00", "2025-03-04 09:30:00"})
        EXPECT_TRUE(garder_avant_mise_a_niveau(cible_().base, dossier / "copies", le(quand)));
    EXPECT_THAT(noms(dossier / "copies"), testing::ElementsAre("Chez_Awa_avant_mise_a_niveau_20250303_093000.db",
                                                               "Chez_Awa_avant_mise_a_niveau_20250304_093000.db"));
    // A MySQL base gets no copy here, and the answer is false rather than an exception.
    EXPECT_FALSE(garder_avant_mise_a_niveau({Moteur::MYSQL, {{"database", "vernalis"}}}, dossier / "copies"));
}

TEST(Sauvegarde, porte_le_nom_de_leur_base) {
    // Folders are cut at either kind of slash and only the last extension goes, so base.tar.gz
    // gives base.tar. Spaces become underscores, brackets vanish, accents stay, and a name with
    // nothing left falls back to "base".
    const std::pair<const char*, const char*> cas[] = {
        {"/srv/Ma Société.db", "Ma_Société"}, {"GESTION.FDB", "GESTION"}, {"données (copie).db", "données_copie"},
        {"C:\\b\\base.tar.gz", "base.tar"},   {"ma-base.db", "ma-base"},  {"(!).db", "base"}};
    for (const auto& [chemin, nom] : cas) EXPECT_EQ(nom_de_base(chemin), nom);
}

TEST_F(Sauvegardes, reglages_refuses_n_ecrivent_rien) {
    // Valid settings are saved first, so that a refusal which had written part of its values would
    // show at the end.
    enregistrer_reglages({true, dossier.string(), SEMAINE, 3});
    // The last two cases are refused although automatic copies are switched off: the period and
    // the number kept are checked regardless.
    const std::pair<Reglages, const char*> cas[] = {{{true, ""}, "Indiquez le dossier"},
                                                    {{true, "/absent/100%"}, "« /absent/100% » n'existe pas"},
                                                    {{false, "", "MOIS"}, "Fréquence"},
                                                    {{false, "", JOUR, 366}, "365"}};
    for (const auto& [reglages, motif] : cas) {
        try {
            enregistrer_reglages(reglages);
            ADD_FAILURE() << motif;
        } catch (const ErreurMetier& e) {
            EXPECT_THAT(e.what(), HasSubstr(motif));
        }
    }
    EXPECT_EQ(lire_reglages().dossier, dossier.string());
    EXPECT_EQ(lire_reglages().periode, SEMAINE);
    EXPECT_EQ(lire_reglages().conserver, 3);
}

TEST_F(Sauvegardes, se_font_seules_et_n_annoncent_un_echec_qu_une_fois_en_quatre_heures) {
    enregistrer_reglages({true, dossier.string()});
    Planificateur p;
    const Instant debut = le("2025-03-14 09:00:00");
    // Waits for the background work, then takes its result. An empty result means that no copy was
    // needed.
    const auto attendre = [&] {
        while (p.en_cours()) std::this_thread::yield();
        return p.resultat();
    };
    EXPECT_FALSE(p.verifier(&*base, debut));
    EXPECT_FALSE(p.verifier(&*base, debut + 29s));
    // The first check is held back until 30 seconds after the first call; 29 are not enough.
    EXPECT_TRUE(p.verifier(&*base, debut + 30s));
    auto resultat = attendre();
    ASSERT_TRUE(resultat);
    EXPECT_TRUE(resultat->reussie) << resultat->message;
    // A result is handed over once; asking again gives nothing.
    EXPECT_FALSE(p.resultat());
    EXPECT_TRUE(p.verifier(&*base, debut + 5min));
    EXPECT_FALSE(attendre()) << "there is one of today";

    fs::remove_all(dossier);
    std::vector<int> annonces;
    // Nine failures, at minutes 10, 40 and so on up to 250. After each, a new attempt waits 30
    // minutes, so the call at 29 is turned down. Only the first and the one 240 minutes later are
    // to be announced.
    for (int minutes = 10; minutes < 10 + 9 * 30; minutes += 30) {
        ASSERT_TRUE(p.verifier(&*base, debut + std::chrono::minutes(minutes)));
        EXPECT_FALSE(p.verifier(&*base, debut + std::chrono::minutes(minutes + 29)));
        resultat = attendre();
        ASSERT_TRUE(resultat);
        EXPECT_THAT(resultat->message, HasSubstr("introuvable"));
        if (resultat->annoncer) annonces.push_back(minutes);
    }
    EXPECT_THAT(annonces, ElementsAre(10, 250));
}
