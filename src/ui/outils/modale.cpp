/*
 * Reads window state straight from wx, keeping none of its own.
 */
#include "ui/outils/modale.h"

#include <wx/dialog.h>
#include <algorithm>

bool ui::une_modale() {
    return std::ranges::any_of(wxTopLevelWindows, [](const wxWindow* fenetre) {
        const auto* dialogue = dynamic_cast<const wxDialog*>(fenetre);
        return dialogue && dialogue->IsModal();
    });
}

bool ui::parait_actif(const wxWindow* widget) {
    // IsThisEnabled ignores parents, so each is asked in turn; the top-level window is left out,
    // since a modal dialog may have disabled it.
    for (const wxWindow* w = widget; w && !w->IsTopLevel(); w = w->GetParent())
        if (!w->IsThisEnabled()) return false;
    return true;
}
