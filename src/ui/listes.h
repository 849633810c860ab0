#pragma once
// Every list screen that is a description and nothing more, with the record sheet that it opens. Each lies in the folder
// of its domain, in the file that stands above it here. `fabrique.h` makes a screen of one.

#include "ui/outils/base_crud_panel.h"

// tiers/listes_tiers.cpp
extern const ListeDef LISTE_CLIENTS, LISTE_FOURNISSEURS, LISTE_CATEGORIES_TIERS;
// reglements/listes_reglements.cpp
extern const ListeDef LISTE_MODES_PAIEMENT, LISTE_CONDITIONS_REGLEMENT, LISTE_DEPENSES, LISTE_CATEGORIES_DEPENSES;
// compta/listes_compta.cpp
extern const ListeDef LISTE_CATEGORIES_COMPTABLES;
// articles/listes_articles.cpp
extern const ListeDef LISTE_FAMILLES, LISTE_UNITES;
// stock/listes_stock.cpp
extern const ListeDef LISTE_DEPOTS, LISTE_CONDITIONNEMENTS;
// documents/listes_documents.cpp
extern const ListeDef LISTE_NUMEROTATION;
