#include "ui/outils/patienter.h"

#include "ui/outils/application.h"
#include "ui/outils/widgets.h"
#include "utils/fils.h"

#include <wx/gauge.h>
#include <exception>

namespace ui {

void patienter(wxWindow* parent, std::string_view titre, const std::function<void(const Avancement&)>& travail) {
    Dialog boite(parent, titre, wxCAPTION);
    auto* corps = new Panel(&boite);
    auto* texte = new StaticText(corps, "Préparation...", font(10), C::TEXT, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    auto* jauge = new wxGauge(corps, wxID_ANY, 100);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(texte, 0, wxEXPAND | wxBOTTOM, boite.FromDIP(ECART));
    pile->Add(jauge, 0, wxEXPAND);
    corps->SetSizer(pile);
    corps->SetMinSize(boite.FromDIP(wxSize(420, -1)));
    boite.composer(nullptr, corps, {});
    boite.Bind(wxEVT_CLOSE_WINDOW, [](wxCloseEvent& e) { e.Veto(); });
    boite.Bind(wxEVT_CHAR_HOOK, [](wxKeyEvent&) {});

    std::exception_ptr erreur;
    const Retours retours;
    const auto repondre = retours.reponse();
    std::jthread fil;
    // The box runs before its work may end it.
    boite.CallAfter([&] {
        fil = lancer_fil("patienter", [&](std::stop_token) {
            try {
                travail([&](int pourcent, std::string_view dit) {
                    repondre([=, dit = std::string(dit)] {
                        jauge->SetValue(pourcent);
                        texte->SetLabelText(dit);
                    });
                });
            } catch (...) {
                erreur = std::current_exception();
            }
            repondre([&boite] { boite.EndModal(wxID_OK); });
        });
    });
    boite.ShowModal();
    if (fil.joinable()) fil.join();
    if (erreur) std::rethrow_exception(erreur);
}

}  // namespace ui
