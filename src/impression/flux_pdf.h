#pragma once
// Content that flows over pages: paragraphs, tables, images and spaces, one under another. Each says how high it is at a
// width, and can be cut where a page ends. What does not fit on an empty page is drawn there anyway.
//
//     flux::Contenu contenu{flux::Paragraphe{"FACTURE", titre}, flux::Espace{10}, std::move(tableau)};
//     flux::composer(toile, contenu, {.format = A4, .marge = 12 * MM});

#include "impression/toile_pdf.h"

#include <functional>
#include <variant>

namespace flux {

struct Element;
using Contenu = std::vector<Element>;

struct Style {
    ToilePdf::Ecriture ecriture = {};
    double interligne = 14, apres = 4;  // from baseline to baseline, and the space under the last line
    Alignement alignement = Alignement::GAUCHE;
};
/// A text wrapped to the width; its line ends count.
struct Paragraphe {
    std::string texte;
    Style style = {};
};

struct Espace {
    double hauteur;
};

struct Image {
    ToilePdf::Image image;
    double largeur, hauteur;
    Alignement alignement = Alignement::GAUCHE;
};

struct Rangee {
    std::vector<Contenu> cellules;  // one a column; the last ones may be missing
    std::optional<ToilePdf::Couleur> fond = {};
    std::optional<ToilePdf::Trait> dessus = {}, dessous = {};
};
struct Quadrillage {
    std::vector<double> colonnes;  // their widths
    std::vector<Rangee> rangees;
    bool titres = false;                                          // the first row comes back on every page
    double cote = 6, haut = 3, bas = 3;                           // between a cell and its content
    std::optional<ToilePdf::Trait> quadrillage = {}, cadre = {};  // around each cell, around the part on a page
    bool au_milieu = false;                                       // its cells are centred vertically
    Alignement alignement = Alignement::GAUCHE;                   // of the table itself

    double largeur() const;
};

struct Element : std::variant<Paragraphe, Quadrillage, Image, Espace> {
    using variant::variant;
};

double hauteur(ToilePdf& toile, const Contenu& contenu, double largeur);
/// Draws from the height `y` downwards, on one page.
void dessiner(ToilePdf& toile, const Contenu& contenu, double x, double y, double largeur);

struct Page {
    FormatPage format = A4;
    double marge = 12 * MM;            // on the four sides
    std::function<void()> decor = {};  // drawn beneath the content of each page
};
/// Over as many pages as it needs, from a new one on.
void composer(ToilePdf& toile, Contenu contenu, const Page& page);

}  // namespace flux
