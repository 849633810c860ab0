/*
 * Draws the blocks that printed forms share: title band, amount in words, amount line and
 * signature boxes. The caller goes down the page with y; the title and the words return the height
 * for the next block, while the other two return nothing and leave that to the caller.
 */
#include "impression/formulaire_pdf.h"

#include "base/textes.h"
#include "utils/langues.h"

using namespace charte_impression;
using namespace marges;

namespace formulaire_pdf {

constexpr double RETRAIT = 4 * MM;

double dessiner_titre(ToilePdf& toile, double y, const std::string& titre, const std::string& detail) {
    const double bas = y - 14 * MM;
    toile.boite(GAUCHE, bas, CORPS, 14 * MM, {.fond = FOND, .rayon = 2 * MM});
    const std::string grand = majuscules(titre);
    toile.texte(CENTRE, bas + 7.5 * MM, grand, toile.ajuster(grand, {FN, 17}, CORPS - 2 * RETRAIT), Alignement::CENTRE);
    toile.texte(CENTRE, bas + 2.5 * MM, detail, toile.ajuster(detail, {FB, 11}, CORPS - 2 * RETRAIT), Alignement::CENTRE);
    return bas - 6 * MM;
}

// On one line if it fits, else the opening words stand alone and the rest wraps below. One line
// moves y down by 8 mm, three by 18 mm.
double dessiner_lettres(ToilePdf& toile, double y, const std::string& debut, const std::string& lettres) {
    const ToilePdf::Ecriture ecriture{FS, 10};
    std::vector<std::string> lignes{debut + " " + lettres};
    if (toile.largeur(lignes[0], ecriture) > CORPS) {
        lignes = toile.replier(lettres, ecriture, CORPS);
        lignes.insert(lignes.begin(), debut);
    }
    for (const auto& ligne : lignes) toile.texte(GAUCHE, y, ligne, ecriture), y -= 5 * MM;
    return y - 3 * MM;
}

void dessiner_montant(ToilePdf& toile, double y, const std::string& libelle, const std::string& valeur,
                      const ToilePdf::Ecriture& ecriture_libelle, const ToilePdf::Ecriture& ecriture_valeur) {
    toile.texte(GAUCHE + RETRAIT, y, libelle, ecriture_libelle);
    // The label keeps its size and the value is fitted to what remains, less both edges and a gap
    // as wide between them.
    const double reste = CORPS - 3 * RETRAIT - toile.largeur(libelle, ecriture_libelle);
    toile.texte(DROITE - RETRAIT, y, valeur, toile.ajuster(valeur, ecriture_valeur, reste), Alignement::DROITE);
}

void dessiner_signatures(ToilePdf& toile, double y, const std::string& gauche, const std::string& droite) {
    constexpr double LARGEUR = CORPS * 0.42, H = HAUTEUR_SIGNATURES;
    // The boxes stand 4 mm under the content, but never higher than 49 mm, which keeps them at the
    // foot of a short form, nor lower than BAS_SIGNATURES.
    const double bas = std::max(BAS_SIGNATURES, std::min(y - 4 * MM - H, 49 * MM));
    for (const auto& [x, titre] : {std::pair{GAUCHE, gauche}, {DROITE - LARGEUR, droite}}) {
        toile.boite(x, bas, LARGEUR, H, {.contour = {{0.4, ATTENUE}}});
        toile.texte(x + 3 * MM, bas + H - 5 * MM, majuscules(titre), {FB, 8.5});
        toile.texte(x + 3 * MM, bas + 2 * MM, tr_impression("Nom, date et signature"), {FS, 7.5, ATTENUE});
    }
}

}  // namespace formulaire_pdf
