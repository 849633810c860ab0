/*
 * Gives native widgets the charter's look, with one branch for GTK and one for toolkits that are
 * neither GTK nor Windows. On GTK, installer_apparence first changes the toolkit as a whole:
 * language, widget classes, settings and style sheet. Later calls mostly add or remove style
 * classes on single widgets, or reach native parts that wxWidgets leaves alone. In the other
 * branch the same functions set colours and fonts, or do nothing.
 */
#include "ui/outils/apparence.h"

#include "base/fichiers.h"
#include "config/chemins.h"
#include "ui/outils/echelle.h"
#include "ui/outils/ecran.h"
#include "ui/outils/theme.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/anybutton.h>
#include <wx/checklst.h>
#include <wx/combobox.h>
#include <wx/menu.h>
#include <wx/stattext.h>
#include <wx/toplevel.h>

#ifdef __WXGTK__
#include <gtk/gtk.h>
#include <clocale>
#include <cstring>
#endif

namespace ui {

#ifdef __WXGTK__

static const Journal LOG("ui.outils.apparence");

// Puts the program's colours ahead of gtk.css, which can then use them by name. A colour of 10,
// 20, 30 named "fond" becomes "@define-color fond rgb(10,20,30);". If the file can't be read, the
// definitions stand alone.
static std::string feuille_de_style() {
    std::string css;
    for (const auto& [nom, c] : {std::pair{"fond", vn_theme::BG},
                                 {"fond_fort", vn_theme::BG_STRONG},
                                 {"surface", vn_theme::SURFACE},
                                 {"texte", vn_theme::TEXT},
                                 {"texte2", vn_theme::TEXT_MUTED},
                                 {"muet", vn_theme::ICON_MUTED},
                                 {"trait", vn_theme::LINE},
                                 {"contour", vn_theme::PLACEHOLDER},
                                 {"accent", vn_theme::BLUE},
                                 {"accent_fonce", vn_theme::BLUE_DARK},
                                 {"choisi", vn_theme::SELECTED_BG},
                                 {"danger", vn_theme::DANGER},
                                 {"danger_fond", tag(vn_theme::Etat::DANGER).fond},
                                 {"danger_texte", tag(vn_theme::Etat::DANGER).texte}}) {
        css.append("@define-color ").append(nom).append(" rgb(").append(std::to_string(c.r)).append(",");
        css.append(std::to_string(c.v)).append(",").append(std::to_string(c.b)).append(");\n");
    }
    return css + fichiers::lire(resource_path("assets/interface/gtk.css")).value_or("");
}

/// What GTK draws by itself, such as the windows that choose files, speaks as the program does, on any desktop.
static void traduire_gtk() {
    // gettext looks at LANGUAGE before the locale, and TRUE replaces what the desktop had put
    // there. Without a translation in use, GTK speaks French like the texts in the code.
    g_setenv("LANGUAGE", langues::est_traduite() ? langues::langue().c_str() : "fr", TRUE);
    std::setlocale(LC_MESSAGES, "C.UTF-8");                    // any but "C" is translated, in the language above
    if (MB_CUR_MAX == 1) std::setlocale(LC_CTYPE, "C.UTF-8");  // and keeps its accents
}

/// GTK writes the sizes of files with the decimal sign of the C locale, which numbers need elsewhere.
static void ecrire_la_virgule(GtkCellRenderer* cellule, GParamSpec*, void*) {
    gchar* texte = nullptr;
    g_object_get(cellule, "text", &texte, nullptr);
    // "1.5 MB" becomes "1,5 MB". Setting the text announces a change again and leads back here;
    // that ends as soon as no point is left.
    if (gchar* point = texte ? std::strchr(texte, '.') : nullptr) {
        *point = ',';
        g_object_set(cellule, "text", texte, nullptr);
    }
    g_free(texte);
}
// Walks down to the tree views, through the inner children that forall reaches too, and listens to
// the cells of the size column.
static void chercher_les_tailles(GtkWidget* widget, void*) {
    if (!GTK_IS_TREE_VIEW(widget)) {
        if (GTK_IS_CONTAINER(widget)) gtk_container_forall(GTK_CONTAINER(widget), chercher_les_tailles, nullptr);
        return;
    }
    GList* colonnes = gtk_tree_view_get_columns(GTK_TREE_VIEW(widget));
    for (GList* c = colonnes; c; c = c->next) {
        // The heading is compared with GTK's own translation of it, so the column is found in
        // whatever language the window speaks. A result other than 0 means another column.
        if (g_strcmp0(gtk_tree_view_column_get_title(GTK_TREE_VIEW_COLUMN(c->data)), g_dgettext("gtk30", R"(Size)"))) continue;
        GList* cellules = gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(c->data));
        for (GList* cellule = cellules; cellule; cellule = cellule->next)
            g_signal_connect(cellule->data, "notify::text", G_CALLBACK(ecrire_la_virgule), nullptr);
        // Only the list is ours to free; the cells belong to their column.
        g_list_free(cellules);
    }
    g_list_free(colonnes);
}
/// GTK gives the window that chooses files the size it likes: on a small screen its buttons would lie below the edge.
static void corriger_les_fichiers() {
    // The original function is kept before ours takes its place. Being static, it is read once, so
    // a second call would not pick up our own function and loop. The class reference is never
    // given back, which keeps the changed class alive.
    static const auto montrer = GTK_WIDGET_CLASS(g_type_class_ref(GTK_TYPE_FILE_CHOOSER_DIALOG))->realize;
    GTK_WIDGET_CLASS(g_type_class_ref(GTK_TYPE_FILE_CHOOSER_DIALOG))->realize = [](GtkWidget* boite) {
        constexpr int CADRE = 40;  // the title bar that the desktop adds
        const wxSize place = ecran::zone_pour().GetSize();
        // A work area of 1366 x 768 gives at most 1346 x 728. The bounds are set before the
        // original function makes the native window.
        GdkGeometry bornes{.max_width = place.x - CADRE / 2, .max_height = place.y - CADRE};
        gtk_window_set_geometry_hints(GTK_WINDOW(boite), nullptr, &bornes, GDK_HINT_MAX_SIZE);
        montrer(boite);
        // The translation of "1,5" tells the decimal sign of the language: its second character is
        // a comma or something else.
        if (tr("1,5")[1] == ',') chercher_les_tailles(boite, nullptr);
    };
}

// Sets the direction on a widget and all below it. A submenu is no child of its item, so it is
// asked for separately. `sens` is read only during the call and may point to a local variable.
static void diriger(GtkWidget* widget, void* sens) {
    gtk_widget_set_direction(widget, *static_cast<GtkTextDirection*>(sens));
    if (GTK_IS_CONTAINER(widget)) gtk_container_forall(GTK_CONTAINER(widget), diriger, sens);
    if (GtkWidget* menu = GTK_IS_MENU_ITEM(widget) ? gtk_menu_item_get_submenu(GTK_MENU_ITEM(widget)) : nullptr)
        diriger(menu, sens);
}

/// The list that falls from a field is a window of its own, and goes its way.
static void orienter_les_choix() {
    static const auto montrer = GTK_WIDGET_CLASS(g_type_class_ref(GTK_TYPE_COMBO_BOX))->map;
    // The plus sign makes a plain function pointer, which a GTK class needs; `montrer` is static
    // and so takes no capture.
    const auto orienter_le_choix = +[](GtkWidget* champ) {
        montrer(champ);
        GtkTextDirection sens = gtk_widget_get_direction(champ);
        // The list is reached through its accessible object, and then its toplevel, as it lies
        // outside the field's own children. Where there is none, the direction stays as it was.
        AtkObject* liste = gtk_combo_box_get_popup_accessible(GTK_COMBO_BOX(champ));
        GtkWidget* widget = liste && GTK_IS_ACCESSIBLE(liste) ? gtk_accessible_get_widget(GTK_ACCESSIBLE(liste)) : nullptr;
        if (widget) diriger(gtk_widget_get_toplevel(widget), &sens);
    };
    // A derived class takes a copy of its parent's functions when it is set up, so both types are
    // changed.
    for (const GType type : {GTK_TYPE_COMBO_BOX, GTK_TYPE_COMBO_BOX_TEXT})
        GTK_WIDGET_CLASS(g_type_class_ref(type))->map = orienter_le_choix;
}

// GTK must be initialised by now: the default settings and the default screen are used below.
void installer_apparence() {
    gtk_widget_set_default_direction(GTK_TEXT_DIR_LTR);  // whatever the desktop's language; windows say their own
    orienter_les_choix();
    traduire_gtk();
    // GTK's own texts follow when the user changes the language.
    langues::abonner([](const std::string&) { traduire_gtk(); });
    corriger_les_fichiers();
    // What the program sets wins over the desktop's settings, except over this variable.
    g_unsetenv("GTK_THEME");
    // FALSE keeps a value that the station has already set.
    g_setenv("GTK_OVERLAY_SCROLLING", "0", FALSE);  // bars beside their content, not over it
    g_object_set(gtk_settings_get_default(), "gtk-theme-name", "Adwaita", "gtk-application-prefer-dark-theme", FALSE,
                 "gtk-font-name", "Lato Semi-Bold 10", nullptr);

    // Buttons answer the keyboard at once: GTK would first show them pressed for a quarter of a second.
    GTK_BUTTON_CLASS(g_type_class_ref(GTK_TYPE_BUTTON))->activate = gtk_button_clicked;

    // The wheel scrolls the page: over a closed choice or a number it would change what nobody looks at.
    for (const GType type : {GTK_TYPE_COMBO_BOX, GTK_TYPE_COMBO_BOX_TEXT, GTK_TYPE_SPIN_BUTTON})
        GTK_WIDGET_CLASS(g_type_class_ref(type))->scroll_event = nullptr;

    GtkCssProvider* feuille = gtk_css_provider_new();
    GError* erreur = nullptr;
    // An error in the sheet is only logged, and the provider is still added.
    if (!gtk_css_provider_load_from_data(feuille, feuille_de_style().c_str(), -1, &erreur)) {
        LOG.avertir("Feuille de style : %s", {erreur->message});
        g_error_free(erreur);
    }
    // Just below what the toolkit sets on single widgets, so that SetBackgroundColour and SetFont still count.
    gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(feuille),
                                              GTK_STYLE_PROVIDER_PRIORITY_APPLICATION - 1);
    // The screen holds a reference of its own.
    g_object_unref(feuille);
}

// Adding a class that is there, or removing one that isn't, changes nothing, so callers may repeat
// themselves.
static void classe(wxWindow* fenetre, const char* nom, bool presente) {
    GtkStyleContext* contexte = gtk_widget_get_style_context(static_cast<GtkWidget*>(fenetre->GetHandle()));
    (presente ? gtk_style_context_add_class : gtk_style_context_remove_class)(contexte, nom);
}

// Each class is stated either way, so a button can change its Habit without keeping traces of the
// last: from PRIMAIRE to BARRE it loses "primaire" and gains both "discret" and "barre".
void habiller(wxAnyButton* bouton, Habit habit) {
    classe(bouton, "texte", !bouton->HasFlag(wxBU_NOTEXT));
    classe(bouton, "icone", bouton->HasFlag(wxBU_NOTEXT));
    classe(bouton, "primaire", habit == Habit::PRIMAIRE);
    classe(bouton, "danger", habit == Habit::DANGER);
    classe(bouton, "discret", habit == Habit::DISCRET || habit == Habit::BARRE);
    classe(bouton, "barre", habit == Habit::BARRE);
}

// The field must have its minimum height already, since the button copies it here.
void accoler(wxWindow* champ, wxWindow* bouton) {
    classe(champ, "debut", true);
    classe(bouton, "fin", true);
    bouton->SetMinSize({bouton->GetMinSize().x, champ->GetMinSize().y});  // one frame around both, however large the text
}

void retrait(wxWindow* champ, int pixels) {
    // The toolkit takes the margins away with a style of this one widget; only another such style gives them back.
    GtkCssProvider* style = gtk_css_provider_new();
    // 6 pixels give "entry { padding: 0 6px; }": nothing above and below, 6 on either side.
    const std::string css = "entry { padding: 0 " + std::to_string(pixels) + "px; }";
    gtk_css_provider_load_from_data(style, css.c_str(), -1, nullptr);
    gtk_style_context_add_provider(gtk_widget_get_style_context(static_cast<GtkWidget*>(champ->GetHandle())),
                                   GTK_STYLE_PROVIDER(style), GTK_STYLE_PROVIDER_PRIORITY_USER);
    g_object_unref(style);
}

// The label may lie deeper in the button, beside a picture, hence the search through the children.
static void centrer(GtkWidget* widget, void*) {
    if (GTK_IS_LABEL(widget)) gtk_label_set_justify(GTK_LABEL(widget), GTK_JUSTIFY_CENTER);
    if (GTK_IS_CONTAINER(widget)) gtk_container_forall(GTK_CONTAINER(widget), centrer, nullptr);
}

void centrer_les_lignes(wxAnyButton* bouton) {
    centrer(static_cast<GtkWidget*>(bouton->GetHandle()), nullptr);
}

// The arrow of a choice is a toggle button inside it. Without focus it is passed over by Tab and
// still answers the mouse.
static void fermer_au_clavier(GtkWidget* widget, void*) {
    if (GTK_IS_TOGGLE_BUTTON(widget)) gtk_widget_set_can_focus(widget, FALSE);
    if (GTK_IS_CONTAINER(widget)) gtk_container_forall(GTK_CONTAINER(widget), fermer_au_clavier, nullptr);
}

void orienter(wxWindow* widget) {
    GtkTextDirection sens = widget->GetLayoutDirection() == wxLayout_RightToLeft ? GTK_TEXT_DIR_RTL : GTK_TEXT_DIR_LTR;
    diriger(static_cast<GtkWidget*>(widget->GetHandle()), &sens);
}

void un_seul_arret(wxComboBox* champ) {
    fermer_au_clavier(static_cast<GtkWidget*>(champ->GetHandle()), nullptr);
}

// Keys go to the window of the field, which hands them to its focused widget; returning true keeps
// the popup from using them as well. Other events pass through. The field must outlive the popup,
// as the signal holds its handle without a reference.
void garder_clavier(wxWindow* popup, wxWindow* champ) {
    const auto renvoyer = +[](GtkWidget*, GdkEvent* e, GtkWidget* saisie) -> gboolean {
        if (e->type != GDK_KEY_PRESS && e->type != GDK_KEY_RELEASE) return false;
        gtk_widget_event(gtk_widget_get_toplevel(saisie), e);
        return true;
    };
    g_signal_connect(popup->GetHandle(), "event", G_CALLBACK(renvoyer), champ->GetHandle());
}

void repondre_toujours(wxTopLevelWindow* fenetre) {
    GtkWindowGroup* groupe = gtk_window_group_new();  // a modal dialog takes the mouse from its own group only
    gtk_window_group_add_window(groupe, GTK_WINDOW(fenetre->GetHandle()));
    // The window keeps the group alive from here on.
    g_object_unref(groupe);
}

// Raising the native window leaves the focus alone. Before the window is realized there is none,
// and nothing happens.
void passer_devant(wxTopLevelWindow* fenetre) {
    if (GdkWindow* native = gtk_widget_get_window(fenetre->GetHandle())) gdk_window_raise(native);
}

void tenir_dans_l_ecran(wxMenuBar* menus) {
    int largeur = 0;
    // The first result is the least width that the bar accepts: 1400 on a display of 1366 adds the
    // class "serree".
    gtk_widget_get_preferred_width(static_cast<GtkWidget*>(menus->GetHandle()), &largeur, nullptr);
    classe(menus, "serree", largeur > wxGetDisplaySize().x);
}

// Lays the text out and counts the characters for which no font has a glyph. The length is passed
// along, since a string_view need not end in a zero.
bool sait_ecrire(std::string_view texte) {
    PangoContext* contexte = gdk_pango_context_get();
    PangoLayout* ligne = pango_layout_new(contexte);
    pango_layout_set_text(ligne, texte.data(), static_cast<int>(texte.size()));
    const bool oui = pango_layout_get_unknown_glyphs_count(ligne) == 0;
    g_object_unref(ligne);
    g_object_unref(contexte);
    return oui;
}

// Waits for the pending events, then asks GTK to measure the window again.
void remesurer(wxTopLevelWindow* fenetre) {
    fenetre->CallAfter([fenetre] { gtk_widget_queue_resize(static_cast<GtkWidget*>(fenetre->GetHandle())); });
}

// Realizing the focused widget gives it its native window early; without a focused widget nothing
// is done.
void ecouter_deja(wxTopLevelWindow* fenetre) {
    if (GtkWidget* champ = gtk_window_get_focus(GTK_WINDOW(fenetre->GetHandle()))) gtk_widget_realize(champ);
}

void peindre_deja(wxTopLevelWindow*) {}

void assombrir(wxWindow* fenetre) {
    classe(fenetre, "sombre", true);
}

// Each line gets 1.2 times its height, so 20 pixels become 24. The list takes over the attribute,
// and the label keeps its own reference to the list.
void aerer(wxStaticText* texte) {
    PangoAttrList* attributs = pango_attr_list_new();
    pango_attr_list_insert(attributs, pango_attr_line_height_new(1.2));
    gtk_label_set_attributes(GTK_LABEL(static_cast<GtkWidget*>(texte->GetHandle())), attributs);
    pango_attr_list_unref(attributs);
}

// The handle is the scrolled frame, the tree view its child, and column 0 holds the boxes.
void aerer(wxCheckListBox* liste) {
    GtkWidget* vue = gtk_bin_get_child(GTK_BIN(static_cast<GtkWidget*>(liste->GetHandle())));
    gtk_tree_view_column_set_fixed_width(gtk_tree_view_get_column(GTK_TREE_VIEW(vue), 0), ui::a_l_echelle(liste, 34));
}

void habiller(wxTopLevelWindow*) {}
void encadrer(wxWindow*) {}
// No frame is drawn from here, so the size comes back unchanged.
wxSize avec_cadre(const wxWindow*, wxSize taille) {
    return taille;
}
void aerer(wxListCtrl*) {}
void oublier_la_touche() {}

// A class apart from "fige", so a field can carry both marks at once.
void marquer_erreur(wxWindow* champ, bool erreur) {
    classe(champ, "erreur", erreur);
}

void marquer_fige(wxWindow* champ, bool fige) {
    classe(champ, "fige", fige);
}

#elif !defined(__WXMSW__)

void installer_apparence() {}

// No style sheet here: each Habit is a pair of colours, background then text, set on the widget
// itself.
void habiller(wxAnyButton* bouton, Habit habit) {
    const auto colorer = [bouton](const wxColour& fond, const wxColour& texte) {
        bouton->SetBackgroundColour(fond);
        bouton->SetForegroundColour(texte);
    };
    switch (habit) {
        case Habit::SECONDAIRE: return colorer(C::SURFACE_ALT, C::TEXT2);
        case Habit::PRIMAIRE: return colorer(C::ACCENT, C::WHITE);
        case Habit::DANGER: return colorer(C::DANGER_LIGHT, C::DANGER_TEXT);
        case Habit::DISCRET: return colorer(C::SURFACE, C::ACCENT);
        case Habit::BARRE: return colorer(C::TOOLBAR_BG, C::TOOLBAR_TEXT);
    }
}

// These adjustments concern native parts of other desktops; the empty bodies let callers do
// without a platform test.
void accoler(wxWindow*, wxWindow*) {}
void retrait(wxWindow*, int) {}
void centrer_les_lignes(wxAnyButton*) {}
void un_seul_arret(wxComboBox*) {}
void orienter(wxWindow*) {}
void garder_clavier(wxWindow*, wxWindow*) {}
void ecouter_deja(wxTopLevelWindow*) {}
void repondre_toujours(wxTopLevelWindow*) {}
// The qualified call goes to the base version and skips what the class of the window itself does
// on Raise.
void passer_devant(wxTopLevelWindow* fenetre) {
    fenetre->wxWindow::Raise();
}
void habiller(wxTopLevelWindow* fenetre) {
    fenetre->SetFont(font(10));
}
void encadrer(wxWindow*) {}
wxSize avec_cadre(const wxWindow*, wxSize taille) {
    return taille;
}
void oublier_la_touche() {}
void aerer(wxListCtrl*) {}
void remesurer(wxTopLevelWindow*) {}
void tenir_dans_l_ecran(wxMenuBar*) {}
// Nothing is measured here: each text counts as writable.
bool sait_ecrire(std::string_view) {
    return true;
}
void assombrir(wxWindow*) {}
void peindre_deja(wxTopLevelWindow*) {}
void aerer(wxStaticText*) {}
void aerer(wxCheckListBox*) {}

// Right again means C::SURFACE, whatever the colour was before. Refresh makes the new background
// show.
void marquer_erreur(wxWindow* champ, bool erreur) {
    champ->SetBackgroundColour(erreur ? C::DANGER_LIGHT : C::SURFACE);
    champ->Refresh();
}

void marquer_fige(wxWindow* champ, bool fige) {
    champ->SetBackgroundColour(fige ? C::BG : C::SURFACE);
    champ->Refresh();
}

#endif

}  // namespace ui
