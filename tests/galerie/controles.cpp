// The translated native widgets in their states.

#include "galerie/galerie.h"
#include "ui/outils/ecran.h"
#include "ui/outils/widgets.h"

using namespace ui;

namespace {

wxWindow* parent_de(wxSizer* sizer) {
    return sizer->GetContainingWindow();
}

wxSizer* rangee(wxSizer* groupe) {
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    groupe->Add(sizer, 0, wxEXPAND | wxBOTTOM, ECART);
    return sizer;
}

void ajouter(wxSizer* rangee, wxWindow* widget, bool actif = true) {
    widget->Enable(actif);
    rangee->Add(widget, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, ECART);
}

const galerie::Page TEXTES("Textes", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    wxSizer* g = galerie::groupe(page, "Polices");
    wxWindow* p = parent_de(g);
    for (const auto& [poids, nom] : {std::pair{Poids::MEDIUM, "Moyen"}, {Poids::SEMIBOLD, "Courant"}, {Poids::BOLD, "Gras"}, {Poids::BLACK, "Noir"}}) {
        wxSizer* r = rangee(g);
        for (const int points : {9, 11, 14, 20}) ajouter(r, new StaticText(p, nom, font(points, poids)));
        ajouter(r, new StaticText(p, "Étiquette, 2 480 000 FCFA, çàéèêôù", font(11, poids)));
    }
    g = galerie::groupe(page, "Couleurs");
    p = parent_de(g);
    wxSizer* r = rangee(g);
    for (const auto& [couleur, nom] : {std::pair{&C::TEXT, "Texte"}, {&C::TEXT2, "Secondaire"}, {&C::ACCENT, "Accent"}, {&C::SUCCESS_TEXT, "Réglée"},
                                       {&C::WARNING_TEXT, "Partiel"}, {&C::DANGER_TEXT, "Impayée"}, {&C::INFO_TEXT, "En attente"}})
        ajouter(r, new StaticText(p, nom, bold(11), *couleur));
    return page;
});

const galerie::Page BOUTONS("Boutons", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    wxSizer* g = galerie::groupe(page, "Boutons");
    wxWindow* p = parent_de(g);
    for (const bool actif : {true, false}) {
        wxSizer* r = rangee(g);
        ajouter(r, new Button(p, "Annuler"), actif);
        ajouter(r, new Button(p, "Enregistrer", {.habit = Habit::PRIMAIRE}), actif);
        ajouter(r, new Button(p, "Supprimer", {.habit = Habit::DANGER}), actif);
        ajouter(r, new Button(p, "Factures →", {.habit = Habit::DISCRET}), actif);
        ajouter(r, new ToggleButton(p, "Afficher", true), actif);
        ajouter(r, new ToggleButton(p, "Masquer"), actif);
        for (const char* icone : {"new", "edit", "delete", "print", "refresh", "export", "pdf", "excel"})
            ajouter(r, new Button(p, "Nouveau", {.icone = icone}), actif);
    }
    g = galerie::groupe(page, "Cases et choix exclusifs");
    p = parent_de(g);
    for (const bool actif : {true, false}) {
        wxSizer* r = rangee(g);
        ajouter(r, new CheckBox(p, "Actif", true), actif);
        ajouter(r, new CheckBox(p, "Suivi par lot"), actif);
        ajouter(r, new RadioButton(p, "Espèces", wxRB_GROUP), actif);
        ajouter(r, new RadioButton(p, "Chèque"), actif);
    }
    return page;
});

const galerie::Page CHAMPS("Champs", [](wxWindow* classeur) -> wxWindow* {
    auto* page = ecran::page_defilante(classeur);
    wxSizer* g = galerie::groupe(page, "Saisie");
    wxWindow* p = parent_de(g);
    const auto champ = [&](wxSizer* r, const char* libelle, wxWindow* widget, bool actif = true, bool obligatoire = false) {
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        colonne->Add(new FieldLabel(p, libelle, obligatoire), 0, wxBOTTOM, 3);
        colonne->Add(widget, 0, wxEXPAND);
        widget->Enable(actif);
        r->Add(colonne, 1, wxRIGHT, ECART);
    };
    for (const bool actif : {true, false}) {
        wxSizer* r = rangee(g);
        champ(r, "Nom du client", new TextCtrl(p, "Raison sociale"), actif, true);
        auto* plein = new TextCtrl(p);
        plein->mettre("Établissements Kouassi & Fils");
        champ(r, "Adresse", plein, actif);
        auto* faux = new TextCtrl(p);
        faux->mettre("abc");
        faux->mark_error(true);
        champ(r, "Montant", faux, actif);
        champ(r, "Mot de passe", new TextCtrl(p, "", wxTE_PASSWORD), actif);
        r = rangee(g);
        auto* choix = new Choice(p, {"Espèces", "Échéancier", "Virement"});
        choix->mettre("Espèces");
        champ(r, "Mode de règlement", choix, actif);
        champ(r, "Ville", new ComboBox(p, {"Abidjan", "Dakar"}, "Abidjan"), actif);
        champ(r, "Quantité", new SpinCtrl(p, 0, 100, 12), actif);
        champ(r, "Date", new DatePicker(p), actif);
        champ(r, "Recherche", new SearchCtrl(p), actif);
    }
    wxSizer* r = rangee(g);
    champ(r, "Notes", new TextCtrl(p, "", wxTE_MULTILINE));
    auto* liste = new ListBox(p, {"Dépôt central", "Écoles", "À livrer"});
    liste->SetSelection(1);
    champ(r, "Dépôts", liste);
    auto* coches = new CheckListBox(p, {"Ventes", "Achats", "Stock"});
    coches->Check(1);
    champ(r, "Modules", coches);
    return page;
});

}  // namespace
