/*
 * Checks how a station shows that it is alive, and when others stop believing it. A Presence keeps
 * its screen, window and address in memory, and battre writes them to its row when something
 * changed or 30 seconds have passed. The tests drive it with a clock they advance by hand. Queries
 * on live sessions compare rows with the server's time instead, so tests on expiry write old dates
 * into the table directly.
 */
#include "services/postes/presence.h"

#include "aide/societe_de_test.h"
#include "base/dates.h"

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

class PresenceDuPoste : public SocieteDeTest {
protected:
    // An absent row becomes an empty one, so tests can read it without checking first.
    Row ligne() { return db.fetch_one("SELECT * FROM postes_connectes WHERE session_id = 'moi'").value_or(Row()); }

    // The presence reads this variable through its lambda each time, so adding to it makes time
    // pass without waiting.
    std::chrono::steady_clock::time_point heure{1000s};
    Presence moi{"moi", [this] { return heure; }};
};
SUR_SQLITE(PresenceDuPoste);

}  // namespace

TEST_P(PresenceDuPoste, bat_toutes_les_trente_secondes_et_des_que_l_ecran_change) {
    // Before connecting there is no row to renew, so the beat answers false. The window's name is
    // remembered, trimmed, and saved on connecting.
    moi.ouvrir_fenetre(" Client ");
    EXPECT_FALSE(moi.battre(db));
    moi.connecter(db, {.login = "awa", .version = "1.0", .adresse = "10.0.0.7"});
    // Connecting again must not add a second row for the same session.
    moi.connecter(db, {.login = "awa", .version = "1.0", .adresse = "10.0.0.7"});
    EXPECT_EQ(postes::postes_connectes(db).size(), 1);
    EXPECT_EQ(ligne().texte("fenetre"), "Client");

    int battements = 0;
    for (int s = 0; s < 90; ++s, heure += 1s) {
        // Noting the same screen again is no change: only the first of these calls brings a beat
        // forward.
        moi.noter_ecran("Factures");
        battements += moi.battre(db);
    }
    EXPECT_EQ(battements, 3);  // the change, then after 30 and 60 seconds
    EXPECT_EQ(ligne().texte("ecran"), "Factures");
    moi.fermer_fenetre();
    // Inside a bloc the beat holds back, although the window has just closed. It goes out on the
    // next call outside.
    db.bloc([&] { EXPECT_FALSE(moi.battre(db)); });
    EXPECT_TRUE(moi.battre(db));
    moi.fermer_fenetre();
    // Closing a window that is already closed changes nothing, so no beat is due.
    EXPECT_FALSE(moi.battre(db));

    db.delete_from("postes_connectes", "1 = 1");
    heure += 30s;
    // The row is gone, so the beat writes it anew from memory, address included.
    EXPECT_TRUE(moi.battre(db));
    EXPECT_EQ(ligne().texte("adresse_ip"), "10.0.0.7");

    moi.changer_utilisateur(db, "binta", "Binta Diop");
    EXPECT_EQ(ligne().texte("utilisateur_nom"), "Binta Diop");
    moi.quitter(db);
    EXPECT_TRUE(ligne().empty());
}

TEST_P(PresenceDuPoste, ne_retient_pas_ce_que_tenait_un_programme_arrete_net) {
    // Two programs of this machine: one that no longer runs, and this one.
    const std::string mort = "aaaaaaaaaaaaaaaaaaaaaaap7ffffff0", autre = Presence().session_id();
    for (const auto& session : {autre, mort}) Presence(session).connecter(db, {.login = "awa"});
    EXPECT_THAT(postes::sessions_vivantes(db), testing::UnorderedElementsAre(mort, autre));
    // Under another computer's name, it cannot tell whether a program of this machine still runs,
    // so the dead session stays.
    moi.connecter(db, {.login = "awa", .poste = "AILLEURS"});
    EXPECT_THAT(postes::sessions_vivantes(db), testing::Contains(mort));
    // Back under this machine's own name, it removes the session whose program has ended and
    // spares the one still running.
    moi.connecter(db, {.login = "awa"});
    EXPECT_THAT(postes::sessions_vivantes(db), testing::UnorderedElementsAre("moi", autre));
}

TEST_P(PresenceDuPoste, un_fichier_n_est_qu_a_un_ordinateur) {
    moi.connecter(db, {.login = "awa"});
    // A phone does not count as a computer, so it may share the file. A second computer may not,
    // until it leaves.
    Presence("telephone").connecter(db, {.login = "binta", .version = "mobile Android", .poste = "Tecno"});
    EXPECT_NO_THROW(postes::exiger_seul_ordinateur(db));
    Presence caisse("caisse");
    caisse.connecter(db, {.login = "binta", .poste = "PC-CAISSE"});
    EXPECT_THROW(postes::exiger_seul_ordinateur(db), ErreurMetier);
    caisse.quitter(db);
    EXPECT_NO_THROW(postes::exiger_seul_ordinateur(db));
}

TEST_P(PresenceDuPoste, revient_des_que_la_base_repond) {
    moi.connecter(db, {.login = "awa"});
    // Without its table, the beat fails as if the base were not answering. It must answer false
    // and not throw.
    db.execute("ALTER TABLE postes_connectes RENAME TO ailleurs");
    moi.noter_ecran("Stock");
    EXPECT_FALSE(moi.battre(db));
    db.execute("ALTER TABLE ailleurs RENAME TO postes_connectes");
    // After a failure the next attempt waits, even though the base is back. Five seconds later it
    // goes out, with the screen noted in the meantime.
    EXPECT_FALSE(moi.battre(db));
    heure += 5s;
    EXPECT_TRUE(moi.battre(db));
    EXPECT_EQ(ligne().texte("ecran"), "Stock");
}

TEST_P(PresenceDuPoste, vit_quatre_vingt_dix_secondes_apres_son_dernier_battement) {
    const auto silencieux = [&](const char* session, const Value& instant) {
        db.insert("postes_connectes", {{"session_id", session}, {"poste", session}, {"derniere_presence", instant}});
    };
    const auto il_y_a = [&](int secondes) {
        return horodatage(*lire_instant(db.maintenant_serveur()) - std::chrono::seconds(secondes));
    };
    // Two seconds short of the limit of 90, which leaves the test some time to run.
    silencieux("vivant", il_y_a(88) + ".5000");  // a fraction, as Firebird may write
    silencieux("absent", il_y_a(91));
    silencieux("oublie", il_y_a(3700));
    silencieux("futur", "2036-01-01 00:00:00");  // an empty battery, once
    silencieux("illisible", "hier");
    silencieux("vide", nullptr);
    EXPECT_THAT(postes::sessions_vivantes(db), ElementsAre("vivant"));

    moi.connecter(db, {.login = "awa", .poste = "VIVACE"});
    std::vector<std::string> noms;
    // Joins the station's name and its "moi" mark: 1 for the caller's own session, 0 for the
    // others.
    for (const auto& row : postes::postes_connectes(db, "moi")) noms.push_back(row.texte("poste") + row.texte("moi"));
    EXPECT_THAT(noms, ElementsAre("VIVACE1", "vivant0"));
    // Seven rows were written, this session included, and two are alive. Three remain, so
    // connecting cleared four dead rows and kept one.
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM postes_connectes"), Value(3));
}
