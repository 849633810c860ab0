#pragma once
// The icons of the program: small drawings in one colour, sharp on every screen, and the icon of its windows.

#include <wx/bmpbndl.h>
#include <wx/colour.h>
#include <string_view>

class wxTopLevelWindow;

namespace ui {

/// The icon `nom`, `taille` pixels wide at 100 %, in `couleur` (the text colour when none is given). An unknown name
/// gives a transparent image. "previous" and "next" point the way one reads. "pdf" and "excel" have colours of their own.
wxBitmapBundle get_icon(std::string_view nom, int taille = 18, const wxColour& couleur = {});

/// Gives a window the icon of the running product, as frames and dialogs do by themselves.
void appliquer_icone(wxTopLevelWindow* fenetre);

}  // namespace ui
