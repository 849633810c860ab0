#pragma once
// Counts made on phones. The gateway stores them as they come; here somebody at the desk sees what they would change, and
// validates one or more of a depot together:
//
//     const auto apercu = comptages_service::previsualiser_ecarts(db, {12, 13});
//     comptages_service::valider_comptages(db, {12, 13}, {{"RIZ", 4}}, operateur);   // of RIZ, counted twice, the line 4
//
// A line is compared with the stock that the depot held when it was counted, and its difference is applied to the present stock:
// what was sold, received or moved since stays, and can still be corrected: the count stands in the journal at its own moment.
// The average cost stays too, unless it was 0.

#include "db/database_worker.h"

#include <set>

namespace comptages_service {

/// What a phone sends as a moment, without its time zone: the clocks are compared as they are written.
std::optional<std::chrono::local_seconds> lire_instant(std::string_view texte);

/// When a line was counted, by the clock of the base, and what to tell about it. `comptage` is its row of
/// `inventaires_comptages`.
struct Heure {
    std::optional<std::chrono::local_seconds> instant = {};
    std::string alerte = {};
};
Heure heure_comptage(std::string_view compte_le, const Row& comptage);

struct Ligne {
    std::int64_t ligne_id = 0, comptage_id = 0;
    std::string article_code, designation, login;
    std::string compte_le;  // empty when nothing tells
    double quantite_comptee = 0;
    double stock_actuel = 0, mouvements_depuis = 0;
    bool doublon = false;  // the article was counted more than once

    double stock_theorique() const { return stock_actuel - mouvements_depuis; }
    double ecart() const;
    double stock_apres() const { return stock_actuel + ecart(); }
};
struct Apercu {
    std::string depot_code;
    std::vector<Ligne> lignes;
    std::map<std::string, std::vector<std::int64_t>> doublons;  // the lines to choose from, by article
    std::vector<std::pair<std::string, std::string>> ecartes;   // articles that validation leaves out, and why
    std::vector<std::string> alertes;                           // about the clocks of the phones
};
/// Writes nothing. Like the validation, it refuses by ErreurMetier, ready to show.
Apercu previsualiser_ecarts(DatabaseWorker& db, const std::set<std::int64_t>& comptages);

struct Validation {
    std::string numero;  // of the session; empty when no movement was needed
    std::size_t mouvements = 0;
    std::vector<Ligne> lignes;  // one an article
};
/// All or nothing. `choix` names the line to keep of each article that was counted more than once.
Validation valider_comptages(DatabaseWorker& db, const std::set<std::int64_t>& comptages,
                             const std::map<std::string, std::int64_t>& choix = {}, const std::string& operateur_code = {});

}  // namespace comptages_service
