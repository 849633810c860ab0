#pragma once
// The number pad of the till. A proposed value is replaced by the first key; keys beyond its limits do nothing.

#include "ui/caisse/tactile.h"

#include <optional>

class PaveNumerique : public ui::Panel {
public:
    struct Options {
        bool decimales = true;
        const char* vide = "0";  // shown for an empty entry, in French
        ui::Action change = {};  // after each change
        wxSize touche = {84, 64};
    };
    PaveNumerique(wxWindow* parent, Options options);

    /// "0" to "9", "00", ",", "⌫" or "C".
    void frapper(std::string_view touche);
    /// False when the key is not for the pad.
    bool frapper_touche(const wxKeyEvent& e);

    /// Nothing while it is empty.
    std::optional<double> valeur() const;
    /// As a proposal, which the next key replaces.
    void proposer(std::optional<double> valeur);
    bool Enable(bool actif = true) override;

    /// What was typed, to put it back.
    struct Saisie {
        std::string texte;
        bool vierge = true;
    };
    const Saisie& saisie() const { return saisie_; }
    void reprendre(Saisie saisie);

private:
    void montrer();

    const Options options_;
    Saisie saisie_;
    ui::StaticText* ecran_;
    std::vector<tactile::Bouton*> touches_;
};
