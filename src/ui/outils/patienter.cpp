/*
 * Moves slow work off the main thread while that thread keeps the windows drawn, and brings its
 * exceptions back to the caller. `patienter` gives each work a thread of its own and, past a short
 * delay, a modal box with progress and perhaps a stop button. `attendre_le_serveur` handles single
 * server calls with one lasting thread and shows a notice at most; it takes effect once
 * `dire_les_retards` has installed it. `sur_l_interface` goes the other way: a work thread uses it
 * to run something on the main thread.
 */
#include "ui/outils/patienter.h"

#include "db/attente_serveur.h"
#include "db/interruption.h"
#include "db/lecteurs.h"
#include "services/droits/rbac.h"
#include "ui/outils/application.h"
#include "ui/outils/lecture.h"
#include "ui/outils/modale.h"
#include "ui/outils/toast.h"
#include "ui/outils/widgets.h"
#include "utils/fils.h"

#include <wx/evtloop.h>
#include <wx/gauge.h>
#include <wx/timer.h>
#include <condition_variable>
#include <exception>
#include <future>

namespace ui {

/// Quick work flashes no box.
static constexpr std::chrono::milliseconds PATIENCE{250}, PAS{10};

// A count and not a flag, so that a work ending inside another does not hide the outer one. It is
// changed only by the thread that calls `patienter`, which makes windows.
static int travaux = 0;  // on the connection of the windows

struct Travail {
    Travail() { ++travaux; }
    ~Travail() { --travaux; }
    Travail(const Travail&) = delete;
    Travail& operator=(const Travail&) = delete;
};

bool base_au_travail() {
    return travaux > 0;
}

// The thread uses the locals of this function by reference, so no path may leave before `join`.
// Gives false when a stop was asked for, even if the work still ran to its end.
static bool attendre(wxWindow* parent, std::string_view titre,
                     const std::function<void(const Avancement&, const std::stop_token&)>& travail, Attente attente,
                     std::chrono::milliseconds patience) {
    const ClavierRendu clavier;
    Dialog boite(parent, titre, wxCAPTION);
    auto* corps = new Panel(&boite);
    auto* texte = new StaticText(corps, "Préparation...", font(10), C::TEXT, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    auto* jauge = new wxGauge(corps, wxID_ANY, 100);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(texte, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(boite, ECART));
    pile->Add(jauge, 0, wxEXPAND);
    corps->SetSizer(pile);
    corps->SetMinSize(ui::a_l_echelle(boite, wxSize(420, -1)));
    std::stop_source arret;
    Button* bouton = nullptr;
    // Only asks: the work learns of it through the result of `avancer` or the token, and the box
    // stays until it has ended. Without a button the work cannot be stopped, so closing the box or
    // Escape does nothing.
    const auto arreter = [&] {
        if (!bouton) return;
        arret.request_stop();
        bouton->Disable();
    };
    if (attente != Attente::JUSQU_AU_BOUT)
        bouton = new Button(&boite, attente == Attente::ANNULABLE ? "Annuler" : "Interrompre", arreter);
    boite.composer(nullptr, corps, bouton ? std::vector<wxWindow*>{bouton} : std::vector<wxWindow*>{});
    boite.Bind(wxEVT_CLOSE_WINDOW, [&](wxCloseEvent& e) { e.Veto(), arreter(); });
    boite.Bind(wxEVT_CHAR_HOOK, [&](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_ESCAPE)
            arreter();
        else if (bouton)
            e.Skip();
    });

    wxTimer pouls;  // until the work says how far it is
    pouls.Bind(wxEVT_TIMER, [=](wxTimerEvent&) { jauge->Pulse(); });
    pouls.Start(100);

    std::exception_ptr erreur;
    bool fini = false;  // known to the interface
    std::promise<void> fin;
    const auto finie = fin.get_future();
    const Retours retours;
    const auto repondre = retours.reponse();
    const auto fermer = [&] {
        if (fini && boite.IsModal()) boite.EndModal(wxID_OK);
    };
    // `rbac()` is called in the capture, thus on the calling thread, and the work then runs under
    // that session.
    std::jthread fil = lancer_fil("patienter", [&, &session = rbac()](std::stop_token) {
        const SousSession pour(session);
        try {
            const auto avancer = [&](int pourcent, std::string_view dit) {
                // The text is copied because the view may be gone when the interface shows it. A
                // negative percentage changes the text alone and leaves the gauge pulsing.
                repondre([=, &pouls, dit = std::string(dit)] {
                    texte->SetLabelText(dit);
                    if (pourcent < 0) return;
                    pouls.Stop();
                    jauge->SetValue(pourcent);
                });
                return !arret.stop_requested();
            };
            travail(avancer, arret.get_token());
        } catch (...) {
            erreur = std::current_exception();
        }
        // The closing is posted before the future becomes ready. An exception must not get past
        // the catch above: it would end the program.
        repondre([&] { fini = true, fermer(); });
        fin.set_value();
    });
    bool montree;
    {
        const wxBusyCursor occupe;
        const auto limite = std::chrono::steady_clock::now() + patience;
        // Windows are still drawn; keys and clicks wait.
        while ((montree = finie.wait_for(PAS) != std::future_status::ready) && std::chrono::steady_clock::now() < limite) {
            if (auto* boucle = wxEventLoopBase::GetActive()) boucle->YieldFor(wxEVT_CATEGORY_UI);  // the start has none yet
            wxTheApp->ProcessPendingEvents();  // what the work asks of the windows
        }
    }
    if (montree) {
        // The last turn of the loop may already have run the closing, when the box was not yet
        // modal and `fermer` did nothing. Run again inside the modal loop, it closes the box,
        // which would otherwise stay open.
        boite.CallAfter(fermer);  // it may have ended while the box opened
        boite.ShowModal();
    }
    // After this, `erreur` can be read without a lock.
    fil.join();
    // A cancelled work is expected to fail by being interrupted, so that error is dropped; in the
    // other modes it reaches the caller.
    if (erreur && !(attente == Attente::ANNULABLE && arret.stop_requested())) std::rethrow_exception(erreur);
    return !arret.stop_requested();
}

void patienter(wxWindow* parent, std::string_view titre, const std::function<void(const Avancement&)>& travail, Attente attente) {
    const Travail sur_la_base;
    attendre(parent, titre, [&](const Avancement& avancer, const std::stop_token&) { travail(avancer); }, attente, PATIENCE);
}

bool patienter(wxWindow* parent, std::string_view titre, DatabaseWorker& db,
               const std::function<void(DatabaseWorker&, const Avancement&)>& travail, Attente attente) {
    std::optional<Travail> sur_la_base;
    // Where a separate reader is possible, the work gets its own connection and does not count as
    // work on that of the windows.
    const bool a_part = lecteurs::peuvent_lire(db);
    if (!a_part) sur_la_base.emplace();
    return attendre(
        parent, titre,
        [&](const Avancement& avancer, const std::stop_token& arret) {
            // Only a cancellable work has the stop token passed on here; in the other modes the
            // empty token never asks for a stop, and `avancer` alone tells the work.
            const Interruption interruption(attente == Attente::ANNULABLE ? arret : std::stop_token());
            if (!a_part) return travail(db, avancer);
            DatabaseWorker autre(db.moteur(), db.conn_params());
            travail(autre, avancer);
        },
        attente, std::max(PATIENCE, Lecture::patience));
}

namespace {

/// The thread that waits for servers in the place of the windows.
class Guichet {
public:
    // Keeps only the address: the function must live until `attendre` gives true, and no other may
    // be handed over before then.
    void confier(const std::function<void()>& appel) {
        const std::lock_guard garde(verrou_);
        appel_ = &appel;
        change_.notify_all();
    }
    /// True once it has ended.
    bool attendre(std::chrono::milliseconds duree) {
        std::unique_lock garde(verrou_);
        return change_.wait_for(garde, duree, [this] { return !appel_; });
    }

private:
    std::mutex verrou_;
    std::condition_variable_any change_;
    const std::function<void()>* appel_ = nullptr;  // until it has ended
    // Declared last, so the thread starts once the other members exist and is joined before they
    // go. It calls without the lock; otherwise `attendre` could not come back after its delay.
    // What it calls must not throw.
    std::jthread fil_ = lancer_fil("attente-serveur", [this](const std::stop_token& arret) {
        std::unique_lock garde(verrou_);
        while (change_.wait(garde, arret, [this] { return appel_ != nullptr; })) {
            garde.unlock();
            (*appel_)();
            garde.lock();
            appel_ = nullptr;
            change_.notify_all();
        }
    });
};

/// While one lives, windows are drawn and do nothing else.
struct Dessin {
    Dessin() { attente_serveur::en_cours = true; }
    ~Dessin() { attente_serveur::en_cours = false; }
    Dessin(const Dessin&) = delete;
    Dessin& operator=(const Dessin&) = delete;
};

wxWindow* devant() {
    for (wxWindow* fenetre = wxGetActiveWindow(); fenetre; fenetre = fenetre->GetParent())
        if (fenetre->IsTopLevel()) return fenetre;
    return wxTheApp->GetTopWindow();
}

void attendre_le_serveur(const std::function<void()>& appel) {
    constexpr std::chrono::milliseconds IMMOBILES{100};  // an answer that comes at once costs nobody a glance
    constexpr std::chrono::seconds RETARD{1};
    auto* boucle = wxIsMainThread() ? wxEventLoopBase::GetActive() : nullptr;
    // Run in place on another thread, without an event loop, or during a wait already under way,
    // since the counter holds one call at a time.
    if (!boucle || attente_serveur::en_cours) return appel();
    static Guichet guichet;
    std::exception_ptr erreur;
    const std::function<void()> protege = [&] {
        try {
            appel();
        } catch (...) {
            erreur = std::current_exception();
        }
    };
    const auto debut = std::chrono::steady_clock::now();
    guichet.confier(protege);
    // For the first 100 ms nothing is drawn; then the windows are served about every 10 ms, and
    // the notice comes after one second counted from the start.
    if (!guichet.attendre(IMMOBILES)) {
        const wxBusyCursor sablier;
        const Dessin dessin;
        Toast* avis = nullptr;
        while (!guichet.attendre(PAS)) {
            if (Application::dessine()) continue;  // a list reads its rows as it is drawn
            // No box, which would take the keyboard: what is typed or scanned meanwhile waits for its turn.
            if (!avis && std::chrono::steady_clock::now() - debut > RETARD)
                avis =
                    show_toast(devant(), tr("Le serveur tarde à répondre…"), {.etat = vn_theme::Etat::WARNING, .urgent = true});
            boucle->YieldFor(wxEVT_CATEGORY_UI);
        }
        if (avis) avis->close();
    }
    // `attendre` saw the end of the call under the lock, so what the thread wrote to `erreur` is
    // visible here.
    if (erreur) std::rethrow_exception(erreur);
}

}  // namespace

void dire_les_retards() {
    attente_serveur::des_fenetres = attendre_le_serveur;
}

void sur_l_interface(const std::function<void()>& fonction) {
    // Waiting for itself would block the main thread for good.
    if (wxIsMainThread()) return fonction();
    std::packaged_task<void()> tache(fonction);
    wxTheApp->CallAfter([&] { tache(); });
    // Blocks until the main thread has run the task, which keeps the captured reference valid, and
    // rethrows what `fonction` threw. The main thread must be handling its pending events
    // meanwhile, as the loop in `attendre` does.
    tache.get_future().get();
}

}  // namespace ui
