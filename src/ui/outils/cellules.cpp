#include "ui/outils/cellules.h"

#include "base/dates.h"
#include "base/nombres.h"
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
    return vide(valeur) ? VIDE : valeur.est_reel() ? nombre_en_texte(arrondi(valeur.reel(), 6)) : valeur.texte();
}

template <int DECIMALES>
std::string groupe(const Row& ligne, std::string_view colonne) {
    const double x = ligne.reel(colonne);
    return x == 0 ? VIDE : milliers(nombre_en_texte(x, DECIMALES));
}

template <bool AVEC_HEURE>
std::string jour(const Row& ligne, std::string_view colonne) {
    const Value& valeur = ligne[colonne];
    return vide(valeur) ? VIDE : fmt_date(valeur.texte(), AVEC_HEURE);
}

}  // namespace

constinit const Cellule texte{stocke};
constinit const Cellule nombre{exact, Alignement::DROITE};
constinit const Cellule entier{groupe<0>, Alignement::DROITE};
constinit const Cellule montant{groupe<2>, Alignement::DROITE};
constinit const Cellule date{jour<false>};
constinit const Cellule instant{jour<true>};
constinit const Cellule oui_non{
    [](const Row& ligne, std::string_view colonne) { return ligne.vrai(colonne) ? tr("Oui") : tr("Non"); }};

}  // namespace cellule
