#pragma once
// Whether a salary payment fits what is still due, on a payslip or on a month, and where the excess could go. The payment
// sheet asks its user; nothing here does.

#include "services/paie/versements_service.h"

namespace controle_versement {

using versements_service::Bulletin;
using versements_service::Periode;
using versements_service::Situation;

/// The months that a payment may concern, the oldest first; the one of a day; and a name to show: "Août 2026".
std::vector<Periode> mois_offerts();
Periode mois_de(std::string_view jour);
std::string nom_du_mois(const Periode& periode);

struct Controle {
    enum Genre {
        PASSE,
        BULLETIN_DEPASSE,  // more than what the payslip still owes
        PERIODE_DEPASSEE,  // more than what the month still owes
        PERIODE_SOLDEE,    // which owes nothing any more
    } genre = PASSE;
    double du = 0, exces = 0;
    Situation situation = {};            // of the month of an advance
    std::vector<Situation> cibles = {};  // the months that can take the excess
};

/// `exclure` is the payment that is being changed.
Controle bulletin(DatabaseWorker& db, std::string_view employe_code, const Bulletin& bulletin, double montant,
                  std::string_view exclure = {});
Controle avance(DatabaseWorker& db, std::string_view employe_code, const Periode& periode, double montant,
                std::string_view exclure = {});

}  // namespace controle_versement
