#pragma once
// How a running main window goes to another base, or to another user. Another base always asks who is there; until he has
// answered, the open one stays as it is. What fails is thrown, ready to show.

#include "db/configuration.h"

#include <filesystem>
#include <functional>
#include <string>

class MainFrame;

namespace changement_base {

void nouvelle(MainFrame& fenetre);
void ouvrir(MainFrame& fenetre);
/// The one that the station knows, which was closed or did not answer; and what people call it, empty when there is none.
void derniere(MainFrame& fenetre);
std::string nom_derniere();
void rouvrir(MainFrame& fenetre, const Connexion& connexion);
/// A data file that the desktop hands over.
void ouvrir_fichier(MainFrame& fenetre, const std::filesystem::path& chemin);

/// Writes a small file that opens the same base, here or at another station.
void creer_raccourci(MainFrame& fenetre);

/// Another user on the same base: nothing of the former one stays on the screen.
void changer_session(MainFrame& fenetre);

/// For restores: `remplacer` runs while no part of the program holds the base, and the user then logs in to what it put
/// there. When it throws, the former base opens again, with its user. False when the cashier keeps his ticket.
bool remplacer(MainFrame& fenetre, const std::function<void()>& remplacer);

}  // namespace changement_base
