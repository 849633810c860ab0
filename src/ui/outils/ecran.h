#pragma once
// Every window fits the screen that shows it. `ui::Dialog` calls `borner_dialog` just before it appears: its size
// and place come within the usable area, its body scrolls when it is too tall, and rows of fields are stacked when
// it is too wide. No dialog has to care; one of many pages may choose its size with `dimensionner`.

#include "ui/outils/echelle.h"

#include <wx/gdicmn.h>
#include <wx/scrolwin.h>
#include <functional>

class wxDialog;
class wxTopLevelWindow;

namespace ecran {

/// Marks a dialog that arranges its own scrolling.
struct SansDefilementAuto {
    virtual ~SansDefilementAuto() = default;
};
/// Marks a scrolled window that scrolls both ways.
struct DefilementLibre {
    virtual ~DefilementLibre() = default;
};

/// Follows changes of the displays: shown dialogs are bounded again. Called once, before the first window.
void initialiser();

/// The area that the system leaves on the display of a window; on the main display without one.
wxRect zone_pour(const wxWindow* fenetre = nullptr);
/// The part of it in which a window fits whole, its title bar included.
wxRect zone_utile(const wxTopLevelWindow* fenetre);

/// Where a window stands. Of a widget that is read from right to left, the toolkit gives the right edge for the left one.
wxRect place_de(const wxWindow* fenetre);
/// Where something of this size opens under a field, or over it where the screen ends; their sides stay in line.
wxPoint sous_le_champ(const wxWindow* champ, wxSize taille);

/// Sizes a dialog whose pages scroll: what is asked, or what the screen has. Called at the end of its constructor.
void dimensionner(wxDialog* dialogue, wxSize voulue, wxSize minimum = {640, 460});

void borner_dialog(wxDialog* dialogue);
/// Frames are only brought to a size and place that the screen has.
void borner_fenetre(wxTopLevelWindow* fenetre);

/// A zone that scrolls vertically, with a classic bar beside its content. It follows the widget that has the focus.
class ZoneDefilante : public ui::AEchelle<wxScrolledWindow> {
public:
    explicit ZoneDefilante(wxWindow* parent);

private:
    /// The toolkit's own way loses widgets that stand in a panel of the zone.
    bool ShouldScrollToChildOnFocus(wxWindow*) override { return false; }
    void montrer(const wxWindow* widget);
};
/// A scrolling page for a notebook, and its content, created as its child.
ZoneDefilante* page_defilante(wxWindow* classeur);
ZoneDefilante* garnir_page(ZoneDefilante* page, wxWindow* contenu);

/// `rappel` is called for every modal dialog, once its modal run has begun.
void a_chaque_modale(std::function<void(wxDialog*)> rappel);
/// Told when a modal dialog of the program opens, with its title, and when it has closed.
struct SuiviModales {
    std::function<void(const std::string&)> ouverte;
    std::function<void()> fermee;
};
void suivre_modales(SuiviModales suivi);

/// What `ui::Dialog::ShowModal` wraps around the modal run.
int modale(wxDialog* dialogue, const std::function<int()>& executer);

}  // namespace ecran
