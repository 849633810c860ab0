#pragma once
// Answers one question typed in French about the company's figures or the use of the program. Windows ask on another thread and
// connection, with the rights of who asks:
//
//     reponse_.demander(db_, [texte, contexte](DatabaseWorker& db) { return assistant::demander(db, texte, contexte); }, …);
//
// It gives no figure for a question that it did not understand whole: it asks back.

#include "services/assistant/reponse.h"

namespace assistant {

/// Never fails: what goes wrong is an answer too. `contexte` is that of the answer before, with the screen of now.
Reponse demander(DatabaseWorker& db, std::string_view question, Contexte contexte = {});

/// What the user may try first: only what his rights let him ask. In French, whatever language he is answered in.
std::vector<std::string> premieres_questions(DatabaseWorker& db);

/// Reads what the first question would wait for.
void prechauffer();

}  // namespace assistant
