#include "ui/outils/patienter.h"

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
#include <exception>
#include <future>

namespace ui {

/// Quick work flashes no box.
static constexpr std::chrono::milliseconds PATIENCE{250}, PAS{10};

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
    std::jthread fil = lancer_fil("patienter", [&, &session = rbac()](std::stop_token) {
        const SousSession pour(session);
        try {
            const auto avancer = [&](int pourcent, std::string_view dit) {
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
        boite.CallAfter(fermer);  // it may have ended while the box opened
        boite.ShowModal();
    }
    fil.join();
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
    const bool a_part = lecteurs::peuvent_lire(db);
    if (!a_part) sur_la_base.emplace();
    return attendre(
        parent, titre,
        [&](const Avancement& avancer, const std::stop_token& arret) {
            const Interruption interruption(attente == Attente::ANNULABLE ? arret : std::stop_token());
            if (!a_part) return travail(db, avancer);
            DatabaseWorker autre(db.moteur(), db.conn_params());
            travail(autre, avancer);
        },
        attente, std::max(PATIENCE, Lecture::patience));
}

void interroger(wxWindow* parent, const DatabaseWorker& db, const std::function<void()>& question) {
    constexpr std::chrono::seconds RETARD{1};
    if (db.est_sqlite()) return question();
    const Travail sur_la_base;
    std::packaged_task<void()> tache(question);
    auto reponse = tache.get_future();
    const std::jthread fil = lancer_fil("question", [&, &session = rbac()](std::stop_token) {
        const SousSession pour(session);
        tache();
    });
    if (reponse.wait_for(RETARD) != std::future_status::ready) {
        // No box, which would take the keyboard: what is typed or scanned meanwhile waits for its turn.
        Toast* avis = show_toast(parent, tr("Le serveur tarde à répondre…"), {.etat = vn_theme::Etat::WARNING, .urgent = true});
        while (reponse.wait_for(PAS) != std::future_status::ready)
            if (auto* boucle = wxEventLoopBase::GetActive()) boucle->YieldFor(wxEVT_CATEGORY_UI);
        avis->close();
    }
    reponse.get();
}

void sur_l_interface(const std::function<void()>& fonction) {
    if (wxIsMainThread()) return fonction();
    std::packaged_task<void()> tache(fonction);
    wxTheApp->CallAfter([&] { tache(); });
    tache.get_future().get();
}

}  // namespace ui
