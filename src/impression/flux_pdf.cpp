/*
 * Lays content out over pages by cutting, page after page, what fits off the front of it and
 * drawing that piece. Measuring, cutting and drawing go by the same widths and wrapping, and must
 * stay in step, or a piece would not fill the height it was cut for. All three are recursive,
 * since the cells of a table hold content of their own. Cutting changes the content it is given:
 * the piece is returned and the rest stays behind, a table's headings being copied into both.
 * Heights go down from the top of the page while y decreases.
 */
#include "impression/flux_pdf.h"

#include <numeric>

namespace flux {

namespace {

using Variante = std::variant<Paragraphe, Quadrillage, Image, Espace>;
constexpr double JEU = 0.01;  // what sums of heights may miss

// Merges several lambdas into one visitor, the overload being picked by the kind of element.
template <class... F>
struct Selon : F... {
    using F::operator()...;
};

// How far to move something to the right within its room: for 40 in 100, 0 at the left, 30 in the
// centre, 60 at the right.
double retrait(Alignement alignement, double place, double largeur) {
    return alignement == Alignement::GAUCHE ? 0 : (place - largeur) / (alignement == Alignement::CENTRE ? 2 : 1);
}

// The highest cell decides; a row without cells keeps its two paddings. A row may have fewer cells
// than the table has columns, but not more, as each cell looks up its width.
double hauteur_rangee(ToilePdf& toile, const Quadrillage& t, const Rangee& rangee) {
    double h = 0;
    for (std::size_t i = 0; i < rangee.cellules.size(); ++i)
        h = std::max(h, hauteur(toile, rangee.cellules[i], t.colonnes[i] - 2 * t.cote));
    return h + t.haut + t.bas;
}

double hauteur(ToilePdf& toile, const Element& element, double largeur) {
    return std::visit(Selon{[&](const Paragraphe& p) {
                                const auto lignes = toile.replier(p.texte, p.style.ecriture, largeur).size();
                                return static_cast<double>(lignes) * p.style.interligne + p.style.apres;
                            },
                            [&](const Quadrillage& t) {
                                return std::accumulate(t.rangees.begin(), t.rangees.end(), 0.0, [&](double h, const Rangee& r) {
                                    return h + hauteur_rangee(toile, t, r);
                                });
                            },
                            [](const Image& i) { return i.hauteur; }, [](const Espace& e) { return e.hauteur; }},
                      static_cast<const Variante&>(element));
}

// Cutting: what fits into a height comes off the front; nothing does when it comes back empty --------------------

/// A table without headings is not cut when it fits on the next page, `suivante` high.
Contenu couper(ToilePdf& toile, Contenu& contenu, double largeur, double place, double suivante = 0);

// Expects a paragraph that doesn't fit whole. With 14 between lines and a room of 50, three of ten
// lines go and seven stay. Lines are joined again by line ends, so that wrapping at the same width
// finds the same ones.
Contenu couper_texte(ToilePdf& toile, Paragraphe& p, double largeur, double place) {
    const auto lignes = toile.replier(p.texte, p.style.ecriture, largeur);
    const auto tiennent = static_cast<std::ptrdiff_t>((place + JEU) / p.style.interligne);
    if (tiennent <= 0) return {};
    // At least one line stays behind, so the rest is never empty; a paragraph of a single line is
    // thus not cut.
    const auto coupe = lignes.begin() + std::min(tiennent, std::ssize(lignes) - 1);
    if (coupe == lignes.begin()) return {};
    const auto joindre = [](auto de, auto a) {
        return std::accumulate(de + 1, a, *de, [](std::string t, const std::string& l) { return t.append("\n").append(l); });
    };
    p.texte = joindre(coupe, lignes.end());
    return {Paragraphe{joindre(lignes.begin(), coupe), p.style}};
}

/// A table of one row is cut inside its cells, others between their rows.
Contenu couper_table(ToilePdf& toile, Quadrillage& t, double place) {
    // The rows are taken out so that the table can be copied below for its look alone. They must
    // be put back at the end, even when nothing was cut.
    std::vector<Rangee> rangees = std::move(t.rangees), tete;
    if (rangees.size() == 1) {
        Rangee& rangee = rangees.front();
        std::vector<Contenu> cellules;
        for (std::size_t i = 0; i < rangee.cellules.size(); ++i)
            cellules.push_back(couper(toile, rangee.cellules[i], t.colonnes[i] - 2 * t.cote, place - t.haut - t.bas));
        if (std::ranges::any_of(cellules, [](const Contenu& c) { return !c.empty(); })) {
            // By now the cells of this row hold only what remains; the copy receives the parts
            // that were cut off and keeps the row's background and lines.
            tete.push_back(rangee);
            tete.front().cellules = std::move(cellules);
        }
    } else {
        const std::ptrdiff_t titres = t.titres ? 1 : 0;
        std::ptrdiff_t n = 0;
        while (n < std::ssize(rangees) && (place -= hauteur_rangee(toile, t, rangees[static_cast<std::size_t>(n)])) >= -JEU) ++n;
        // Headings alone are not worth a piece: at least one more row has to fit.
        if (n > titres) {
            tete.assign(std::move_iterator(rangees.begin()), std::move_iterator(rangees.begin() + n));
            // The heading's place is kept and filled again from the piece. With a heading and ten
            // rows of which three fit, the piece holds the heading and three, the rest the heading
            // and seven.
            rangees.erase(rangees.begin() + titres, rangees.begin() + n);
            if (titres) rangees.front() = tete.front();
        }
    }
    Contenu debut;
    if (!tete.empty()) {
        Quadrillage haut = t;
        haut.rangees = std::move(tete);
        debut.push_back(std::move(haut));
    }
    t.rangees = std::move(rangees);
    return debut;
}

// Takes whole elements while they fit, then tries to cut the next one in the room left. Spaces are
// taken even when they don't fit, so the room may become negative and nothing more is cut. An
// image is never cut. Inside cells `suivante` is 0, so any table with some height may be cut
// there.
Contenu couper(ToilePdf& toile, Contenu& contenu, double largeur, double place, double suivante) {
    std::size_t n = 0;
    for (; n < contenu.size(); ++n) {
        // The space behind the last one may stand in the margin.
        const auto* p = std::get_if<Paragraphe>(&contenu[n]);
        const double h = hauteur(toile, contenu[n], largeur);
        if (h - (p ? p->style.apres : 0) > place + JEU && !std::holds_alternative<Espace>(contenu[n])) break;
        place -= h;
    }
    const auto coupe = contenu.begin() + static_cast<std::ptrdiff_t>(n);
    Contenu debut(std::move_iterator(contenu.begin()), std::move_iterator(coupe));
    contenu.erase(contenu.begin(), coupe);
    if (contenu.empty()) return debut;
    Contenu reste;
    if (auto* texte = std::get_if<Paragraphe>(&contenu.front()))
        reste = couper_texte(toile, *texte, largeur, place);
    else if (auto* table = std::get_if<Quadrillage>(&contenu.front());
             table && (table->titres || hauteur(toile, contenu.front(), largeur) > suivante))
        reste = couper_table(toile, *table, place);
    std::ranges::move(reste, std::back_inserter(debut));
    return debut;
}

// Drawing -------------------------------------------------------------------------------------------------------

void dessiner_texte(ToilePdf& toile, const Paragraphe& p, double x, double y, double largeur) {
    // The first baseline lies one type size below the top.
    y -= p.style.ecriture.corps;
    for (const auto& ligne : toile.replier(p.texte, p.style.ecriture, largeur)) {
        // With a width of 0 the offset is the anchor itself: the left edge, the middle or the
        // right edge, from which the canvas aligns the line.
        toile.texte(x + retrait(p.style.alignement, largeur, 0), y, ligne, p.style.ecriture, p.style.alignement);
        y -= p.style.interligne;
    }
}

void dessiner_table(ToilePdf& toile, const Quadrillage& t, double x, double haut) {
    const double largeur = t.largeur();
    double y = haut;
    for (const Rangee& rangee : t.rangees) {
        const double h = hauteur_rangee(toile, t, rangee);
        if (rangee.fond) toile.boite(x, y - h, largeur, h, {.fond = rangee.fond});
        double gauche = x;
        // Goes over the columns rather than the cells, so that missing cells still get their
        // border. The background is painted before, or it would cover them.
        for (std::size_t i = 0; i < t.colonnes.size(); ++i) {
            if (t.quadrillage) toile.boite(gauche, y - h, t.colonnes[i], h, {.contour = t.quadrillage});
            if (i < rangee.cellules.size()) {
                const double place = t.colonnes[i] - 2 * t.cote;
                const double libre = t.au_milieu ? h - t.haut - t.bas - hauteur(toile, rangee.cellules[i], place) : 0;
                dessiner(toile, rangee.cellules[i], gauche + t.cote, y - t.haut - libre / 2, place);
            }
            gauche += t.colonnes[i];
        }
        if (rangee.dessus) toile.ligne(x, y, x + largeur, y, *rangee.dessus);
        y -= h;
        if (rangee.dessous) toile.ligne(x, y, x + largeur, y, *rangee.dessous);
    }
    // Each piece of a cut table is a table of its own, so the frame closes around the part on this
    // page.
    if (t.cadre) toile.boite(x, y, largeur, haut - y, {.contour = t.cadre});
}

}  // namespace

double Quadrillage::largeur() const {
    return std::accumulate(colonnes.begin(), colonnes.end(), 0.0);
}

double hauteur(ToilePdf& toile, const Contenu& contenu, double largeur) {
    return std::accumulate(contenu.begin(), contenu.end(), 0.0,
                           [&](double h, const Element& e) { return h + hauteur(toile, e, largeur); });
}

void dessiner(ToilePdf& toile, const Contenu& contenu, double x, double y, double largeur) {
    for (const Element& element : contenu) {
        std::visit(
            Selon{[&](const Paragraphe& p) { dessiner_texte(toile, p, x, y, largeur); },
                  [&](const Quadrillage& t) { dessiner_table(toile, t, x + retrait(t.alignement, largeur, t.largeur()), y); },
                  [&](const Image& i) {
                      toile.image(i.image, x + retrait(i.alignement, largeur, i.largeur), y - i.hauteur, i.largeur, i.hauteur);
                  },
                  [](const Espace&) {}},
            static_cast<const Variante&>(element));
        y -= hauteur(toile, element, largeur);
    }
}

void composer(ToilePdf& toile, Contenu contenu, const Page& page) {
    // The margins must leave some height: the loop below doubles it until something fits, which
    // would never end from 0.
    const double largeur = page.format.largeur - 2 * page.marge, place = page.format.hauteur - 2 * page.marge;
    const auto est_texte = [](const Element& e) { return !std::holds_alternative<Espace>(e); };
    // Runs at least once, so empty content still gives a page. Each turn takes something other
    // than a space off the content, which makes it end: an image three pages high is refused at
    // one and two heights and taken at four. Spaces left at the end are dropped and open no page.
    do {
        toile.nouvelle_page(page.format);
        if (page.decor) page.decor();
        Contenu debut = couper(toile, contenu, largeur, place, place);
        // What is too high for any page runs over the end of this one.
        for (double h = 2 * place; std::ranges::none_of(debut, est_texte) && !contenu.empty(); h *= 2)
            debut = couper(toile, contenu, largeur, h);
        dessiner(toile, debut, page.marge, page.format.hauteur - page.marge, largeur);
        // A page begins without the space above it.
        contenu.erase(contenu.begin(), std::ranges::find_if(contenu, est_texte));
    } while (!contenu.empty());
}

}  // namespace flux
