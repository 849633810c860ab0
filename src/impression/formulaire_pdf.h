#pragma once
// What receipts and payslips share on paper. Each function draws from the height `y` downwards, and those that return one say
// where the next block begins.

#include "impression/societe_imprimee.h"

namespace formulaire_pdf {

/// The title in a band, and a line under it.
double dessiner_titre(ToilePdf& toile, double y, const std::string& titre, const std::string& detail);

/// "Arrêté … : MILLE FRANCS CFA", the words on lines of their own when they are long.
double dessiner_lettres(ToilePdf& toile, double y, const std::string& debut, const std::string& lettres);

/// A label and its value at the two ends of a width.
void dessiner_montant(ToilePdf& toile, double y, const std::string& libelle, const std::string& valeur,
                      const ToilePdf::Ecriture& ecriture_libelle, const ToilePdf::Ecriture& ecriture_valeur);

/// Two frames to sign in, as far up as `y` lets them stand and never in the foot of the page.
inline constexpr double HAUTEUR_SIGNATURES = 24 * MM, BAS_SIGNATURES = 27 * MM;
void dessiner_signatures(ToilePdf& toile, double y, const std::string& gauche, const std::string& droite);

}  // namespace formulaire_pdf
