/*
 * Prints a ticket as a PDF of one page, 80 mm wide and as long as its content. The page needs its
 * height when it is opened, so the work runs in two passes: the first wraps the texts and adds up
 * the heights, the second draws the resulting lines from the top down. Both use the same fonts and
 * sizes, otherwise the measured widths would not match the drawn ones.
 */
#include "impression/rouleau_pdf.h"

#include "base/textes.h"
#include "impression/toile_pdf.h"

namespace {

constexpr double LARGEUR = 80 * MM, MARGE = 4 * MM, UTILE = LARGEUR - 2 * MARGE, HAUTEUR_MINI = 40 * MM;
constexpr double INTERLIGNE = 1.25, TRAIT = 3 * MM, ENTRE = 2 * MM;  // a rule with its blanks; between a label and its value
constexpr charte_impression::Couleur NOIR = "#000000";

/// One line on paper; a pair has its value on the last line of its label.
struct Ligne {
    // Points into the caller's ticket, which has to stay unchanged while the lines are in use.
    const LigneRouleau* de;
    double hauteur;
    std::string texte = {}, droite = {};
};

void replier(ToilePdf& toile, const LigneRouleau& l, std::vector<Ligne>& lignes) {
    const ToilePdf::Ecriture ecriture{l.police, l.corps, NOIR};
    // The leading blanks are an indent, repeated before every wrapped line that isn't empty. For a
    // text of blanks only, the minimum turns "not found" into its length.
    const std::string marge(std::min(l.texte.find_first_not_of(' '), l.texte.size()), ' ');
    const double retrait = marge.empty() ? 0 : toile.largeur(marge, ecriture);
    // The usable width is 72 mm, so a value moves under its label once it takes more than 57.6 mm,
    // the gap of 2 mm included.
    const double valeur = l.droite.empty() ? 0 : toile.largeur(l.droite, ecriture) + ENTRE;
    // A value that leaves no room to its label stands under it.
    const bool dessous = valeur > 0.8 * UTILE && !rogner(l.texte).empty();
    for (const auto& texte : toile.replier(l.texte, ecriture, UTILE - retrait - (dessous ? 0 : valeur)))
        lignes.push_back({&l, l.corps * INTERLIGNE, texte.empty() ? "" : marge + texte});
    if (dessous) lignes.push_back({&l, l.corps * INTERLIGNE});
    lignes.back().droite = l.droite;
}

}  // namespace

void rouleau_pdf::ecrire(const std::filesystem::path& chemin, const Rouleau& rouleau, std::string_view titre) {
    ToilePdf toile(titre);
    std::vector<Ligne> lignes;
    for (const LigneRouleau& l : rouleau) {
        if (l.genre == LigneRouleau::TRAIT)
            lignes.push_back({&l, TRAIT});
        else if (l.genre == LigneRouleau::ESPACE)
            lignes.push_back({&l, l.corps});
        else
            replier(toile, l, lignes);
    }
    double hauteur = 2 * MARGE;
    for (const Ligne& l : lignes) hauteur += l.hauteur;
    // Short tickets are stretched to 40 mm; the extra paper stays blank at the bottom, since
    // drawing starts from the top.
    hauteur = std::max(hauteur, HAUTEUR_MINI);

    toile.nouvelle_page({LARGEUR, hauteur});
    double y = hauteur - MARGE;
    for (const Ligne& l : lignes) {
        y -= l.hauteur;
        if (l.de->genre == LigneRouleau::TRAIT)
            toile.ligne(MARGE, y + TRAIT / 2, LARGEUR - MARGE, y + TRAIT / 2, {0.5, NOIR, 1, 2});
        if (l.de->genre == LigneRouleau::TRAIT || l.de->genre == LigneRouleau::ESPACE) continue;
        const ToilePdf::Ecriture ecriture{l.de->police, l.de->corps, NOIR};
        // y is the bottom of the line, and the text stands a quarter of its size above it: at 8
        // points the line is 10 high and the base lies 2 above its bottom.
        const double base = y + l.de->corps * (INTERLIGNE - 1);
        if (l.de->genre == LigneRouleau::CENTRE)
            toile.texte(LARGEUR / 2, base, l.texte, ecriture, Alignement::CENTRE);
        else
            toile.texte(MARGE, base, l.texte, ecriture);
        if (!l.droite.empty()) toile.texte(LARGEUR - MARGE, base, l.droite, ecriture, Alignement::DROITE);
    }
    toile.enregistrer(chemin);
}
