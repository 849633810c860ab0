#pragma once
// Long work on files or many records, while the window stays alive: it runs on a thread, and what lasts has a box that shows how
// far it is.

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
/// A question to a server, nearly always answered at once. While it is late the windows say so, and are drawn: asked by
/// themselves, they would stand still until somebody knows that the server is gone.
void interroger(wxWindow* parent, const DatabaseWorker& db, const std::function<void()>& question);
/// Whether such work has the connection of the windows: whoever asks it for anything meanwhile would hold them up until the end.
bool base_au_travail();
/// Inside such work: runs what needs the windows on their thread, and waits for it.
void sur_l_interface(const std::function<void()>& fonction);

}  // namespace ui
