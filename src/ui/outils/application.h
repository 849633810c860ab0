#pragma once
// The application object of every program with windows, and what has to outlive a handler: windows that close
// themselves, and answers that come from threads.

#include <wx/app.h>
#include <wx/timer.h>
#include <functional>
#include <memory>

namespace ui {

class Application : public wxApp {
public:
    Application();
    /// Sets the look, the fonts and the bounding of windows. A program calls it first in its own.
    bool OnInit() override;
    /// An error that no handler caught: it is logged, one short box says so, and the program goes on.
    bool OnExceptionInMainLoop() override;
    // The toolkit lets the errors of deferred calls and idle handlers go through the main loop, which they end.
    void ProcessPendingEvents() override;
    bool ProcessIdle() override;
    /// A check of the toolkit that failed is logged, and never shown.
    void OnAssertFailure(const wxChar* fichier, int ligne, const wxChar* fonction, const wxChar* condition,
                         const wxChar* message) override;
    void OnEventLoopExit(wxEventLoopBase* boucle) override;
    int FilterEvent(wxEvent& e) override;
    void CallEventHandler(wxEvtHandler* qui, wxEventFunctor& fonction, wxEvent& e) const override;

    /// Whether a window is being drawn right now.
    static bool dessine();
};

/// One that asks the base nothing: it runs while windows wait for their server too.
class TimerDAffichage : public wxTimer {};

/// True while the user finds his way with the Tab and arrow keys: the drawn widget that has the keyboard shows a ring.
bool au_clavier();

/// Destroys a window that may be running one of its handlers: hides it now, and destroys it once they have returned.
/// A page leaves its notebook first.
void detruire(wxWindow* fenetre);

/// Brings the result of a thread back to its window. Keep one as a member, and give the thread a `Reponse`:
///
///     fil_ = lancer_fil("recherche", [this, repondre = retours_.reponse()](std::stop_token) {
///         repondre([this, trouves = chercher()] { montrer(trouves); });
///     });
class Retours {
public:
    /// Called on any thread, runs a function later on the interface thread, unless the owner is gone by then.
    using Reponse = std::function<void(std::function<void()>)>;
    Reponse reponse() const;

private:
    std::shared_ptr<bool> vivant_ = std::make_shared<bool>(true);
};

}  // namespace ui
