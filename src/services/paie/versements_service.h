#pragma once
// What an employee was paid for a month. Nothing in a payment names the payslip or the month, so its notes do: "Bulletin de
// paie : BUL-000012" settles that payslip whatever the day, and any other salary payment is an advance on the month that it
// notes, "période 2026-03-01 → 2026-03-31", or else on that of its day.

#include "db/database_worker.h"

namespace versements_service {

inline constexpr double EPS_MONTANT = 0.01;  // less than that is nothing

struct Periode {
    std::string debut, fin;  // YYYY-MM-DD, both included

    bool vide() const { return debut.empty() || fin.empty(); }
    friend bool operator==(const Periode&, const Periode&) = default;
};

// Notes ----------------------------------------------------------------------------------------------------------------

std::string marqueur_bulletin(std::string_view bulletin_numero);
/// Both are empty when the notes say nothing.
std::string bulletin_du_reglement(std::string_view notes);
Periode periode_du_reglement(std::string_view notes);
/// Corrects the month that the notes name, or puts it on a line above them, after `entete`.
std::string inscrire_periode(std::string_view notes, const Periode& periode, const std::string& entete = {});

// Sums: `exclure_reglement` leaves out the payment that is being changed ---------------------------------------------------

double montant_deja_verse(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                          std::string_view bulletin_numero = {}, std::string_view exclure_reglement = {});

struct Bulletin {
    std::string numero;
    Periode periode;
    double net = 0, deja_verse = 0;

    double solde() const;
};
/// Those on which something is still due, the oldest first.
std::vector<Bulletin> bulletins_non_soldes(DatabaseWorker& db, std::string_view employe_code,
                                           std::string_view exclure_reglement = {});

struct Situation {
    Periode periode;
    std::string bulletin = {};  // that covers it; without one `net` is what the contract lets expect
    double net = 0, deja_verse = 0;

    double reste() const;  // below 0 when too much was paid
};
Situation situation(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                    std::string_view exclure_reglement = {});

}  // namespace versements_service
