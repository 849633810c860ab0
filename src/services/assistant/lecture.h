#pragma once
// Finds the list that a question asks (`listes.h`): the one that knows all of its words.

#include "services/assistant/reponse.h"

namespace assistant::lecture {

/// What it may ask, the closest first; several when it can be read in several ways, none when a word stays unexplained.
std::vector<Demande> lire(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour);

/// What a tool told last, as its list would have been asked; nothing where no list tells it.
std::optional<Demande> en_liste(const Demande& avant);

/// The same, asked of all whom and what the answer before was about, where it names nobody of their kind; nothing where its list
/// doesn't know them.
std::optional<Demande> completer(DatabaseWorker& db, const Demande& demande, const Demande& avant);

/// "Factures de vente — Sotral", to choose among several.
std::string libelle(const Demande& demande);

}  // namespace assistant::lecture
