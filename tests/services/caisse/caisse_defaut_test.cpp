/*
 * Checks that assurer_caisse_defaut gives a company that takes money a default register: it
 * creates one when none exists, promotes an active one when the flag is missing, and returns
 * nothing when there is nothing to create.
 */
#include "services/caisse/caisse_defaut.h"

#include "aide/societe_de_test.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"

namespace {

class CaisseDefaut : public SocieteDeTest {
protected:
    void modules(bool caisse, bool pos) {
        ASSERT_TRUE(societe_model::options(db).mettre("module_caisse_actif", caisse).mettre("module_pos_actif", pos).save());
    }
    std::string defaut() { return db.fetch_scalar("SELECT code FROM caisses WHERE est_par_defaut = 1").texte(); }
};
SUR_SQLITE(CaisseDefaut);

}  // namespace

TEST_P(CaisseDefaut, une_societe_qui_encaisse_en_a_toujours_une) {
    db.delete_from("caisses", "1 = 1");
    modules(false, false);
    EXPECT_FALSE(assurer_caisse_defaut(db));
    modules(true, false);
    const auto creee = assurer_caisse_defaut(db);
    ASSERT_TRUE(creee);
    EXPECT_EQ(creee->texte("depot_code"), db.fetch_scalar("SELECT code FROM depots WHERE est_par_defaut = 1").texte());
    EXPECT_EQ(defaut(), "CAI-01");
    EXPECT_FALSE(assurer_caisse_defaut(db));

    creer(CAISSES, {{"code", "C2"}, {"libelle", "Deux"}});
    // No register carries the flag any more and C2 alone is active, so CAI-01 must be passed over
    // although it was created first.
    db.execute("UPDATE caisses SET est_par_defaut = 0, est_actif = CASE code WHEN 'C2' THEN 1 ELSE 0 END");
    assurer_caisse_defaut(db);
    EXPECT_EQ(defaut(), "C2") << "the first active one";
}
