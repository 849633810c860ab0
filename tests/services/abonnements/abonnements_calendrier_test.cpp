// The dates of subscriptions.

#include "services/abonnements/abonnements_calendrier.h"

#include <gmock/gmock.h>

using namespace abonnements_calendrier;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Starts on the 31st, a day that many months lack, so the tests meet the short months without
// asking for them. The fields of autres are laid over these.
Row mensuel(const Row& autres = {}) {
    return Row{{"date_debut", "2024-01-31"}, {"unite_periode", "MOIS"}, {"intervalle", 1}}.mettre(autres);
}
Date le(const char* texte) {
    // Throws on a text that is no date, so a slip in a test shows at once.
    return Date::lire(texte).value();
}
std::string texte(const std::optional<Date>& date) {
    return date ? date->texte() : "";
}
/// "first day → last day"
std::vector<std::string> textes(const std::vector<Periode>& periodes) {
    std::vector<std::string> textes;
    for (const Periode& p : periodes) textes.push_back(p.debut.texte() + " → " + p.fin.texte());
    return textes;
}
std::vector<std::string> dues(const Row& abonnement, const char* jusqu_au, const Traitees& traitees = {}) {
    return textes(Calendrier(abonnement).dues(traitees, le(jusqu_au)));
}

}  // namespace

TEST(AbonnementsCalendrier, chaque_periode_part_du_premier_jour) {
    // The first four periods of a contract, counted from 0.
    const auto quatre = [](const char* debut, const char* unite, int intervalle) {
        const Calendrier c({{"date_debut", debut}, {"unite_periode", unite}, {"intervalle", intervalle}});
        return textes({c.periode(0), c.periode(1), c.periode(2), c.periode(3)});
    };
    // Each start is counted from the first day, not from the start before: 31 January plus one
    // month is 29 February, plus two is 31 March. Counted from 29 February, the third would start
    // on 29 March. A period ends on the eve of the next start.
    EXPECT_THAT(quatre("2024-01-31", "MOIS", 1), ElementsAre("2024-01-31 → 2024-02-28", "2024-02-29 → 2024-03-30",
                                                             "2024-03-31 → 2024-04-29", "2024-04-30 → 2024-05-30"));
    EXPECT_THAT(quatre("2024-01-31", "MOIS", 3), ElementsAre("2024-01-31 → 2024-04-29", "2024-04-30 → 2024-07-30",
                                                             "2024-07-31 → 2024-10-30", "2024-10-31 → 2025-01-30"));
    // From 29 February the years start on the 28th, yet the fourth period ends on 28 February
    // 2028, because the fifth finds a 29th again.
    EXPECT_THAT(quatre("2024-02-29", "ANNEE", 1), ElementsAre("2024-02-29 → 2025-02-27", "2025-02-28 → 2026-02-27",
                                                              "2026-02-28 → 2027-02-27", "2027-02-28 → 2028-02-28"));
    EXPECT_EQ(quatre("2024-01-31", "SEMAINE", 2)[1], "2024-02-14 → 2024-02-27");
}

TEST(AbonnementsCalendrier, une_reconduction_finit_la_veille_d_un_anniversaire) {
    const struct {
        const char *debut, *fin;
        int mois;
        const char* voulue;
    } CAS[] = {{"2024-01-01", "2024-06-30", 6, "2024-12-31"},
               {"2024-01-01", "2024-12-31", 6, "2025-06-30"},
               {"2024-01-31", "2024-02-28", 1, "2024-03-30"},
               {"2024-01-31", "2024-02-28", 0, "2024-02-28"},
               {"2024-01-01", "2024-06-14", 12, "2025-06-14"}};
    // The day after the end is taken as the anniversary. An end on 28 February 2024 means a next
    // start on the 29th; one month more leads to 31 March, whose eve is the 30th. With 0 months
    // the end stays where it is.
    for (const auto& [debut, fin, mois, voulue] : CAS) EXPECT_EQ(fin_reconduite(le(debut), le(fin), mois).texte(), voulue) << fin;
}

TEST(AbonnementsCalendrier, periodes_dues) {
    const char *janvier = "2024-01-31 → 2024-02-28", *fevrier = "2024-02-29 → 2024-03-30", *mars = "2024-03-31 → 2024-04-29";
    // By 15 March the periods of 31 January and 29 February have begun; that of 31 March has not.
    EXPECT_THAT(dues(mensuel(), "2024-03-15"), ElementsAre(janvier, fevrier));
    // With ECHU a period is due once it is over, and the second one runs until 30 March.
    EXPECT_THAT(dues(mensuel({{"terme", "ECHU"}}), "2024-03-15"), ElementsAre(janvier));
    EXPECT_THAT(dues(mensuel(), "2024-04-15", {le("2024-02-29")}), ElementsAre(janvier, mars));
    // A period that starts on the very last day of the contract is still due, and keeps its full
    // length.
    EXPECT_THAT(dues(mensuel({{"date_fin", "2024-03-31"}}), "2025-01-01"), ElementsAre(janvier, fevrier, mars));
    EXPECT_THAT(dues(mensuel({{"statut", "SUSPENDU"}}), "2024-03-15"), IsEmpty());
    EXPECT_THAT(dues({{"unite_periode", "MOIS"}}, "2024-03-15"), IsEmpty());

    // Unlike date_fin, the day of termination is already outside: the period that starts on 29
    // February is not due.
    const Row resilie = {{"statut", "RESILIE"}, {"date_resiliation", "2024-02-29"}};
    EXPECT_THAT(dues(mensuel(resilie), "2025-01-01"), ElementsAre(janvier));
    // A termination that comes after the end of the contract makes nothing more due, unless it renews itself.
    const Row apres_la_fin = {{"date_fin", "2024-02-29"}, {"statut", "RESILIE"}, {"date_resiliation", "2024-05-15"}};
    EXPECT_THAT(dues(mensuel(apres_la_fin), "2025-01-01"), ElementsAre(janvier, fevrier));
    // Renewal lifts the limit of date_fin, and the termination of 15 May takes over: the starts
    // are 31 January, 29 February, 31 March and 30 April.
    EXPECT_EQ(dues(mensuel(apres_la_fin).mettre("reconduction_tacite", 1), "2025-01-01").size(), 4u);

    // Three years of days make 1096 periods up to 1 January 2024, more than one call returns. The
    // interval is left out and counts as 1, as the next start on 2 January shows.
    const Calendrier quotidien({{"date_debut", "2021-01-01"}, {"unite_periode", "JOUR"}});
    EXPECT_EQ(quotidien.dues({}, le("2024-01-01")).size(), MAX_PERIODES);
    EXPECT_EQ(quotidien.prochaine({le("2021-01-01")})->debut, le("2021-01-02"));
    // 15 February lies inside the first period but does not start one.
    EXPECT_FALSE(Calendrier(mensuel()).qui_commence(le("2024-02-15")));
}

TEST(AbonnementsCalendrier, engagements_et_mois) {
    const auto fin = [](const char* debut, const char* unite, int nombre) {
        return texte(
            Calendrier({{"date_debut", debut}, {"engagement_unite", unite}, {"engagement_nombre", nombre}}).fin_engagement());
    };
    // Twelve months from 31 January 2024 lead to 31 January 2025, and the commitment ends on its
    // eve.
    EXPECT_EQ(fin("2024-01-31", "MOIS", 12), "2025-01-30");
    EXPECT_EQ(fin("2024-02-29", "ANNEE", 1), "2025-02-27");
    EXPECT_EQ(fin("2024-01-31", "MOIS", 0), "");
    // 14 days over an average month of 365.25 / 12 = 30.4375 days.
    EXPECT_NEAR(en_mois({"SEMAINE", 2}), 0.459958932238193, 1e-12);
}
