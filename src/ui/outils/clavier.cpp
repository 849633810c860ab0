#include "ui/outils/clavier.h"

#include <wx/toplevel.h>

namespace ui {

void en_quittant(wxWindow* champ, std::function<void()> action) {
    champ->Bind(wxEVT_KILL_FOCUS, [champ, action = std::move(action)](wxFocusEvent& e) {
        e.Skip();
        champ->CallAfter([champ, action] {  // whoever takes the keyboard has it then
            auto* fenetre = dynamic_cast<wxTopLevelWindow*>(wxGetTopLevelParent(champ));
            if (fenetre && fenetre->IsActive() && !champ->HasFocus()) action();
        });
    });
}

}  // namespace ui
