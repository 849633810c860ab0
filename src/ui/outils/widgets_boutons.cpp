// Buttons and boxes to tick of `widgets.h`.

#include "ui/outils/widgets.h"

#include "ui/outils/icons.h"
#include "ui/outils/sans_mesure.h"

#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

namespace ui {

#ifdef __WXGTK__
/// For some words the toolkit takes those of the desktop, which may speak another language than the user.
static void garder_nos_mots(GtkButton* natif, GParamSpec*, void* bouton) {
    if (!gtk_button_get_use_stock(natif)) return;
    gtk_button_set_use_stock(natif, false);
    gtk_button_set_label(natif, en_utf8(static_cast<Button*>(bouton)->GetLabelText()).c_str());
}
#endif

#ifdef __WXMSW__
/// The toolkit's button takes Enter for itself: its window hears it first, as elsewhere, for it may end a scan.
static void entendre_apres_la_fenetre(wxKeyEvent& e) {
    e.Skip();
    if (e.GetKeyCode() != WXK_RETURN && e.GetKeyCode() != WXK_NUMPAD_ENTER) return;
    wxKeyEvent entree(e);
    if (static_cast<wxWindow*>(e.GetEventObject())->GetParent()->ProcessWindowEvent(entree)) e.Skip(false);
}
#endif

Button::Button(wxWindow* parent, std::string_view libelle, Options options) {
#ifdef __WXGTK__
    // Without text at first: GTK would make a label, only to make another.
    Create(parent, options.id, wxString(), wxDefaultPosition, SANS_MESURE, wxBU_NOTEXT | wxBU_EXACTFIT);
    if (options.icone.empty()) SetWindowStyleFlag(GetWindowStyleFlag() & ~(wxBU_NOTEXT | wxBU_EXACTFIT));
#else
    Create(parent, options.id, wxString(options.icone.empty() ? L" " : L""), wxDefaultPosition, SANS_MESURE,
           options.icone.empty() ? 0 : wxBU_NOTEXT | wxBU_EXACTFIT);
#endif
    SetMinSize(wxDefaultSize);
    habiller(this, options.habit);
#ifdef __WXGTK__
    g_signal_connect(GetHandle(), "notify::use-stock", G_CALLBACK(garder_nos_mots), this);
#endif
    if (options.icone.empty()) {
        SetLabel(libelle);
    } else {
        SetToolTip(libelle);
        const wxColour& teinte = options.habit == Habit::PRIMAIRE  ? C::WHITE
                                 : options.habit == Habit::DANGER  ? C::DANGER_TEXT
                                 : options.habit == Habit::DISCRET ? C::TEXT2
                                                                   : C::TEXT;
        SetBitmap(get_icon(options.icone, 18, teinte));
        SetBitmapDisabled(get_icon(options.icone, 18, C::ICON_MUTED));
    }
#ifdef __WXMSW__
    Bind(wxEVT_CHAR_HOOK, entendre_apres_la_fenetre);
#endif
    if (options.action) Bind(wxEVT_BUTTON, [action = std::move(options.action)](wxCommandEvent&) { action(); });
    if (options.habit == Habit::PRIMAIRE && dynamic_cast<wxDialog*>(wxGetTopLevelParent(parent))) SetDefault();
}

ToggleButton::ToggleButton(wxWindow* parent, std::string_view libelle, bool enfonce) : Traduit(parent, wxID_ANY, wxString()) {
    habiller(this, Habit::SECONDAIRE);
    SetLabel(libelle);
    SetValue(enfonce);
}

CheckBox::CheckBox(wxWindow* parent, std::string_view libelle, bool cochee, long style) {
    Create(parent, wxID_ANY, wxString(), wxDefaultPosition, SANS_MESURE, style);
    SetMinSize(wxDefaultSize);
    SetLabel(libelle);
    SetValue(cochee);
    orienter(this);
}

RadioButton::RadioButton(wxWindow* parent, std::string_view libelle, long style) {
    Create(parent, wxID_ANY, wxString(), wxDefaultPosition, SANS_MESURE, style);
    SetMinSize(wxDefaultSize);
    SetLabel(libelle);
    orienter(this);
}

}  // namespace ui
