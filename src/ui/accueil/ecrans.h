#pragma once
// Every screen that the main window opens in a tab, one row each:
//
//     {"clients", "Clients", fabrique<LISTE_CLIENTS>},
//
// The identifier is the one of the sidebar, the toolbar, the menus and the rights. A row without a factory shows that its
// screen is still to come. Types of documents bring screens of their own, which `ContentNotebook` adds.

#include "ui/outils/fabrique.h"

namespace ecrans {

struct Ecran {
    std::string_view id;
    const char* titre;  // French source text
    Fabrique creer = nullptr;
};

extern const std::vector<Ecran> TOUS;

/// Null when no row bears this identifier.
const Ecran* trouver(std::string_view id);
wxWindow* creer(const Ecran& ecran, wxWindow* parent, DatabaseWorker& db);

}  // namespace ecrans
