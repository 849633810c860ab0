/*
 * Checks that one login is kept at a time while its password belongs to one company: the second
 * `retenir_session` replaces the first, "b" gets the login without the password, and an empty
 * session erases both.
 */
#include "config/session_retenue.h"

#include "aide/dossier.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

TEST(SessionRetenue, une_seule_a_la_fois_et_le_mot_de_passe_a_part) {
    const DossierDeTest dossier;
    EXPECT_EQ(lire_session_retenue("a").login, "");
    dossier.poser("config/user.ini", "[window]\nsidebar = 0\n");
    retenir_session("a", {"awa", " 100 % secret "});
    // The leading space and the percent sign have to come back unchanged.
    retenir_session("a", {"binta", " 50 % secret"});
    EXPECT_EQ(lire_session_retenue("a").login, "binta");
    EXPECT_EQ(lire_session_retenue("a").mot_de_passe, " 50 % secret");
    EXPECT_EQ(lire_session_retenue("b").login, "binta");
    EXPECT_EQ(lire_session_retenue("b").mot_de_passe, "") << "the password of another company";
    EXPECT_THAT(dossier.lire("config/user.ini"), testing::AllOf(HasSubstr("sidebar = 0"), Not(HasSubstr("secret"))));
    retenir_session("a", {});
    EXPECT_EQ(lire_session_retenue("a").login, "");
    EXPECT_EQ(lire_session_retenue("a").mot_de_passe, "");
}
