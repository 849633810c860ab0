#pragma once
// What a user takes to another program: into a message to who helps him, mostly.

#include "ui/outils/widgets.h"

namespace ui {

/// "Copier", which takes the text that `texte` gives.
Button* bouton_copier(wxWindow* parent, std::function<std::string()> texte);

}  // namespace ui
