// The translated native widgets in their states.

#include "galerie/galerie.h"
#include "ui/outils/ecran.h"
#include "ui/outils/widgets.h"

using namespace ui;

namespace {

// The margin is on the right and bottom only, so neighbours stand one ECART apart, not two. A
// proportion of 0 keeps the widget's own width in a horizontal row; a larger one gives it that
// share of the free width.
void ajouter(wxSizer* rangee, wxWindow* widget, int proportion = 0) {
    rangee->Add(widget, proportion, wxALIGN_CENTER_VERTICAL | wxRIGHT | wxBOTTOM, ECART);
}

const galerie::Page TEXTES("Textes", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    // Widgets take their parent from g->GetContainingWindow() rather than page, because a sizer
    // can only lay out children of the window it belongs to.
    wxSizer* g = galerie::groupe(page, "Polices");
    // Only the first entry names std::pair: the type of the list is deduced from it and the bare
    // braces after it convert to that type. Each weight gets four sizes and one accented label, so
    // 4 rows of 5 texts.
    for (const auto& [poids, nom] :
         {std::pair{Poids::MEDIUM, "Moyen"}, {Poids::SEMIBOLD, "Courant"}, {Poids::BOLD, "Gras"}, {Poids::BLACK, "Noir"}}) {
        wxSizer* r = galerie::rangee(g);
        for (const int points : {9, 11, 14, 20}) ajouter(r, new StaticText(g->GetContainingWindow(), nom, font(points, poids)));
        ajouter(r, new StaticText(g->GetContainingWindow(), "Étiquette, 2 480 000 FCFA, çàéèêôù", font(11, poids)));
    }
    g = galerie::groupe(page, "Couleurs");
    wxSizer* r = galerie::rangee(g);
    // The pairs hold the addresses of the colours, which are read when each label is created.
    for (const auto& [couleur, nom] : {std::pair{&C::TEXT, "Texte"},
                                       {&C::TEXT2, "Secondaire"},
                                       {&C::ACCENT, "Accent"},
                                       {&C::SUCCESS_TEXT, "Réglée"},
                                       {&C::WARNING_TEXT, "Partiel"},
                                       {&C::DANGER_TEXT, "Impayée"},
                                       {&C::INFO_TEXT, "En attente"}})
        ajouter(r, new StaticText(g->GetContainingWindow(), nom, bold(11), *couleur));
    g = galerie::groupe(page, "Titres de section");
    // Added to the group itself and not through ajouter, so that wxEXPAND can stretch it over the
    // full width. Its action is empty.
    g->Add(new SectionHeader(g->GetContainingWindow(), "Adresses de livraison", "Ajouter", [] {}), 0, wxEXPAND);
    return page;
});

const galerie::Page BOUTONS("Boutons", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    // The builder captures nothing and gets its parent and row as arguments, so it can be run for
    // more than one row.
    galerie::par_allure(galerie::groupe(page, "Boutons"), [](wxWindow* p, wxSizer* r) {
        ajouter(r, new Button(p, "Annuler"));
        ajouter(r, new Button(p, "Enregistrer", {.habit = Habit::PRIMAIRE}));
        ajouter(r, new Button(p, "Supprimer", {.habit = Habit::DANGER}));
        ajouter(r, new Button(p, "Factures →", {.habit = Habit::DISCRET}));
        ajouter(r, new ToggleButton(p, "Par mois", true));
        ajouter(r, new ToggleButton(p, "Par an"));
    });
    galerie::par_allure(galerie::groupe(page, "Icônes"), [](wxWindow* p, wxSizer* r) {
        // Eight icons in the default habit, then three more buttons that pair an icon with the
        // other habits: 11 in the row.
        for (const auto& [icone, libelle] : {std::pair{"new", "Nouveau"},
                                             {"edit", "Modifier"},
                                             {"delete", "Supprimer"},
                                             {"print", "Imprimer"},
                                             {"refresh", "Actualiser"},
                                             {"export", "Exporter"},
                                             {"pdf", "Exporter PDF"},
                                             {"excel", "Exporter Excel"}})
            ajouter(r, new Button(p, libelle, {.icone = icone}));
        ajouter(r, new Button(p, "Nouveau", {.habit = Habit::PRIMAIRE, .icone = "new"}));
        ajouter(r, new Button(p, "Supprimer", {.habit = Habit::DANGER, .icone = "delete"}));
        ajouter(r, new Button(p, "Fermer", {.habit = Habit::DISCRET, .icone = "close"}));
    });
    galerie::par_allure(galerie::groupe(page, "Cases et choix exclusifs"), [](wxWindow* p, wxSizer* r) {
        ajouter(r, new CheckBox(p, "Actif", true));
        ajouter(r, new CheckBox(p, "Suivi par lot"));
        // wxRB_GROUP opens a new group and the radio buttons created after it without the flag
        // join it, so "Espèces" must be created before "Chèque". Without the flag the pair could
        // join an earlier group.
        auto* espece = new RadioButton(p, "Espèces", wxRB_GROUP);
        espece->SetValue(true);
        ajouter(r, espece);
        ajouter(r, new RadioButton(p, "Chèque"));
    });
    return page;
});

const galerie::Page CHAMPS("Champs", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    // The proportions are 1, 2, 1 and 1, so the filled field takes two fifths of the shared width.
    galerie::par_allure(galerie::groupe(page, "Textes"), [](wxWindow* p, wxSizer* r) {
        ajouter(r, new TextCtrl(p, "Raison sociale"), 1);
        auto* plein = new TextCtrl(p);
        plein->mettre("Établissements Kouassi & Fils");
        ajouter(r, plein, 2);
        auto* faux = new TextCtrl(p);
        faux->mettre("12 kg");
        // The error state is set by hand here; no check of the text leads to it.
        faux->mark_error(true);
        ajouter(r, faux, 1);
        ajouter(r, new SearchCtrl(p), 1);
    });
    galerie::par_allure(galerie::groupe(page, "Choix, nombres et dates"), [](wxWindow* p, wxSizer* r) {
        auto* choix = new Choice(p, {"Espèces", "Échéancier", "Virement"});
        // The choice is made by its label, which has to match an entry of the list above, accents
        // included.
        choix->mettre("Échéancier");
        ajouter(r, choix, 1);
        ajouter(r, new ComboBox(p, {"Abidjan", "Dakar"}, "Abidjan"), 1);
        ajouter(r, new SpinCtrl(p, 0, 100, 12), 1);
        ajouter(r, new DatePicker(p));
    });

    // This group is built once by hand, without par_allure, so the parent and the row have to be
    // made here.
    wxSizer* g = galerie::groupe(page, "Listes et notes");
    wxWindow* p = g->GetContainingWindow();
    auto* r = new wxBoxSizer(wxHORIZONTAL);
    g->Add(r, 0, wxEXPAND);
    // Puts a label above its widget. The widget takes the height left in its column, and the three
    // columns share the width equally. Capturing by reference is enough because champ is only
    // called before this function returns.
    const auto champ = [&](const char* libelle, wxWindow* widget) {
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        colonne->Add(new FieldLabel(p, libelle), 0, wxBOTTOM, 3);
        colonne->Add(widget, 1, wxEXPAND);
        r->Add(colonne, 1, wxEXPAND | wxRIGHT, ECART);
    };
    // wxTE_MULTILINE is what lets the line break in the text below show as two lines.
    auto* notes = new TextCtrl(p, "", wxTE_MULTILINE);
    notes->mettre("Livrer le matin.\nAppeler Awa avant de passer : le portail est fermé.");
    champ("Notes", notes);
    auto* liste = new ListBox(p, {"Dépôt central", "Écoles", "À livrer"});
    // Positions count from 0, so this selects "Écoles"; in the same way Check(1) below ticks
    // "Achats".
    liste->SetSelection(1);
    champ("Dépôts", liste);
    auto* coches = new CheckListBox(p, {"Ventes", "Achats", "Stock"});
    coches->Check(1);
    champ("Modules", coches);
    return page;
});

}  // namespace
