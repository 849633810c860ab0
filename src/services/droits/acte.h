#pragma once
// An act of the user at work. Each function of a service that writes opens one before anything else, which asks for the right:
//
//     void corriger_peremption(DatabaseWorker& db, …) {
//         const Acte acte("lots_articles", "UPDATE");
//         db.bloc([&] { … });
//     }
//
// Who lacks it is refused by a DroitRefuse. While the act is open, whatever it needs may be written; in a debug build, what is
// written without one fails. What asks for no right says so by an `ActeLibre` (`db/acte_libre.h`).

#include "db/acte_libre.h"
#include "services/droits/rbac.h"

#include <concepts>

class [[nodiscard]] Acte : ActeLibre {
public:
    /// `refus` is what the user reads instead of the usual words; `proprietaire`, the login of who made the record.
    explicit Acte(Ressource ressource, Permission permission, const std::string& refus = {}, std::string_view proprietaire = {});
    /// Where more than one right decides.
    explicit Acte(std::same_as<bool> auto permis, const std::string& refus = {}) : ActeLibre(ENTIER) {
        if (!permis) throw DroitRefuse(refus);
    }
    static Acte d_administrateur();
};
