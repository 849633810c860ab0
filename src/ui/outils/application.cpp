/*
 * Runs the application object: start-up, the last stop for exceptions, the filter for events, and
 * the late destruction of windows. `detruire` only hides a window and queues it with the event
 * loop of that moment; the idle handler bound in `OnInit` destroys it when that loop is active
 * again or has ended. While `attente_serveur::en_cours` holds, `FilterEvent` swallows what
 * `se_dessine` refuses, and exceptions are logged without a box. The queue, the keyboard flag and
 * the paint counter are globals without a lock.
 */
#include "ui/outils/application.h"

#include "db/database_worker.h"
#include "db/lecture_entiere.h"
#include "ui/outils/apparence.h"
#include "ui/outils/ecran.h"
#include "ui/outils/messages.h"
#include "ui/outils/mots_wx.h"
#include "ui/outils/patienter.h"
#include "ui/outils/refus.h"
#include "ui/outils/textes_wx.h"
#include "ui/outils/toast.h"
#include "ui/outils/vn_theme.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/evtloop.h>
#include <wx/image.h>
#include <wx/log.h>
#include <wx/modalhook.h>
#include <wx/utils.h>
#include <wx/weakref.h>
#include <wx/window.h>
#include <algorithm>
#include <vector>

namespace ui {
namespace {

const Journal LOG("ui.outils.application");

struct ADetruire {
    // Becomes null if the window is destroyed by other means first, so that `nettoyer` doesn't
    // destroy it twice.
    wxWeakRef<wxWindow> fenetre;
    wxEventLoopBase* boucle;  // null once it has ended
};
std::vector<ADetruire> a_detruire;

/// A handler may open a modal dialog after `detruire`: the dialog's own loop is too early to destroy anything.
void nettoyer() {
    for (std::size_t i = 0; i < a_detruire.size();) {
        const auto [fenetre, boucle] = a_detruire[i];
        if (boucle && boucle != wxEventLoopBase::GetActive()) {
            ++i;
            continue;
        }
        // Erased before `Destroy`, whose handlers may call `detruire` and grow the vector. The
        // index stays: the next entry has moved into it.
        a_detruire.erase(a_detruire.begin() + static_cast<std::ptrdiff_t>(i));
        if (fenetre) fenetre->Destroy();
    }
}

/// Whoever waits for an answer inside a block keeps every other station waiting.
struct HorsDesBlocs : wxModalDialogHook {
    HorsDesBlocs() { Register(); }
    int Enter(wxDialog*) override {
        affirmer(!DatabaseWorker::dans_un_bloc(), "A window opens inside a block");
        // This value lets the dialog open as usual; another one would be taken as its answer,
        // without showing it.
        return wxID_NONE;
    }
};

}  // namespace

/// Until there is a screen, the terminal alone can say that none answers.
Application::Application() {
    // Nothing here draws with OpenGL, and GTK would load 45 MB for it as the first program of a session.
    wxSetEnv(wxASCII_STR("GDK_GL"), wxASCII_STR("disable"));
    delete wxLog::SetActiveTarget(new wxLogStderr);
}

bool Application::OnInit() {
    delete wxLog::SetActiveTarget(nullptr);
    wxInitAllImageHandlers();
    if (const auto* gif = wxImage::FindHandler(wxBITMAP_TYPE_GIF))  // a damaged one would end the program: see images/gif.h
        wxImage::RemoveHandler(gif->GetName());
    // Static, because the hook takes itself off the toolkit's list when it is destroyed.
    static HorsDesBlocs hors_des_blocs;
    vn_theme::load_fonts();
    installer_apparence();
    traduire_wx();
    langues::abonner([](const std::string&) { traduire_wx(); });
    ecran::initialiser();
    Bind(wxEVT_IDLE, [](wxIdleEvent& e) {
        nettoyer();
        e.Skip();
    });
    lecture_entiere::surveiller();
    dire_les_retards();
    return wxApp::OnInit();
}

// Must be called from within a `catch`: the bare `throw` below raises the current exception again
// to sort it by type. Returning true keeps the main loop running.
bool Application::OnExceptionInMainLoop() {
    LOG.exception(Journal::ERREUR, "Erreur non gérée");
    static bool montree = false;  // one box at a time, whatever a timer repeats
    if (montree || attente_serveur::en_cours) return true;
    montree = true;
    std::string message = tr("Une erreur inattendue est survenue. Elle a été notée dans le journal, vous pouvez continuer.");
    try {
        throw;
    } catch (const ErreurMetier& e) {
        message = refus::raison(e);
#ifndef NDEBUG
    } catch (const std::logic_error& e) {
        message = std::string("std::logic_error : ") + e.what();
#endif
    } catch (const ErreurBase& e) {
        constexpr ErreurBase::Genre IMPREVUES[] = {ErreurBase::AUTRE, ErreurBase::REFERENCE, ErreurBase::DOUBLON};
        // These three kinds keep the general message; the others tell their own reason.
        if (!std::ranges::count(IMPREVUES, e.genre)) message = refus::raison(e);
    } catch (...) {
    }
    sans_echec("ui.outils.application", [&] { messageBox(message, "Erreur", wxOK | wxICON_ERROR); });
    montree = false;
    return true;
}

// What `CallAfter` has deferred, such as the answers of `Retours`, runs from here.
void Application::ProcessPendingEvents() {
    try {
        wxApp::ProcessPendingEvents();
    } catch (...) {
        OnExceptionInMainLoop();
    }
}

bool Application::ProcessIdle() {
    try {
        return wxApp::ProcessIdle();
    } catch (...) {
        OnExceptionInMainLoop();
        return false;
    }
}

void Application::OnAssertFailure(const wxChar* fichier, int ligne, const wxChar* fonction, const wxChar* condition,
                                  const wxChar* message) {
    LOG.erreur("%s:%d %s : %s %s",
               {en_utf8(fichier), ligne, en_utf8(fonction), en_utf8(condition), message ? en_utf8(message) : std::string()});
}

void Application::OnEventLoopExit(wxEventLoopBase* boucle) {
    // The ended loop's address may be used again by a later one, so it mustn't stay in the queue.
    for (auto& a : a_detruire)
        if (a.boucle == boucle) a.boucle = nullptr;
    wxApp::OnEventLoopExit(boucle);
}

static bool clavier = false;

/// Whether it may happen while windows wait for their server: each other event could ask it something, or close a window that is
/// at work.
static bool se_dessine(wxEvent& e) {
    const wxEventType type = e.GetEventType();
    if (type == wxEVT_TIMER) {
        wxTimer& timer = static_cast<wxTimerEvent&>(e).GetTimer();
        if (dynamic_cast<TimerDAffichage*>(&timer)) return true;
        // A one-shot timer would be lost with its swallowed event, so it starts over: one of 300
        // ms tries again 300 ms later. A repeating one comes back by itself.
        if (timer.IsOneShot()) timer.StartOnce(timer.GetInterval());
        return false;
    }
    if (type == wxEVT_PAINT || type == wxEVT_ERASE_BACKGROUND || type == wxEVT_SIZE || type == wxEVT_SET_CURSOR) return true;
    auto* fenetre = dynamic_cast<wxWindow*>(e.GetEventObject());
    return fenetre && dynamic_cast<Toast*>(wxGetTopLevelParent(fenetre));
}

int Application::FilterEvent(wxEvent& e) {
    if (attente_serveur::en_cours && !se_dessine(e)) return Event_Processed;
    if (e.GetEventType() == wxEVT_LEFT_DOWN)
        clavier = false;
    else if (e.GetEventType() == wxEVT_CHAR_HOOK)
        clavier = static_cast<wxKeyEvent&>(e).IsKeyInCategory(WXK_CATEGORY_TAB | WXK_CATEGORY_ARROW);
    return wxApp::FilterEvent(e);
}

static int dessins = 0;

void Application::CallEventHandler(wxEvtHandler* qui, wxEventFunctor& fonction, wxEvent& e) const {
    if (e.GetEventType() != wxEVT_PAINT) return wxApp::CallEventHandler(qui, fonction, e);
    // The destructor counts down even when the handler throws. A counter, not a flag: with a paint
    // inside another it goes 1, 2, 1, 0.
    const struct Compte {
        Compte() { ++dessins; }
        ~Compte() { --dessins; }
    } compte;
    wxApp::CallEventHandler(qui, fonction, e);
}

bool Application::dessine() {
    return dessins > 0;
}

bool au_clavier() {
    return clavier;
}

void detruire(wxWindow* fenetre) {
    fenetre->Hide();
    a_detruire.push_back({fenetre, wxEventLoopBase::GetActive()});
    // Without this, the window would stay queued until some other event brought an idle moment.
    wxWakeUpIdle();
}

Retours::Reponse Retours::reponse() const {
    // The weak pointer is tested when the deferred call runs, not when the answer arrives: if
    // `vivant_` has gone in between, `suite` is dropped.
    return [jeton = std::weak_ptr(vivant_)](std::function<void()> suite) {
        if (wxTheApp)
            wxTheApp->CallAfter([jeton, suite = std::move(suite)] {
                if (!jeton.expired()) suite();
            });
    };
}

}  // namespace ui
