#pragma once
// The setup wizard without its window: whether a base still needs it, what became of its last run, and what it writes.
// Its memory lies in the base, for all stations; nothing here that reads or writes it fails.

#include "services/parametres/reglages_service.h"

namespace assistant_config {

inline constexpr const char *TERMINE = "TERMINE", *ANNULE = "ANNULE";
/// Written when the wizard opens, so that it stays true when the program stops there.
inline constexpr const char* INTERROMPU = "INTERROMPU";
/// In French, for any stored status.
const char* libelle_statut(std::string_view statut);

struct Etat {
    bool execute = false;  // it was completed once
    std::string date = {};
    std::string statut = {};  // of the last run; empty before the first
};
Etat etat(DatabaseWorker& db);
void marquer(DatabaseWorker& db, const char* statut);

/// It was completed, or the company has by other ways what she needs to work.
bool est_configuree(DatabaseWorker& db);
/// Whether a new session begins with an invitation: the company is not set up, nobody refused it for good, and the user at
/// work is the one to ask.
bool doit_proposer(DatabaseWorker& db);
/// False when it could not be noted.
bool ne_plus_proposer(DatabaseWorker& db);

/// The currency of a company there, when the one it has is the franc CFA of the other zone: both bear the same name. Else its
/// own.
std::string devise_du_pays(const std::string& devise_code, std::string_view pays);
/// What its amounts are proposed to have: the francs of Africa, whose codes end in F, have no centimes in use.
int decimales_de(std::string_view devise_code);

/// False when a value is missing or does not go with another: the `erreurs` of its record say why.
bool verifier(DatabaseWorker& db, std::vector<reglages_service::Ecriture>& ecritures);
/// Writes the settings, and the depot, the fiscal year and the sequences among them, or nothing: false, as above.
bool enregistrer(DatabaseWorker& db, std::vector<reglages_service::Ecriture>& ecritures);

}  // namespace assistant_config
