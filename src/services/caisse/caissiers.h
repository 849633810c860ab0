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
/// What he can do who may hold none, ready to show.
std::string remede_sans_caisse();

// The cashier of the till: the user at work, or somebody whom he names at the opening --------------------------------------

/// Who may be named: those who hold the register and can log in, after the user at work, who is always there.
std::vector<Utilisateur> possibles(DatabaseWorker& db, std::int64_t caisse_id);
/// The user at work has already said who he is; another one types his password, where the company wants it.
bool mot_de_passe_requis(DatabaseWorker& db, std::string_view login);
/// The login of the cashier: the user at work for an empty one. Refuses with an ErreurMetier.
std::string verifier(DatabaseWorker& db, std::int64_t caisse_id, std::string_view login = {}, std::string_view mot_de_passe = {});
/// The same for each sale, without his password, which was checked at the opening.
std::string de_la_vente(DatabaseWorker& db, std::int64_t caisse_id, std::string_view login);

/// Whether the user at work may say who holds the registers.
bool peut_affecter();
/// These users alone hold the register from here on. Refuses with an ErreurMetier.
void affecter(DatabaseWorker& db, std::int64_t caisse_id, const std::vector<std::int64_t>& utilisateurs);

}  // namespace caissiers
