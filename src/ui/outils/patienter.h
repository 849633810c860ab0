#pragma once
// Long work on files or many records, while the window stays alive: it runs on a thread, and what lasts has a box that shows how far it is.

#include <functional>
#include <string_view>

class wxWindow;

namespace ui {

/// From 0 to 100, or -1 when nobody knows, with a translated text. False once the user asked to stop.
using Avancement = std::function<bool(int pourcent, std::string_view texte)>;
enum class Attente { JUSQU_AU_BOUT, INTERRUPTIBLE };  // the box of the second has a button to stop
/// Returns when the work has ended, and throws what it threw.
void patienter(wxWindow* parent, std::string_view titre, const std::function<void(const Avancement&)>& travail,
               Attente attente = Attente::JUSQU_AU_BOUT);

}  // namespace ui
