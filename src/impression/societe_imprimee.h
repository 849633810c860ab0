#pragma once
// What printouts say of the company that issues them. `societe` is the row of `parametres_societe`; what it lacks is
// left out.

#include "base/row.h"
#include "impression/toile_pdf.h"

class DatabaseWorker;

/// The row itself; an empty one when there is none, or when it can't be read.
Row lire_societe(DatabaseWorker& db);

/// The A4 pages of the fixed layouts: their body lies between these.
namespace marges {
inline constexpr double GAUCHE = 15 * MM, BORD_PAGE = 12 * MM, DROITE = A4.largeur - BORD_PAGE, HAUT = A4.hauteur - BORD_PAGE;
inline constexpr double CORPS = DROITE - GAUCHE, CENTRE = (GAUCHE + DROITE) / 2;
}  // namespace marges

/// The 22 millimetres at the head of a first page: logo, name, address and telephone, over a rule.
void dessiner_societe(ToilePdf& toile, const Row& societe, double epaisseur_trait, FormatPage page = A4);

/// "Édité le 02/01/2027 à 18:04", in the language of papers.
std::string mention_edition();

/// "RCCM : … | NIF : … | CNSS : …"
std::string identifiants_legaux(const Row& societe, const char* libelle_cnss = "CNSS : ");

/// The foot of a page under a rule: legal form and capital, identifiers.
struct PiedLegal {
    double corps = 7.5;
    const char* libelle_cnss = "CNSS : ";
    bool date_edition = false;
};
void dessiner_pied_legal(ToilePdf& toile, const Row& societe, const PiedLegal& pied = {});
