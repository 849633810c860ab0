// Fields of `widgets.h` in which one types.

#include "ui/outils/widgets.h"

#include "base/nombres.h"
#include "ui/outils/sans_mesure.h"
#include "utils/affichage.h"

#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

namespace ui {

/// A click that brings the keyboard to a number selects it, as Tab does: what is typed next would join its digits, and 10 000
/// before a 0 is 100 000.
static void choisir_au_clic(wxTextCtrl* champ) {
    const auto arrive = std::make_shared<bool>(false);
    champ->Bind(wxEVT_LEFT_DOWN, [=](wxMouseEvent& e) {
        *arrive = !champ->HasFocus();
        e.Skip();
    });
    champ->Bind(wxEVT_LEFT_UP, [=](wxMouseEvent& e) {
        if (std::exchange(*arrive, false) && champ->GetStringSelection().empty()) champ->CallAfter([=] { champ->SelectAll(); });
        e.Skip();
    });
}

/// What the keyboard comes to is selected whole; a name too long for its field is read from its beginning all the same.
static void montrer_le_debut(wxTextCtrl* champ) {
    champ->Bind(wxEVT_SET_FOCUS, [=](wxFocusEvent& e) {
        e.Skip();
        champ->CallAfter([=] {
            if (!champ->HasFocus() || champ->GetStringSelection() != champ->GetValue()) return;
            const long fin = champ->GetLastPosition();
#ifdef __WXGTK__
            champ->SetSelection(0, fin);  // the caret stands at the first of the two
#else
            champ->SetSelection(fin, 0);
#endif
        });
    });
}

/// On several lines the toolkit writes the hint itself, in a grey that is hard to read.
static void foncer_l_indice(wxTextCtrl* champ) {
    const auto foncer = [champ] {
        if (champ->GetForegroundColour() == *wxLIGHT_GREY) champ->SetStyle(0, champ->GetLastPosition(), wxTextAttr(C::TEXT2));
    };
    foncer();
    champ->Bind(wxEVT_KILL_FOCUS, [=](wxFocusEvent& e) {
        e.Skip();
        champ->CallAfter(foncer);
    });
}

/// A hint that is wider than its field is read whole under the mouse.
static void expliquer_l_indice(wxTextCtrl* champ) {
    champ->Bind(wxEVT_ENTER_WINDOW, [=](wxMouseEvent& e) {
        e.Skip();
        const bool coupe = champ->IsEmpty() && champ->GetTextExtent(champ->GetHint()).x > champ->GetClientSize().x;
        if (coupe && champ->GetToolTipText().empty()) champ->SetToolTip(champ->GetHint());
    });
}

TextCtrl::TextCtrl(wxWindow* parent, std::string_view indice, long style) {
    Create(parent, wxID_ANY, wxString(), wxDefaultPosition, SANS_MESURE, style);
    SetMinSize(wxDefaultSize);
    encadrer(this);
    if (!indice.empty()) SetHint(indice);
    if (!indice.empty()) style& wxTE_MULTILINE ? foncer_l_indice(this) : expliquer_l_indice(this);
    if (style & wxTE_READONLY) marquer_fige(this, true);
    if (style & wxTE_RIGHT) choisir_au_clic(this);
    if (!(style & (wxTE_RIGHT | wxTE_MULTILINE))) montrer_le_debut(this);
}

/// On several lines, a text that takes the place of the hint would keep its grey.
void TextCtrl::mettre(std::string_view texte) {
    Saisie::mettre(texte);
    if (IsMultiLine() && !GetHint().empty()) SetStyle(0, GetLastPosition(), wxTextAttr(C::TEXT));
}

void TextCtrl::SetEditable(bool modifiable) {
    Saisie::SetEditable(modifiable);
    marquer_fige(this, !modifiable);
}

wxSize TextCtrl::DoGetBestSize() const {
    wxSize taille = wxTextCtrl::DoGetBestSize();
#ifdef __WXGTK__
    // The toolkit adds a margin of its own to what the native field asks for.
    if (!IsMultiLine()) taille.y = wxControl::DoGetBestSize().y;
#else
    if (!IsMultiLine()) taille = avec_cadre(this, taille);
#endif
    return taille;
}

SearchCtrl::SearchCtrl(wxWindow* parent, std::string_view indice) : Saisie(parent, wxID_ANY) {
    encadrer(this);
    InvalidateBestSize();  // measured without its frame, as it was made
    SetMaxLength(255);     // a whole document pasted by mistake would be looked for, word by word
    SetHint(indice);
}

#ifdef __WXMSW__
/// Its text is a widget of its own there.
static const wxTextEntry& texte_de(const wxSearchCtrl& champ) {
    const wxTextEntry* texte = nullptr;
    for (const wxWindow* enfant : champ.GetChildren())
        if (!texte) texte = dynamic_cast<const wxTextEntry*>(enfant);
    return *texte;
}
#else
static const wxTextEntry& texte_de(const wxSearchCtrl& champ) {
    return champ;
}
#endif

bool SearchCtrl::TryBefore(wxEvent& e) {
    if (e.GetEventType() == wxEVT_CHAR_HOOK) {
        const auto& touche = static_cast<wxKeyEvent&>(e);
        if (touche.GetKeyCode() == WXK_RETURN || touche.GetKeyCode() == WXK_NUMPAD_ENTER) {
            if (const std::string lu = scan_.lu(texte_de(*this), touche); !lu.empty() && lu != valeur()) SetValue(en_wx(lu));
            SelectAll();
        } else {
            scan_.frapper(texte_de(*this), touche);
        }
    }
    return Saisie::TryBefore(e);
}

SpinCtrl::SpinCtrl(wxWindow* parent, int min, int max, int valeur)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, wxSP_ARROW_KEYS, min, max, valeur) {
    encadrer(this);
}

#ifdef __WXGTK__
// The native field knows the point alone: "2,5" would be read as 25.
static gint lire_nombre(GtkSpinButton* champ, double* valeur, void*) {
    const auto lu = lire_saisie(gtk_entry_get_text(GTK_ENTRY(champ)));
    if (!lu) return GTK_INPUT_ERROR;
    *valeur = *lu;
    return TRUE;
}
static gboolean ecrire_nombre(GtkSpinButton* champ, void*) {
    const std::string texte = affichage::montant(gtk_adjustment_get_value(gtk_spin_button_get_adjustment(champ)),
                                                 static_cast<int>(gtk_spin_button_get_digits(champ)));
    if (texte != gtk_entry_get_text(GTK_ENTRY(champ))) gtk_entry_set_text(GTK_ENTRY(champ), texte.c_str());
    return TRUE;
}
#else
bool SpinCtrlDouble::DoTextToValue(const wxString& texte, double* valeur) {
    const auto lu = lire_saisie(en_utf8(texte));
    if (lu) *valeur = *lu;
    return lu.has_value();
}
wxString SpinCtrlDouble::DoValueToText(double valeur) {
    return en_wx(affichage::montant(valeur, static_cast<int>(GetDigits())));
}
#endif

SpinCtrlDouble::SpinCtrlDouble(wxWindow* parent, double min, double max, double valeur)
    : Traduit(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, wxSP_ARROW_KEYS, min, max, valeur) {
    SetDigits(1);
#ifdef __WXGTK__
    gtk_spin_button_set_numeric(GTK_SPIN_BUTTON(GetHandle()), FALSE);
    g_signal_connect(GetHandle(), "input", G_CALLBACK(lire_nombre), nullptr);
    g_signal_connect(GetHandle(), "output", G_CALLBACK(ecrire_nombre), nullptr);
#else
    encadrer(m_textCtrl);
    SetMinSize({-1, avec_cadre(m_textCtrl, {}).y});
    m_textCtrl->SetValidator(wxDefaultValidator);
    m_textCtrl->ChangeValue(DoValueToText(valeur));
    // Who answers Enter reads what is typed, and the field would tell it only once it has lost the keyboard.
    m_textCtrl->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER) SyncSpinToText(SendEvent_None);
        e.Skip();
    });
#endif
    SetValue(valeur);
}

}  // namespace ui
