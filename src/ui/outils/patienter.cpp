#include "ui/outils/patienter.h"

#include "ui/outils/application.h"
#include "ui/outils/widgets.h"
#include "utils/fils.h"

#include <wx/gauge.h>
#include <wx/timer.h>
#include <atomic>
#include <exception>
#include <future>

namespace ui {

static constexpr std::chrono::milliseconds PATIENCE{250};

void patienter(wxWindow* parent, std::string_view titre, const std::function<void(const Avancement&)>& travail,
               Attente attente) {
    Dialog boite(parent, titre, wxCAPTION);
    auto* corps = new Panel(&boite);
    auto* texte = new StaticText(corps, "Préparation...", font(10), C::TEXT, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    auto* jauge = new wxGauge(corps, wxID_ANY, 100);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(texte, 0, wxEXPAND | wxBOTTOM, boite.FromDIP(ECART));
    pile->Add(jauge, 0, wxEXPAND);
    corps->SetSizer(pile);
    corps->SetMinSize(boite.FromDIP(wxSize(420, -1)));
    std::atomic<bool> arret = false;
    Button* bouton = nullptr;
    const auto arreter = [&] {
        if (!bouton) return;
        arret = true;
        bouton->Disable();
    };
    if (attente == Attente::INTERRUPTIBLE) bouton = new Button(&boite, "Interrompre", arreter);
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
    std::jthread fil = lancer_fil("patienter", [&](std::stop_token) {
        try {
            travail([&](int pourcent, std::string_view dit) {
                repondre([=, &pouls, dit = std::string(dit)] {
                    texte->SetLabelText(dit);
                    if (pourcent < 0) return;
                    pouls.Stop();
                    jauge->SetValue(pourcent);
                });
                return !arret;
            });
        } catch (...) {
            erreur = std::current_exception();
        }
        repondre([&] { fini = true, fermer(); });
        fin.set_value();
    });
    // Quick work flashes no box.
    bool montree;
    {
        const wxBusyCursor occupe;
        montree = finie.wait_for(PATIENCE) != std::future_status::ready;
    }
    if (montree) {
        boite.CallAfter(fermer);  // it may have ended while the box opened
        boite.ShowModal();
    }
    fil.join();
    if (erreur) std::rethrow_exception(erreur);
}

}  // namespace ui
