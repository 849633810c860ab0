#include "ui/documents/montants_affiches.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "modules/reglements_model.h"
#include "ui/outils/widgets.h"
#include "utils/langues.h"

#include <cmath>

std::string montant_affiche(double montant) {
    return milliers(nombre_en_texte(montant, 2));
}

std::string montant_rond(double montant) {
    return milliers(nombre_en_texte(std::abs(montant) < 0.5 ? 0 : montant, 0));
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

constinit const Cellule francs{[](const Row& ligne, std::string_view colonne) { return montant_rond(ligne.reel(colonne)); },
                               Alignement::DROITE};
constinit const Cellule quantite{
    [](const Row& ligne, std::string_view colonne) { return milliers(nombre_en_texte(arrondi(ligne.reel(colonne), 2))); },
    Alignement::DROITE};

constinit const Cellule statut_piece{[](const Row& piece, std::string_view colonne) {
    return tr(reglements_model::libelle_statut(piece.texte(colonne)));
}};
constinit const Cellule periode{[](const Row& piece, std::string_view) {
                                    return fmt_date(piece.texte("periode_debut").substr(0, 10)) + " → " +
                                           fmt_date(piece.texte("periode_fin").substr(0, 10));
                                },
                                Alignement::GAUCHE, true};

}  // namespace cellule
