#pragma once
// Widgets receive their fixed texts in French and show them in the interface language. Each remembers what it
// received, so that open windows can change language, and choices keep answering in French.
//
// A text given as UTF-8 is a French source; one given as wxString is shown as it stands. Composed texts go through
// `tr` first, and user data through `SetLabelText`.

#include "ui/outils/echelle.h"
#include "ui/outils/textes_wx.h"
#include "utils/sens_lecture.h"

#include <wx/control.h>
#include <wx/toplevel.h>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace ui {

/// A text of a widget. The label of a frame or dialog is its title.
enum class Cle { LABEL, TIP, HINT };

/// The French text that a widget received, empty when it received none. Compare this, never a text read back from
/// the widget.
std::string source(const wxWindow* fenetre, Cle cle = Cle::LABEL);

/// Translates every open window again, after the interface language has changed. Menus are built anew by their
/// window.
void retraduire();

/// Right to left when the interface language is written so. Frames and dialogs call it at their creation.
void appliquer_direction(wxWindow* fenetre);

/// A text on its way to the eye, drawn or in a widget: see `sens_lecture.h`. What is typed or chosen passes as it is.
inline wxString a_lire(std::string_view texte) {
    return en_wx(sens_lecture::ordonner(texte));
}

/// A caption for a widget that reads "&" as the mark of a shortcut: one between blanks is meant to be seen.
std::string avec_esperluettes(std::string texte);

// For the widgets of this folder ---------------------------------------------------------------------------

class Traduisible {
public:
    virtual ~Traduisible() = default;
    const std::string& source(Cle cle) const;
    /// Shows again, in the present language, the texts that still stand as they were shown.
    virtual void retraduire();

protected:
    /// Shows a French text translated, and remembers it.
    void montrer(Cle cle, std::string_view francais);
    void oublier(Cle cle);
    virtual wxString lire(Cle cle) const = 0;
    virtual void ecrire(Cle cle, const wxString& texte) = 0;
    virtual bool lit_les_raccourcis() const { return true; }

private:
    struct Texte {
        Cle cle;
        std::string source;
        wxString montre;
    };
    std::vector<Texte> textes_;
};

/// A widget of the toolkit whose label, tooltip and hint are given in French.
template <class Base>
class Traduit : public AEchelle<Base>, public Traduisible {
public:
    using AEchelle<Base>::AEchelle;

    using Base::SetLabel;
    void SetLabel(std::string_view francais) { montrer(Cle::LABEL, francais); }
    /// User data: shown as it is, an "&" included.
    void SetLabelText(std::string_view donnee) {
        oublier(Cle::LABEL);
        ecrire(Cle::LABEL, lit_les_raccourcis() ? wxControl::EscapeMnemonics(a_lire(donnee)) : a_lire(donnee));
    }
    using Base::SetToolTip;
    void SetToolTip(std::string_view francais) { montrer(Cle::TIP, francais); }

protected:
    wxString lire(Cle cle) const override { return cle == Cle::TIP ? Base::GetToolTipText() : Base::GetLabel(); }
    void ecrire(Cle cle, const wxString& texte) override { cle == Cle::TIP ? Base::SetToolTip(texte) : Base::SetLabel(texte); }
    bool lit_les_raccourcis() const override { return !std::is_base_of_v<wxTopLevelWindow, Base>; }
};

/// The entries that a list shows and the French texts they stand for. Where two share a translation the second
/// stays in French, so that reading back is never ambiguous.
class Registre {
public:
    wxString montrer(const wxString& source);
    /// What is shown for a source; any other text as it is.
    wxString affiche(const wxString& source) const;
    wxString source(const wxString& affiche) const;
    void vider() { sources_.clear(); }
    /// Shows the texts of `n` places again, in the present language.
    void retraduire(int n, const std::function<wxString(int)>& lire, const std::function<void(int, const wxString&)>& ecrire);

private:
    std::map<wxString, wxString> sources_;  // by shown text
};

}  // namespace ui
