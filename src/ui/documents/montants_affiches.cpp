/*
 * Puts amounts, quantities, states and periods into words, for one label or for the cells of a
 * list. Each Cellule joins a function of the row and column with its display settings and keeps no
 * state. They are constinit, so tables built while the program starts can use them whatever the
 * order of the files.
 */
#include "ui/documents/montants_affiches.h"

#include "base/dates.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "ui/outils/widgets.h"
#include "utils/langues.h"

// Tries bold sizes 10, 9, 8 and 7 and keeps the first that fits; at 7 it writes the amount even if
// it is still too wide. It measures against the label's minimum width, so the caller has to set
// one: at -1 nothing fits and the text drops to 7.
void ecrire_montant(ui::StaticText* texte, double montant) {
    const std::string chiffres = affichage::montant(montant);
    double points = 11;
    wxFont police;
    int largeur = 0, hauteur = 0;
    do {
        police = ui::bold(--points);
        texte->GetTextExtent(en_wx(chiffres), &largeur, &hauteur, nullptr, nullptr, &police);
    } while (points > 7 && largeur > texte->GetMinSize().x);
    if (texte->GetFont() != police) texte->SetFont(police);
    texte->SetLabelText(chiffres);
}

namespace cellule {

static std::string en_francs(const Row& ligne, std::string_view colonne) {
    return affichage::montant(ligne.reel(colonne));
}
constinit const Cellule francs{en_francs, Alignement::DROITE, false, Donnee::MONTANT};
constinit const Cellule cout{en_francs, Alignement::DROITE, false, Donnee::COUT};
constinit const Cellule quantite{
    [](const Row& ligne, std::string_view colonne) { return affichage::quantite(ligne.reel(colonne)); }, Alignement::DROITE,
    false, Donnee::QUANTITE};

// The tests go from the special to the general. A settled piece that gives money back reads
// "Déduit" if the row has `montant_regle` and it is zero, as no money went out; without that
// column it reads "Remboursé". A cancelled note keeps its own label even when it was billed.
constinit const Cellule statut_piece{[](const Row& piece, std::string_view colonne) {
    if (piece.texte(colonne) == "REGLE" && reste_a_payer::rend_l_argent(piece.texte("type_document")))  // or its invoice is lower
        return piece.contient("montant_regle") && piece.reel("montant_regle") == 0 ? tr("Déduit") : tr("Remboursé");
    if (piece.vrai("deja_facture") && piece.texte(colonne) != "ANNULE") return tr("Facturé");  // a note: nothing waits any more
    return tr(reglements_model::libelle_statut(piece.texte(colonne)));
}};
// Ignores the column it is given and reads both ends of the period from the row. The cut at ten
// characters keeps the day of a value such as "2026-03-01 00:00:00".
constinit const Cellule periode{[](const Row& piece, std::string_view) {
                                    return fmt_date(piece.texte("periode_debut").substr(0, 10)) + " → " +
                                           fmt_date(piece.texte("periode_fin").substr(0, 10));
                                },
                                Alignement::GAUCHE, true};

}  // namespace cellule
