#pragma once
// Pictures of windows, drawn by the widgets themselves: what lies over a window on the screen is not in them.

#include <wx/image.h>
#include <filesystem>

class wxWindow;

/// A shown window with all it holds, without its title bar, at the scale of its screen.
wxImage capturer(wxWindow& fenetre);
/// The same as a PNG file.
void capturer(wxWindow& fenetre, const std::filesystem::path& fichier);
