#pragma once
// Pictures of windows.

#include <wx/image.h>
#include <filesystem>

class wxWindow;

/// A shown window with all it holds, without its title bar, at the scale of its screen. Its widgets draw it: what lies over it
/// on the screen is not in the picture.
wxImage capturer(wxWindow& fenetre);
/// The same as a PNG file.
void capturer(wxWindow& fenetre, const std::filesystem::path& fichier);

/// The whole screen as the user has it, as a PNG file.
void photographier_ecran(const std::filesystem::path& fichier);
