#pragma once
// What an employee was paid for a month. Nothing in a payment names the payslip or the month, so its notes do: "Bulletin de
// paie : BUL-000012" settles that payslip whatever the day, and any other salary payment is an advance on the month that it
// notes, "période 2026-03-01 → 2026-03-31", or else on that of its day. "Avance imputée sur bulletin : BUL-000012" says which
// payslip has taken an advance into account; it moves no money.

#include "services/paie/paie_service.h"

namespace versements_service {

struct Periode {
    std::string debut, fin;  // YYYY-MM-DD, both included

    bool vide() const { return debut.empty() || fin.empty(); }
    friend bool operator==(const Periode&, const Periode&) = default;
};

// Notes ----------------------------------------------------------------------------------------------------------------

std::string marqueur_bulletin(std::string_view bulletin_numero);
/// Both are empty when the notes say nothing.
std::string bulletin_du_reglement(std::string_view notes);
/// Whether they settle this very payslip: its number may hold blanks, at which the one read above ends.
bool regle_bulletin(std::string_view notes, std::string_view bulletin_numero);
Periode periode_du_reglement(std::string_view notes);
/// Without the lines that name payslips: another employee has others.
std::string sans_bulletins(std::string_view notes);
/// Whether this payment is an advance on days of that period: on the month that it notes, or else on its day.
bool avance_sur(const Row& reglement, const Periode& periode);
/// Corrects the month that the notes name, or puts it on a line above them, after `entete`.
std::string inscrire_periode(std::string_view notes, const Periode& periode, const std::string& entete = {});
std::string bulletin_imputation(std::string_view notes);
std::string inscrire_imputation(std::string_view notes, std::string_view bulletin_numero);

// Sums: `exclure_reglement` leaves out the payment that is being changed ---------------------------------------------------

double montant_deja_verse(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                          std::string_view bulletin_numero = {}, std::string_view exclure_reglement = {});

/// A payment that was not cancelled.
struct Versement {
    std::string numero;
    double montant = 0;
    std::string jour, notes;
    std::string bulletin;  // that it settles; none for an advance
    Periode periode;       // that an advance covers
};
/// What was paid for this payslip. Advances are not part of it: they stay when it goes.
std::vector<Versement> reglements_du_bulletin(DatabaseWorker& db, std::string_view employe_code,
                                              std::string_view bulletin_numero);
/// The oldest first.
std::vector<Versement> avances(DatabaseWorker& db, std::string_view employe_code, const Periode& periode);

/// What the advances of a month take off its payslip.
struct Avances {
    double percues = 0, deja_deduite = 0;  // by a line of the payslip itself

    double a_deduire() const;
    /// Nothing is left to pay.
    bool couvrent(double net) const;
};
double ligne_avance(const std::vector<paie_service::Ligne>& lignes);
Avances avances_du_bulletin(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                            const std::vector<paie_service::Ligne>& lignes);
/// In a block: two stations that write for the same employee do so one after the other.
void tenir_employe(DatabaseWorker& db, std::string_view employe_code);
/// In the block that wrote the payment `reglement`: refuses it when it pays more than its payslip still owes, as when another
/// station has just paid it.
void exiger_du(DatabaseWorker& db, std::string_view employe_code, const Row& reglement);
/// Notes the payslip on each advance of the month, and says on how many it was not yet.
int imputer_avances(DatabaseWorker& db, std::string_view employe_code, const Periode& periode, std::string_view bulletin_numero);

/// A payslip of the employee that shares days with this period and was not cancelled; empty without one.
std::string bulletin_couvrant(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                              std::string_view exclure_bulletin = {});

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
    std::string bulletin = {};  // that covers it; without one `net` is what the pay items let expect
    double net = 0, deja_verse = 0;

    double reste() const;  // below 0 when too much was paid
};
Situation situation(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                    std::string_view exclure_reglement = {});

}  // namespace versements_service
