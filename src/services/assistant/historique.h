#pragma once
// Each question leaves a row in `assistant_historique`, for 90 days: what was asked, how it was understood, and whether the
// answer was of use. It is written nowhere else, and holds up neither an answer nor anybody's work.

#include "services/assistant/reponse.h"

namespace assistant::historique {

/// "N1" for what the encoder confirmed, and "ok", "refus" …, as the table and the log have them.
const char* niveau(const Reponse& reponse);
const char* nom(Statut statut);

/// Nothing when it could not be written at once.
std::optional<std::int64_t> enregistrer(DatabaseWorker& db, std::string_view question, const Reponse& reponse,
                                        std::chrono::milliseconds duree);

enum Avis { A_AMELIORER = -1, SANS_AVIS = 0, UTILE = 1 };
/// On a question of the user at work; of another one it changes nothing, and says so.
bool noter(DatabaseWorker& db, std::int64_t id, Avis avis);

/// Forgets what was asked longer ago, and gives the number of rows.
std::int64_t purger(DatabaseWorker& db, int jours = 90);

}  // namespace assistant::historique
