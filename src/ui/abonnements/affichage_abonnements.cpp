/*
 * Turns the values of a contract into the text that lists and sheets show. A few functions write
 * an amount, a quantity, a period or a state, and the cells at the end wrap them as functions of a
 * row and a column name, which the list definitions refer to. Nothing here reads the database or
 * keeps a state: a cell depends on the row it is given.
 */
#include "ui/abonnements/affichage_abonnements.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace affichage_abonnements {

std::string montant(double montant) {
    return affichage::montant(montant);
}

std::string nombre(double nombre) {
    return affichage::quantite(nombre, 6);  // as many decimals as the base keeps
}

std::string periode(const Date& debut, const Date& fin) {
    return fmt_date(debut.texte()) + " → " + fmt_date(fin.texte());
}

// A row without unit or interval counts as one month.
abonnements_model::Duree duree_periode(const Row& abonnement) {
    return {abonnement.texte("unite_periode", "MOIS"), abonnement.entier("intervalle", 1)};
}

std::string statut(const Row& abonnement) {
    const std::string code = abonnement.texte("statut");
    for (const EntreeDef& entree : *ABONNEMENTS.colonne("statut")->entrees())
        if (entree.valeur.vue() == code) return tr(entree.libelle);
    // A code that the model does not list is shown as it is rather than left blank.
    return code;
}

// `constinit` guarantees that these cells are ready before any dynamic initialisation, so lists
// defined as globals in other files can use them whatever the order of the files.
constinit const Cellule MONTANT = {[](const Row& l, std::string_view c) { return montant(l.reel(c)); }, Alignement::DROITE};
constinit const Cellule MONTANT_OU_RIEN = {
    [](const Row& l, std::string_view c) { return l.reel(c) == 0 ? "" : montant(l.reel(c)); }, Alignement::DROITE};
constinit const Cellule NOMBRE = {[](const Row& l, std::string_view c) { return nombre(l.reel(c)); }, Alignement::DROITE};
constinit const Cellule NOMBRE_OU_RIEN = {
    [](const Row& l, std::string_view c) { return l.reel(c) == 0 ? "" : nombre(l.reel(c)); }, Alignement::DROITE};
constinit const Cellule CODE = {[](const Row& l, std::string_view c) { return l.est_vide(c) ? cellule::VIDE : l.texte(c); }};
// Keeps the date of a timestamp: "2024-01-31 08:15:00" becomes "2024-01-31" before it is
// formatted.
constinit const Cellule JOUR = {
    [](const Row& l, std::string_view c) { return l.est_vide(c) ? cellule::VIDE : fmt_date(l.texte(c).substr(0, 10)); }};
// Ignores the column it is placed in: the row must carry both `unite_periode` and `intervalle`.
constinit const Cellule PERIODICITE = {
    [](const Row& l, std::string_view) { return abonnements_model::libelle_periodicite(duree_periode(l)); }};
// The presence of the column decides, not its content, so the same cell serves rows of contracts
// and rows that merely refer to one.
constinit const Cellule CONTRAT = {[](const Row& l, std::string_view) {
    return l.texte(l.contient("abonnement_numero") ? "abonnement_numero" : "numero") + " — " + l.texte("libelle");
}};

}  // namespace affichage_abonnements
