#pragma once
// The vocabulary of subscriptions, and their durations: a number of days, weeks, months or years.

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace abonnements_model {

struct Duree {
    std::string unite;  // "JOUR", "SEMAINE", "MOIS", "ANNEE"
    std::int64_t nombre = 0;
    friend bool operator==(const Duree&, const Duree&) = default;
};
struct Periodicite {
    const char* libelle;
    Duree duree;
};
extern const std::vector<Periodicite> PERIODICITES;

/// What a person may type a duration in: "TRIMESTRE" stands for 3 months.
struct UniteSaisie {
    const char* code;
    const char* libelle;
    Duree duree;
};
extern const std::vector<UniteSaisie> UNITES_SAISIE;
Duree composer_duree(std::int64_t nombre, std::string_view unite_saisie);
/// Its unit is then a code of UNITES_SAISIE.
Duree decomposer_duree(const Duree& duree);

/// The shortest form, in which price grids are written and looked up: 12 months are 1 year, 14 days 2 weeks.
Duree normaliser_duree(const Duree& duree);

std::string libelle_periodicite(const Duree& periode);  // "Trimestrielle", "Tous les 5 mois"
std::string libelle_duree(const Duree& duree);          // "Trimestre", "5 mois", empty for none
std::string libelle_engagement(const Duree& duree);     // "12 mois", "aucun"

}  // namespace abonnements_model
