#pragma once
// The drawn pieces of screens: indicator cards, cards with a title, state tags, totals and the product's logo.

#include "ui/outils/widgets.h"

#include <optional>
#include <string>
#include <string_view>

namespace ui {

using vn_theme::Etat;

/// An indicator: a muted label, a big figure whose unit is drawn smaller, and a line of detail. One that is given no height to be
/// a card is two lines of text.
struct Indicateur {
    std::string libelle;                // in French
    std::string valeur;                 // "2 480 000 FCFA"
    std::string detail = {};            // in French, or passed through `tr`
    std::optional<Etat> etat = {};      // the detail is then a tag of this state
    std::optional<wxColour> puce = {};  // a bullet before the label
};

class KpiCard : public Panel {
public:
    KpiCard(wxWindow* parent, Indicateur indicateur);
    const Indicateur& indicateur() const { return indicateur_; }
    void mettre(Indicateur indicateur);
    /// What it needs for a label, a figure and its details, however large the system writes.
    int hauteur_entiere() const;

private:
    void peindre(vn_theme::Contexte& p);

    Indicateur indicateur_;
    bool coupee_ = false;  // some of it does not fit
};

/// A card with a title, an optional link ("Factures →") and one content, created as its child.
class SectionPanel : public Panel {
public:
    SectionPanel(wxWindow* parent, std::string_view titre, std::string_view lien = {}, Action action = {});
    /// Takes the place of the former content, which stays alive: its owner hides or destroys it.
    void set_content(wxWindow* contenu);

private:
    wxSizer* contenu_;
};

/// A card that opens or starts something, by a click or the keyboard: what it does, and a phrase that says more. Both are
/// in French.
class CarteAction : public Traduit<wxWindow> {
public:
    struct Options {
        std::string icone = {};
        bool principale = false;  // the one that most people want
        bool plate = false;       // an outline instead of a shadow, for white pages
    };
    CarteAction(wxWindow* parent, std::string titre, std::string phrase, Action action, Options options);
    CarteAction(wxWindow* parent, std::string titre, std::string phrase, Action action)
        : CarteAction(parent, std::move(titre), std::move(phrase), std::move(action), Options{}) {}
    /// What it needs to show all its text at this width.
    int hauteur(int largeur);
    void retraduire() override { Refresh(); }

private:
    /// Draws it, when there is something to draw on, and gives the height of its text.
    double composer(wxGraphicsContext& gc, double largeur, const vn_theme::Contexte* p) const;

    const std::string titre_, phrase_;
    const Action action_;
    const Options options_;
    bool survolee_ = false;
};

/// A state tag. Its text is shown as given.
class Pilule : public Panel {
public:
    Pilule(wxWindow* parent, std::string_view texte = {}, Etat etat = Etat::INFO, int points = 9);
    void definir(std::string_view texte, std::optional<Etat> etat = {});

private:
    std::string texte_;
    Etat etat_;
    wxFont police_;
};

/// The total of an entry window, white on navy. The amount shrinks until it fits.
class BlocTotal : public Panel {
public:
    BlocTotal(wxWindow* parent, std::string_view libelle, std::string_view montant = {}, int points = 15);
    void definir(std::string_view montant, std::optional<std::string_view> libelle = {});
    const std::string& montant() const { return montant_; }
    void retraduire() override { definir(montant_); }

private:
    void peindre(vn_theme::Contexte& p) const;

    std::string libelle_, montant_;
    int points_;
};

/// A screen that has nothing to show: its name, what to know about it, and a button "Ouvrir le module" with an action.
class PlaceholderPanel : public Panel {
public:
    PlaceholderPanel(wxWindow* parent, std::string_view titre, std::string_view description = {}, Action action = {});
};

/// The product's logo, for a navy background when `sombre`. Null when its file can't be read.
wxWindow* logo_produit(wxWindow* parent, int hauteur = 28, bool sombre = false);

/// Its mark alone. Null when its file can't be read.
wxWindow* marque_produit(wxWindow* parent, int cote);

/// The blue rule along the top of a document's window.
wxPanel* filet_document(wxWindow* parent);

}  // namespace ui
