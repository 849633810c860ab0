/*
 * Pins the order in which tables may be taken: sessions_caisse before lignes_documents passes,
 * while the reverse throws std::logic_error.
 */
#include "db/ordre_des_prises.h"

#include <gtest/gtest.h>

TEST(OrdreDesPrises, le_tiroir_se_tient_avant_la_marchandise) {
#ifdef NDEBUG
    // GTEST_SKIP returns from the test, so under NDEBUG nothing below runs.
    GTEST_SKIP() << "only a debug build looks";
#endif
    OrdreDesPrises bloc;
    bloc.prendre("sessions_caisse");
    bloc.ecrire("INSERT INTO lignes_documents (quantite) VALUES (?)");
    EXPECT_NO_THROW(bloc.prendre("caisses"));  // it is in hand already

    OrdreDesPrises autre;
    autre.ecrire("INSERT INTO lignes_documents (quantite) VALUES (?)");
    EXPECT_NO_THROW(autre.ecrire("INSERT INTO sessions_caisse (caisse_id) VALUES (?)"));  // nobody waits for a new one
    EXPECT_THROW(autre.prendre("sessions_caisse"), std::logic_error);
}
