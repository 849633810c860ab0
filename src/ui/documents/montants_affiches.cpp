#include "ui/documents/montants_affiches.h"

#include "base/nombres.h"
#include "ui/outils/widgets.h"

std::string montant_affiche(double montant) {
    return milliers(nombre_en_texte(montant, 2));
}

std::string quantite_affichee(double quantite) {
    return milliers(nombre_en_texte(arrondi(quantite, 3)));
}

void ecrire_montant(ui::StaticText* texte, double montant) {
    const std::string chiffres = montant_affiche(montant);
    double points = 11;
    do {
        texte->SetFont(ui::bold(--points));
    } while (points > 7 && texte->GetTextExtent(en_wx(chiffres)).x > texte->GetMinSize().x);
    texte->SetLabelText(chiffres);
}

namespace cellule {

constinit const Cellule francs{
    [](const Row& ligne, std::string_view colonne) { return milliers(nombre_en_texte(ligne.reel(colonne), 0)); },
    Alignement::DROITE};
constinit const Cellule quantite{
    [](const Row& ligne, std::string_view colonne) { return milliers(nombre_en_texte(arrondi(ligne.reel(colonne), 2))); },
    Alignement::DROITE};

}  // namespace cellule
