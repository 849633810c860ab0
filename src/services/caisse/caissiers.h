#pragma once
// Who may hold which cash register. An administrator holds any; everybody else those that he is assigned to.

#include "db/database_worker.h"

namespace caissiers {

struct Utilisateur {
    std::int64_t id;
    std::string login;
    std::string nom;  // his first name and name, else his login
};
/// By name: everybody who can log in; and who holds a register, able to or not.
std::vector<Utilisateur> affectables(DatabaseWorker& db);
std::vector<Utilisateur> de_la_caisse(DatabaseWorker& db, std::int64_t caisse_id);

struct Caisse {
    std::int64_t id;
    std::string code, libelle, depot_code;
    std::vector<Utilisateur> caissiers;
};
/// The active registers, by label.
std::vector<Caisse> caisses(DatabaseWorker& db);
/// Those that the user at work may hold.
std::vector<Caisse> caisses_utilisables(DatabaseWorker& db);

/// Whether the user at work may say who holds the registers.
bool peut_affecter();
/// These users alone hold the register from here on. Refuses with an ErreurMetier.
void affecter(DatabaseWorker& db, std::int64_t caisse_id, const std::vector<std::int64_t>& utilisateurs);

}  // namespace caissiers
