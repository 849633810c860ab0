#include "ui/outils/clavier.h"

#include <wx/srchctrl.h>
#include <wx/toplevel.h>

#ifdef __WXMSW__
#include <wx/msw/wrapwin.h>
#endif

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

bool cherche(const wxWindow* clavier) {
    // Its text may be a widget of its own.
    return clavier && (dynamic_cast<const wxSearchCtrl*>(clavier) || dynamic_cast<const wxSearchCtrl*>(clavier->GetParent()));
}

wxChar caractere(const wxKeyEvent& e) {
    const int code = e.GetKeyCode();
    if (code >= WXK_NUMPAD0 && code <= WXK_NUMPAD9) return static_cast<wxChar>('0' + code - WXK_NUMPAD0);
    if (e.HasModifiers()) return 0;
    // The toolkit tells the key, as if Shift were up.
#if defined(__WXGTK__)
    const auto symbole = e.GetRawKeyCode();  // those of Latin letters are their characters
    return (symbole > 0x20 && symbole < 0x7F) || (symbole > 0xA0 && symbole <= 0xFF) ? static_cast<wxChar>(symbole) : 0;
#elif defined(__WXMSW__)
    BYTE touches[256];
    WCHAR tape[4] = {};
    const auto virtuelle = e.GetRawKeyCode();
    return GetKeyboardState(touches) &&
                   ToUnicode(virtuelle, MapVirtualKeyW(virtuelle, MAPVK_VK_TO_VSC), touches, tape, 4, 4) == 1 && tape[0] > ' '
               ? tape[0]
               : 0;
#else
    return e.GetUnicodeKey() > WXK_SPACE ? e.GetUnicodeKey() : 0;
#endif
}

}  // namespace ui
