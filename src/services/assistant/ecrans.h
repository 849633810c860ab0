#pragma once
// Where the program shows what the assistant gives no figure for: "tva du mois" is a page of the reports. The lexicon says which
// words belong to which screen; only those that the user may open are named.

#include "db/database_worker.h"
#include "services/assistant/reponse.h"

namespace assistant::ecrans {

/// The button that opens a screen of the navigation, on one of its reports when it has several; nothing when it is closed to him.
std::optional<Action> ouvrir(DatabaseWorker& db, std::string_view ecran, std::string_view rapport = {});

/// The answer to a question whose figure stands on a screen. `nomme`: to one that says no more than its name and a period,
/// « balance générale 2026 ».
std::optional<Reponse> ou_le_voir(DatabaseWorker& db, std::string_view question, bool nomme = false);

}  // namespace assistant::ecrans
