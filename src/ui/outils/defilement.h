#pragma once
// How a dialog that does not fit its screen is made to fit: pages and bodies scroll, rows of fields are stacked,
// columns are narrowed. It works on any layout made of sizers and never touches the data. Used by `ecran.h`.

#include <wx/gdicmn.h>

class wxTopLevelWindow;
class wxWindow;

namespace defilement {

/// Makes the pages of the dialog's notebooks scroll where they are too large for a dialog of this size.
void adapter_onglets(wxTopLevelWindow* dialogue, wxSize taille);

/// Moves the body of the dialog into a scrolling zone when its content needs more than this size; the head and the
/// row of buttons at the foot stay in place. True when the layout was changed.
bool ajouter(wxTopLevelWindow* dialogue, wxSize taille);

/// Widens the dialog, up to `largeur_max`, until no scroll bar covers a field. Gives its width.
int elargir_pour_barres(wxTopLevelWindow* dialogue, int largeur_max);
/// The width that scrolling zones and tables still miss, 0 when none.
int manque_largeur(wxTopLevelWindow* dialogue);

/// The last resort at the screen's width: wraps labels, narrows fields, and stacks the rows that still do not fit.
void replier_largeur(wxWindow* fenetre, int largeur);
/// The same for a page that is made once its window was fitted to the screen without it.
void replier_page(wxWindow* page);
/// Forms scroll vertically only, but for windows marked `ecran::DefilementLibre`.
void vertical_seul(wxWindow* fenetre);
/// Narrows the columns of lists and grids to what is visible.
void ajuster_colonnes(wxWindow* fenetre);

/// Gives the hidden pages of notebooks the size of the shown one, so that they can be measured.
void mettre_en_page_onglets_caches(wxWindow* fenetre);

}  // namespace defilement
