#include "ui/outils/modale.h"

#include <wx/dialog.h>
#include <algorithm>

bool ui::une_modale() {
    return std::ranges::any_of(wxTopLevelWindows, [](const wxWindow* fenetre) {
        const auto* dialogue = dynamic_cast<const wxDialog*>(fenetre);
        return dialogue && dialogue->IsModal();
    });
}
