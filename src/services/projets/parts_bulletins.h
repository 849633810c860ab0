#pragma once
// A payslip shared between projects, by percentages or by the time that was spent on each. Together they never bear more than all
// of it, whatever the number of stations; the rest is time outside projects.

#include "db/database_worker.h"

namespace parts_bulletins {

struct Unite {
    const char *code, *libelle;
    double par_jour;  // of a working day; 0 for a percentage
};
extern const std::vector<Unite> UNITES;  // "POURCENT", "JOURS", "HEURES"

struct Saisie {
    std::string unite = "POURCENT";
    double valeur = 100;
    std::optional<double> total = {};  // of the period, that of its working days unless told
};
struct Part {
    double pourcentage = 0;
    std::optional<double> temps_passe = {}, temps_total = {};
};
/// What an entry comes to on this payslip; refuses what is no share.
Part calculer(DatabaseWorker& db, std::int64_t bulletin, const Saisie& saisie);
/// The working days of its period, or their hours: Monday to Friday.
double total_defaut(DatabaseWorker& db, std::int64_t bulletin, std::string_view unite);

struct Imputation {
    std::int64_t bulletin = 0;
    double pourcentage = 0;
    bool ramenee = false;  // to what other projects left free
};
/// All or nothing; those that are shared out already, or borne by this project, are left out.
std::vector<Imputation> rattacher(DatabaseWorker& db, const std::string& projet, const std::vector<std::int64_t>& bulletins,
                                  const Saisie& saisie = {});
/// Refuses what other projects don't leave free.
double modifier(DatabaseWorker& db, const std::string& projet, std::int64_t bulletin, const Saisie& saisie);
/// Gives the number of those that it bore.
std::int64_t detacher(DatabaseWorker& db, const std::string& projet, const std::vector<std::int64_t>& bulletins);

}  // namespace parts_bulletins
