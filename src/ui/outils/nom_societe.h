#pragma once
// Whoever postponed the set-up of the company gives her name when the first paper that others read is about to bear it.

#include "utils/langues.h"

class DatabaseWorker;
class wxWindow;

/// Asks for it in one field, where there is none yet and the user may give it. He may also leave it for later.
void demander_nom_societe(
    wxWindow* parent, DatabaseWorker& db,
    const char* question = a_traduire("Ce document portera le nom de votre société. Comment s'appelle-t-elle ?"));
