/*
 * Builds a button that fetches its text at each click, not before, and hands it to the clipboard.
 */
#include "ui/outils/presse_papiers.h"

#include <wx/clipbrd.h>

namespace ui {

Button* bouton_copier(wxWindow* parent, std::function<std::string()> texte) {
    auto* bouton = new Button(parent, "Copier");
    bouton->Bind(wxEVT_BUTTON, [bouton, texte = std::move(texte)](wxCommandEvent&) {
        const wxClipboardLocker presse_papiers;
        // On failure the label stays as it was.
        if (!presse_papiers || !wxTheClipboard->SetData(new wxTextDataObject(en_wx(texte())))) return;
        wxTheClipboard->Flush();  // it stays when the program ends
        bouton->SetLabel("Copié");
    });
    return bouton;
}

}  // namespace ui
