#pragma once
// Long work on files or many records, while the window stays alive: it runs on a thread, behind a box that shows how far it is.

#include <functional>
#include <string_view>

class wxWindow;

namespace ui {

/// From 0 to 100, with a translated text.
using Avancement = std::function<void(int pourcent, std::string_view texte)>;
/// Returns when the work has ended, and throws what it threw.
void patienter(wxWindow* parent, std::string_view titre, const std::function<void(const Avancement&)>& travail);

}  // namespace ui
