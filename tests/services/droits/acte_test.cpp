/*
 * Writes through the database worker with and without an act in force. With nobody logged in a
 * write passes; once awa is logged in it throws std::logic_error unless an ActeLibre or an Acte is
 * alive, while a read passes without one.
 */
#include "services/droits/acte.h"

#include "db/query_builder.h"
#include "services/droits/droits_de_test.h"
#include "services/droits/fiches.h"

namespace {
class Actes : public DroitsDeTest {};
SUR_SQLITE(Actes);
}  // namespace

#ifndef NDEBUG
TEST_P(Actes, rien_ne_s_ecrit_pour_quelqu_un_hors_d_un_acte) {
    DatabaseWorker& base = db;  // as services have it
    const auto ecrire = [&] {
        base.insert("depots", {{"code", "D" + std::to_string(base.table("depots").count())}, {"libelle", "x"}});
    };
    EXPECT_NO_THROW(ecrire()) << "nobody is at work";
    role("MAGASIN", {{"depots", {"UPDATE"}}});
    connecter("awa", {"MAGASIN"});
    EXPECT_THROW(ecrire(), std::logic_error);
    // Leading spaces and lower case do not hide a write.
    EXPECT_THROW(base.bloc([&] { base.execute("  update depots SET libelle = 'y'"); }), std::logic_error);
    EXPECT_NO_THROW(base.fetch_all("SELECT * FROM depots"));
    {
        const ActeLibre acte;
        EXPECT_NO_THROW(ecrire());
    }
    {
        // The role holds UPDATE alone, yet the insert passes: what counts is an open act, not the
        // kind of statement.
        const Acte acte("depots", "UPDATE");
        EXPECT_NO_THROW(ecrire());
    }
    EXPECT_THROW(ecrire(), std::logic_error) << "the act is over";
    EXPECT_THROW(std::ignore = Acte("depots", "DELETE"), DroitRefuse);
    EXPECT_THROW(std::ignore = Acte::d_administrateur(), DroitRefuse);
}
#endif
