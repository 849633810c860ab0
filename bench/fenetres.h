#pragma once
// What benchmarks of windows share, on a real display: a window is open, and a gesture done, once the screen shows it.

#include "mesure.h"
#include "ui/outils/ecran.h"

#include <wx/app.h>
#include <wx/dialog.h>

/// From now on every modal window closes as soon as it has been drawn.
inline void fermer_une_fois_dessinees() {
    ecran::a_chaque_modale([](wxDialog* fenetre) {
        wxWindow* entete = fenetre->GetChildren().front();
        entete->Bind(wxEVT_PAINT, [fenetre](wxPaintEvent& e) {
            fenetre->CallAfter([fenetre] { fenetre->EndModal(wxID_CANCEL); });
            e.Skip();
        });
        entete->Refresh();
    });
}

/// In ms, until the screen shows the result.
template <typename Geste>
void geste(const char* nom, wxWindow* cadre, Geste&& agir) {
    figure(nom, duree([&] {
                    agir();
                    wxTheApp->Yield();
                    cadre->Update();
                }) * 1000,
           "ms");
}
