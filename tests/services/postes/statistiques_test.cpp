/*
 * Grows the audit table and counts how many indexes the upkeep looks at, to check that it acts on
 * Firebird alone and waits until a table has doubled.
 */
#include "services/postes/statistiques.h"

#include "aide/base_de_test.h"

namespace {
class Statistiques : public SurChaqueMoteur {
protected:
    Statistiques() : SurChaqueMoteur(BaseDeTest::SOCIETE) {}

    /// The indexes that were looked at.
    int tenir() {
        int index = 0;
        // The callback runs once per index, and its result is never zero.
        statistiques::tenir(db, [&] { return ++index; });
        return index;
    }
    void grandir(int lignes) {
        db.execute_many("INSERT INTO audit_log (action, table_cible, enregistrement_id) VALUES ('INSERT', ?, 1)",
                        std::vector<Params>(static_cast<std::size_t>(lignes), {"clients"}));
    }
};
SUR_CHAQUE_MOTEUR(Statistiques);

}  // namespace

TEST_P(Statistiques, une_table_qui_a_double_est_regardee_une_fois) {
    tenir();
    grandir(1500);
    EXPECT_EQ(tenir() > 0, db.est_firebird());
    EXPECT_EQ(tenir(), 0);
    // From 1500 added rows to 2500: still short of twice the size last seen.
    grandir(1000);
    EXPECT_EQ(tenir(), 0) << "pas encore doublée";
}
