#include "ui/stock/lots_affiches.h"

#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "ui/outils/theme.h"
#include "utils/langues.h"

namespace {

std::string libelle(const EntreesDef& entrees, const Value& valeur) {
    for (const EntreeDef& entree : entrees)
        if (entree.valeur.texte() == valeur.texte()) return tr(entree.libelle);
    return cellule::VIDE;
}

}  // namespace

namespace cellule {

constinit const Cellule echeance_lot{.texte = [](const Row& lot, std::string_view) -> std::string {
                                         if (lot.est_vide("date_peremption") || lot.est_vide("jours_restants")) return VIDE;
                                         const auto jours = lot.entier("jours_restants");
                                         return jours < 0    ? tr("périmé depuis {n} j", {{"n", -jours}})
                                                : jours == 0 ? tr("aujourd'hui")
                                                             : tr("{n} j", {{"n", jours}});
                                     },
                                     .entiere = true};
constinit const Cellule statut_lot{
    [](const Row& lot, std::string_view colonne) { return libelle(*LOTS_ARTICLES.colonne("statut")->entrees(), lot[colonne]); }};
constinit const Cellule etat_lot{
    [](const Row& lot, std::string_view colonne) { return libelle(stock_model::STATUTS_PEREMPTION, lot[colonne]); }};

}  // namespace cellule

wxColour couleur_lot(const Row& lot) {
    if (lot.reel("quantite_en_stock") <= 0) return {};
    const auto etat = lot["statut_peremption"].vue();
    return etat == "PERIME" ? ui::C::DANGER_TEXT : etat == "ALERTE" ? ui::C::WARNING_TEXT : wxColour();
}
