#pragma once
// Long work on files or many records, while the window stays alive: it runs on a thread, and what lasts has a box that shows how
// far it is. What waits for a server alone needs nothing of this.

#include <functional>
#include <string_view>

class DatabaseWorker;
class wxWindow;

namespace ui {

/// From 0 to 100, or -1 when nobody knows, with a translated text. False once the user asked to stop.
using Avancement = std::function<bool(int pourcent, std::string_view texte)>;
/// What its box offers. What was done until then is kept by INTERRUPTIBLE, and dropped by ANNULABLE.
enum class Attente { JUSQU_AU_BOUT, INTERRUPTIBLE, ANNULABLE };
/// Returns when the work has ended, and throws what it threw.
void patienter(wxWindow* parent, std::string_view titre, const std::function<void(const Avancement&)>& travail,
               Attente attente = Attente::JUSQU_AU_BOUT);

/// The same for what reads much of a base: on a connection of its own. What the user stops ends at once, with an error that is
/// not thrown; false then.
bool patienter(wxWindow* parent, std::string_view titre, DatabaseWorker& db,
               const std::function<void(DatabaseWorker&, const Avancement&)>& travail, Attente attente = Attente::ANNULABLE);
/// Whether such work has the connection of the windows: whoever asks it for anything meanwhile would hold them up until the end.
bool base_au_travail();
/// From now on windows that wait for their server are drawn, and say so when it is late; whatever they ask it. What is typed and
/// clicked meanwhile waits for its turn, and so do timers: `TimerDAffichage`.
void dire_les_retards();
/// Inside such work: runs what needs the windows on their thread, and waits for it.
void sur_l_interface(const std::function<void()>& fonction);

}  // namespace ui
