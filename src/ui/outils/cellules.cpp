/*
 * Turns the value stored in one column of a row into the text of a list cell. Each `Cellule` joins
 * a formatting function to an alignment and the kind of the stored value. That member is a plain
 * function pointer, without room for captured state, so `selon` receives the kind as a template
 * argument and a single body serves numbers, amounts and dates.
 */
#include "ui/outils/cellules.h"

#include "utils/affichage.h"
#include "utils/langues.h"

namespace cellule {

namespace {

bool vide(const Value& valeur) {
    return valeur.est_vide() || (valeur.est_nombre() && valeur.reel() == 0);
}

std::string stocke(const Row& ligne, std::string_view colonne) {
    const Value& valeur = ligne[colonne];
    return vide(valeur) ? VIDE : valeur.texte();
}

/// Without the last digits of a division or a sum.
std::string exact(const Row& ligne, std::string_view colonne) {
    const Value& valeur = ligne[colonne];
    return vide(valeur) ? VIDE : valeur.est_nombre() ? affichage::quantite(valeur.reel(), 6) : valeur.texte();
}

template <Donnee DONNEE>
std::string selon(const Row& ligne, std::string_view colonne) {
    return affichage::valeur(ligne[colonne], DONNEE, VIDE);
}

}  // namespace

// Initialised at compile time, so a table of columns at namespace scope in another source file can
// use them whatever the order of initialisation.
constinit const Cellule texte{stocke};
constinit const Cellule code{[](const Row& ligne, std::string_view colonne) { return stocke(ligne, colonne); }};
constinit const Cellule nombre{exact, Alignement::DROITE, false, Donnee::QUANTITE};
constinit const Cellule entier{selon<Donnee::ENTIER>, Alignement::DROITE, false, Donnee::ENTIER};
constinit const Cellule montant{selon<Donnee::MONTANT>, Alignement::DROITE, false, Donnee::MONTANT};
constinit const Cellule date{selon<Donnee::DATE>, Alignement::GAUCHE, true, Donnee::DATE};
constinit const Cellule instant{selon<Donnee::INSTANT>, Alignement::GAUCHE, false, Donnee::INSTANT};
constinit const Cellule oui_non{
    [](const Row& ligne, std::string_view colonne) { return ligne.vrai(colonne) ? tr("Oui") : tr("Non"); }, Alignement::GAUCHE,
    false, Donnee::OUI_NON};

}  // namespace cellule
