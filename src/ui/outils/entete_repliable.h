#pragma once
// The head of an entry window (party, dates, status) folds to leave its height to the lines, by a click or Ctrl+Shift+E.
// Folded, its bar shows a summary of one line. The state is remembered per kind of window.

#include <wx/weakref.h>
#include <wx/window.h>
#include <functional>
#include <set>
#include <string>
#include <vector>

class wxSizer;

namespace ui {

class Button;
class StaticText;

/// An event handler only so that the key it follows is let go of with it.
class EnteteRepliable : private wxEvtHandler {
public:
    struct Options {
        std::string cle;                                   // the kind of window, in the station's preferences
        std::function<std::vector<std::string>()> resume;  // its parts, the first matters most
        std::string libelle = "En-tête";
        wxWindow* parent_barre = nullptr;  // the title band that holds the bar, when it is not the parent
        int largeur_resume = 0;            // the most that the summary takes there
    };
    /// `bloc` holds the head's widgets. Belongs to the window, as a member.
    EnteteRepliable(wxWindow* parent, wxSizer* bloc, Options options);

    /// To be added above the block, or into the title band.
    wxWindow* barre() const { return barre_; }
    bool replie() const { return replie_; }

    /// The remembered state; a new piece is always open. Called once the window is built.
    void appliquer(bool nouvelle = false);
    void basculer();
    /// For this window alone, as when its lines have no room.
    void replier() { mettre(true, false); }
    /// So that an error on a field of the head can be seen.
    void deplier();
    /// Reads the summary again.
    void maj_resume();
    /// A button outside the block that serves the head alone: it leaves its room to the summary.
    void plier_aussi(wxWindow* bouton) { bouton_du_bloc_ = bouton; }

private:
    void mettre(bool replie, bool retenir);
    void sur_touche(wxKeyEvent& e);
    void ecrire_resume();

    wxWindow* parent_;
    wxSizer* bloc_;
    Options options_;
    wxWindow* barre_;
    Button* bouton_;
    StaticText* resume_;
    wxWindow* bouton_du_bloc_ = nullptr;
    std::vector<std::string> parties_;
    bool replie_ = false;
    std::set<wxWindow*> cachees_;  // by the window itself, before the folding
};

}  // namespace ui
