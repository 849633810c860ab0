/*
 * Shows the lines of a count in a sortable list without owning them: lignes_ holds pointers, and
 * sorting moves just these. col_text and fond_ligne read the line behind a place whenever the list
 * draws it. Places change with each sort, so a line is found again by its article code through
 * place.
 */
#include "ui/stock/inventaire_lignes.h"

#include "base/textes.h"
#include "ui/documents/montants_affiches.h"

#include <algorithm>

namespace {

// Same order as the columns installed in the constructor, since these values are used as column
// numbers.
enum Colonne { REFERENCE, DESIGNATION, STOCK, QUANTITE, COUT, TOTAL };

// Plain numbers, so that sorting does not depend on the formatted text. The default is the total:
// 3 at 2.5 gives 7.5. The two text columns are dealt with by the callers beforehand.
double valeur(const LigneInventaire& l, int colonne) {
    switch (colonne) {
        case STOCK: return l.article.stock;
        case QUANTITE: return l.quantite;
        case COUT: return l.cout;
        default: return l.quantite * l.cout;
    }
}

}  // namespace

InventaireLignes::InventaireLignes(wxWindow* parent) : ListeColonnes(parent, wxLC_SINGLE_SEL | wxLC_HRULES | wxBORDER_NONE) {
    constexpr auto DROITE = Alignement::DROITE;
    installer_colonnes({{"Référence¦article", 100},
                        {"Désignation", 230},
                        {"Stock actuel", 95, DROITE},
                        {"Qté ajustée", 95, DROITE},
                        {"cout", "Coût unit. ajusté", Donnee::COUT, 115},
                        {"valeur_stock", "Coût total ajusté", Donnee::COUT, 120}},
                       {});
    marquer_tri(DESIGNATION, false);
}

void InventaireLignes::montrer(std::vector<const LigneInventaire*> lignes) {
    lignes_ = std::move(lignes);
    trier();
    afficher(std::ssize(lignes_));
    // A selection is a place, and after new lines it could stand on another article.
    deselectionner();
}

const LigneInventaire* InventaireLignes::choisie() const {
    const long place = selection();
    return place >= 0 && place < std::ssize(lignes_) ? lignes_[static_cast<std::size_t>(place)] : nullptr;
}

long InventaireLignes::place(const std::string& article_code) const {
    const auto ici = std::ranges::find_if(lignes_, [&](const auto* l) { return l->article.article_code == article_code; });
    return ici == lignes_.end() ? -1 : ici - lignes_.begin();
}

void InventaireLignes::choisir(const std::string& article_code) {
    if (const long ici = place(article_code); ici >= 0) selectionner(ici);
}

void InventaireLignes::faire_voir(const std::string& article_code) {
    if (const long ici = place(article_code); ici >= 0) EnsureVisible(ici);
}

std::string InventaireLignes::col_text(long place, int colonne) const {
    // A place past the end gives an empty text instead of reading outside lignes_.
    if (place >= std::ssize(lignes_)) return {};
    const LigneInventaire& l = *lignes_[static_cast<std::size_t>(place)];
    switch (colonne) {
        case REFERENCE: return l.article.article_code;
        case DESIGNATION: return l.article.designation;
        case STOCK:
        case QUANTITE: return affichage::quantite(valeur(l, colonne));
        default: return affichage::montant(valeur(l, colonne));
    }
}

wxColour InventaireLignes::fond_ligne(long place) const {
    return place < std::ssize(lignes_) && lignes_[static_cast<std::size_t>(place)]->est_modifiee() ? ui::C::WARNING_LIGHT
                                                                                                   : wxColour();
}

void InventaireLignes::on_col_click(int colonne) {
    // A second click on the same column turns it to descending, a third back to ascending; another
    // column starts ascending.
    marquer_tri(colonne, colonne == tri() && !decroissant());
    // Taken before sorting, while the selected place still means this line.
    const LigneInventaire* avant = choisie();
    const std::string code = avant ? avant->article.article_code : "";
    trier();
    afficher(std::ssize(lignes_));
    if (!code.empty()) choisir(code);
}

void InventaireLignes::trier() {
    std::ranges::stable_sort(lignes_, [this](const LigneInventaire* a, const LigneInventaire* b) {
        // Swapping the operands keeps the comparison strict, so equal lines stay in their former
        // order both ways. Negating the result would call equal lines smaller than each other and
        // break the sort.
        if (decroissant()) std::swap(a, b);
        if (tri() == REFERENCE) return a->article.article_code < b->article.article_code;
        if (tri() == DESIGNATION) return comparer(a->article.designation, b->article.designation) < 0;
        return valeur(*a, tri()) < valeur(*b, tri());
    });
}
