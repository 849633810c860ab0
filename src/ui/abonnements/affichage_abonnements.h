#pragma once
// How the screens of subscriptions write amounts, quantities, periods and states.

#include "base/dates.h"
#include "modules/abonnements_model.h"
#include "ui/outils/cellules.h"

namespace affichage_abonnements {

/// "1 234,50", and "30 000" when it is whole.
std::string montant(double montant);
/// With as many decimals as it has, in lists and in fields alike: "0,125".
std::string nombre(double nombre);
/// "31/01/2024 → 28/02/2024"
std::string periode(const Date& debut, const Date& fin);
abonnements_model::Duree duree_periode(const Row& abonnement);
/// The state of a contract, translated.
std::string statut(const Row& abonnement);

extern const Cellule MONTANT, MONTANT_OU_RIEN, NOMBRE, NOMBRE_OU_RIEN;  // the others leave 0 out
extern const Cellule CODE, JOUR;                                        // "—" without any
extern const Cellule PERIODICITE;
extern const Cellule CONTRAT;  // "ABO-0012 — Internet", from `abonnement_numero` or `numero`, and `libelle`

}  // namespace affichage_abonnements
