#pragma once
// What makes the screens of the main window. Each is joined to its row of `config/catalogue_navigation.cpp` by a line in its
// own file:
//
//     static const ecrans::Ecran ECRAN("familles", fabrique<LISTE_FAMILLES>);
//
// A row that nothing joined shows that its screen is still to come. Types of documents bring screens of their own, which
// `ContentNotebook` adds.

#include "ui/outils/fabrique.h"

namespace ecrans {

/// Exists to register its screen before the program begins, which then refuses to start on a name without a row, or one
/// that was taken.
struct Ecran {
    /// `fiche` opens one of its records, for who found it elsewhere.
    Ecran(std::string_view id, Fabrique creer, OuvrirFiche fiche = {});
};
/// Null while nothing opens the records of this screen.
const OuvrirFiche* fiche(std::string_view id);

/// The same for a tab of the parameters, by its title: ecrans::Onglet("Profils", fabrique<LISTE_PROFILS>).
struct Onglet {
    Onglet(std::string_view titre, Fabrique creer);
};
/// Null while nothing makes it.
Fabrique onglet(std::string_view titre);

/// All that was joined, screens and tabs, by identifier or title.
std::map<std::string_view, Fabrique> toutes();

wxWindow* creer(std::string_view id, const std::string& titre, wxWindow* parent, DatabaseWorker& db);

}  // namespace ecrans
