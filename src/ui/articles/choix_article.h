#pragma once
// The window where one looks an article up by code, barcode or designation, in a depot or a family, and picks it.

#include "services/articles/recherche_articles.h"

class wxWindow;

/// Nothing when the user picked none. `abonnement` is that of `recherche_articles::Filtre`. Where goods come in, a new article
/// has none yet: its sheet doesn't ask how many there are.
std::optional<recherche_articles::Article> choisir_article(wxWindow* parent, DatabaseWorker& db, std::string_view texte = {},
                                                           std::optional<bool> abonnement = false, bool entrant = false);
