#pragma once
// The two languages that a company's base holds: the one it prints in, for every station, and each user's own for
// the interface. Without a base documents are in French; a user who has chosen none follows the station.

#include "db/base_model.h"

namespace langues_service {

/// The print language of the base, and the same made this station's.
std::string langue_impression(DatabaseWorker* db);
std::string appliquer_impression(DatabaseWorker* db);
/// Of a new base: who works in a language most likely prints in it.
void proposer_impression(DatabaseWorker& db);
/// Of a new base too: its units, accounts, payment methods… are named in the language of who creates it.
void nommer_le_depart(DatabaseWorker& db);
/// The languages that documents can be printed in.
std::vector<modeles::Choix> choix_impression();

/// Nothing when the user follows the station.
std::optional<std::string> langue_utilisateur(DatabaseWorker* db, std::string_view login);
void enregistrer_langue_utilisateur(DatabaseWorker* db, std::string_view login, std::string_view code);
/// Switches the interface to the user's language. True when it changed: windows already shown are to be translated again.
bool appliquer_utilisateur(DatabaseWorker* db, std::string_view login);

/// Both, for the user who has just logged in to the base. Never fails.
bool appliquer_langues(DatabaseWorker* db, std::string_view login);

}  // namespace langues_service
