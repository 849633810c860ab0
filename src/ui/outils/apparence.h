#pragma once
// Native widgets in the charter's look, alike on every desktop: a dark or fancy theme of the station changes
// nothing. On GTK a style sheet, `assets/interface/gtk.css`, gives colours, shapes and states; on Windows
// `apparence_windows.cpp` draws the same; elsewhere the toolkit's look stays and takes our colours and fonts.

#include <wx/gdicmn.h>
#include <functional>
#include <string_view>

class wxAnyButton;
class wxCheckListBox;
class wxComboBox;
class wxMenuBar;
class wxListCtrl;
class wxStaticText;
class wxString;
class wxTopLevelWindow;
class wxWindow;

namespace ui {

/// Called once, after the fonts are loaded and before the first window.
void installer_apparence();

enum class Habit {
    SECONDAIRE,
    PRIMAIRE,  // the one action that a screen is for
    DANGER,    // deletes or cancels something for good
    DISCRET,   // a link: text alone until the mouse is over it
    BARRE,     // the same in the colour of texts, in a row of many
};
void habiller(wxAnyButton* bouton, Habit habit);
/// Gives a window the charter's font, which what stands in it takes over; the style sheet does it where there is one.
void habiller(wxTopLevelWindow* fenetre);

#ifdef __WXMSW__
/// Draws a button where Windows asks for it; gives the size that it needs.
bool dessiner(wxAnyButton* bouton, void* demande);
wxSize mesurer(const wxAnyButton* bouton);
/// Headings aren't widgets of the toolkit here: `ListCtrl::expliquer_les_titres`.
void expliquer_les_titres(wxListCtrl* table, std::function<wxString(int place)> texte);
void titres_sur(wxListCtrl* table, int lignes);

template <class Bouton>
class Habille : public Bouton {
protected:
    using Bouton::Bouton;
    bool MSWOnDraw(WXDRAWITEMSTRUCT* demande) override { return dessiner(this, demande); }
    wxSize DoGetBestSize() const override { return mesurer(this); }
};
#else
template <class Bouton>
using Habille = Bouton;  // the desktop's style sheet does it
#endif

/// Draws the frame of a field, or of a choice, where the style sheet doesn't.
void encadrer(wxWindow* champ);
/// The room that it takes with this frame; `taille` is what the desktop asks for.
wxSize avec_cadre(const wxWindow* champ, wxSize taille);

/// Joins a field and the button that follows it into one piece.
void accoler(wxWindow* champ, wxWindow* bouton);

/// Sets the text of a field away from its sides, in the cells of a grid.
void retrait(wxWindow* champ, int pixels);

/// Of a button whose text has several, which the toolkit writes anew with each picture.
void centrer_les_lignes(wxAnyButton* bouton);

/// Makes a field with entries one stop of the Tab key, where the desktop gives its arrow another.
void un_seul_arret(wxComboBox* champ);

/// Turns the inside of a widget made of several native ones, a bar of menus too; the toolkit turns its outside alone.
void orienter(wxWindow* widget);

/// While a popup is open under a field, what is typed goes on to the field.
void garder_clavier(wxWindow* popup, wxWindow* champ);

/// Keeps what is typed while a window is still coming to the screen, for the widget that has its keyboard.
void ecouter_deja(wxTopLevelWindow* fenetre);

/// Lets a window answer the mouse and the keyboard while a modal dialog is open.
void repondre_toujours(wxTopLevelWindow* fenetre);

/// Brings a window forward, and leaves the keyboard where it is.
void passer_devant(wxTopLevelWindow* fenetre);

/// A bar of menus can't be narrower than its titles, nor a window than its menus: on a small screen with large letters they
/// stand closer.
void tenir_dans_l_ecran(wxMenuBar* menus);

/// This computer has the letters of a text.
bool sait_ecrire(std::string_view texte);

/// Lays a window out anew once it has another menu bar: children made afterwards would stay one pixel wide.
void remesurer(wxTopLevelWindow* fenetre);

/// Scroll bars for a navy window.
void assombrir(wxWindow* fenetre);

/// Gives the lines of a text their room: the face's own metrics leave none for the accent of a capital.
void aerer(wxStaticText* texte);
/// Gives the boxes of a list the margins that rows have.
void aerer(wxCheckListBox* liste);
/// Gives the headings of a table the height of its rows.
void aerer(wxListCtrl* table);

/// A dialog that a key opens never hears that key: it would be answered before anybody read it.
void oublier_la_touche();

/// Draws at once what waits for it in a window. Windows leaves that for when nothing else is to be done: who goes on in idle time
/// would never let it.
void peindre_deja(wxTopLevelWindow* fenetre);

/// Marks a field as wrong, or as right again.
void marquer_erreur(wxWindow* champ, bool erreur);
/// Marks one that is only read.
void marquer_fige(wxWindow* champ, bool fige);

}  // namespace ui
