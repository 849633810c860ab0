/*
 * Lists a document's lines in a grid whose columns the caller chooses. Each load copies the lines,
 * then builds a second list of entries in which subtotals are mixed with them; a place on screen
 * is an index into the entries, and an entry leads to its line by `index`, which is negative on a
 * subtotal. Text, colour and weight are worked out on demand from these two lists, so both have to
 * be replaced together.
 */
#include "ui/documents/piece_lignes.h"

#include "base/nombres.h"
#include "ui/documents/montants_affiches.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace ui;
using sections_documents::Entree;

PieceLignes::PieceLignes(wxWindow* parent, std::vector<ColonnePiece> montrees)
    : ListeColonnes(parent, wxLC_SINGLE_SEL | wxLC_HRULES | wxBORDER_NONE),
      montrees_(std::move(montrees)) {
    constexpr int LARGEUR = 60;  // until the band gives each its place
    constexpr auto DROITE = Alignement::DROITE;
    // Indexed by the value of `ColonnePiece`, so the order here must be that of the enumeration.
    // `montrees_` then picks the columns and sets their order on screen.
    const std::vector<Colonne> toutes = {
        {"Réf. article", LARGEUR},     {"Désignation", LARGEUR},      {"P.U. HT", LARGEUR, DROITE},
        {"P.U. TTC", LARGEUR, DROITE}, {"Quantité", LARGEUR, DROITE}, {"Conditionnement", LARGEUR},
        {"Remise %", LARGEUR, DROITE}, {"P.U. net", LARGEUR, DROITE}, {"Montant HT", LARGEUR, DROITE}};
    std::vector<Colonne> colonnes;
    for (const ColonnePiece c : montrees_) colonnes.push_back(toutes[static_cast<std::size_t>(c)]);
    installer_colonnes(std::move(colonnes), {});
}

// `choisie()` points into `lignes_`, which is about to be replaced, so the id is copied first.
// Zero stands for no selection.
void PieceLignes::montrer(const std::vector<LigneDocument>& lignes, const std::set<std::int64_t>& masquees) {
    const LigneDocument* avant = choisie();
    const std::int64_t id = avant ? avant->id : 0;
    lignes_ = lignes;
    entrees_ = sections_documents::avec_sous_totaux(lignes_);
    // Removed once the subtotals are worked out, so hiding components changes no subtotal. The
    // test on `index` keeps the subtotals and guards the access to `lignes_`.
    std::erase_if(entrees_, [&](const Entree& e) {
        return e.index >= 0 && masquees.contains(lignes_[static_cast<std::size_t>(e.index)].ligne_parent_id);
    });
    afficher(std::ssize(entrees_));
    // The same place may now hold another line, so the selection is dropped and found again by id.
    // A line that has gone or is masked leaves nothing selected.
    deselectionner();
    if (id) choisir(id);
}

const Entree* PieceLignes::entree(long place) const {
    return place >= 0 && place < std::ssize(entrees_) ? &entrees_[static_cast<std::size_t>(place)] : nullptr;
}

const LigneDocument* PieceLignes::choisie() const {
    const Entree* e = entree(selection());
    return e && e->index >= 0 ? &lignes_[static_cast<std::size_t>(e->index)] : nullptr;
}

void PieceLignes::choisir(std::int64_t id) {
    for (long place = 0; const Entree& e : entrees_) {
        if (e.index >= 0 && lignes_[static_cast<std::size_t>(e.index)].id == id) return selectionner(place);
        ++place;
    }
}

std::string PieceLignes::col_text(long place, int rang) const {
    using enum ColonnePiece;
    const Entree* e = entree(place);
    if (!e) return {};
    const ColonnePiece colonne = montrees_[static_cast<std::size_t>(rang)];
    // A subtotal has no line behind it: it must be answered before `lignes_` is read with its
    // negative index.
    if (e->index < 0) {
        if (colonne == DESIGNATION) return tr("Sous-total HT : {titre}", {{"titre", e->titre}});
        return colonne == MONTANT ? affichage::montant(e->montant) : std::string();
    }
    const LigneDocument& l = lignes_[static_cast<std::size_t>(e->index)];
    // Titles carry neither quantity nor price, so the other columns stay blank. A title of level 2
    // is indented by four spaces.
    if (l.est_titre()) {
        if (colonne == REFERENCE) return l.niveau_section == 1 ? tr("Section") : tr("Sous-section");
        return colonne == DESIGNATION ? (l.niveau_section == 2 ? "    " : "") + l.designation : std::string();
    }
    switch (colonne) {
        case REFERENCE: return l.reference.empty() ? l.article_code : l.reference;
        case DESIGNATION: {
            std::string texte = l.designation;
            if (!l.promotion_code.empty()) texte += "  ▪ " + tr("promotion {code}", {{"code", l.promotion_code}});
            // First, where a long name would hide it.
            return l.lot_numero.empty() ? texte : tr("lot {numero}", {{"numero", l.lot_numero}}) + "  ▪ " + texte;
        }
        case PU_HT: return affichage::montant(l.pu_ht);
        case PU_TTC: return affichage::montant(l.pu_ttc());
        case QUANTITE: return affichage::quantite(l.quantite);
        case UNITE: return tr(l.conditionnement);
        case REMISE: return l.remise_pct == 0 ? "" : affichage::taux(l.remise_pct);
        case PU_NET: return affichage::montant(l.pu_net());
        case MONTANT: return affichage::montant(l.montant_avant_pied());
    }
    return {};
}

// Without an entry the colour is invalid, which leaves the choice to the list. Components are
// tested before the section level.
wxColour PieceLignes::couleur_ligne(long place) const {
    const Entree* e = entree(place);
    if (!e) return {};
    if (e->index < 0) return e->niveau_sous_total == 1 ? C::ACCENT : C::TEXT;
    const LigneDocument& l = lignes_[static_cast<std::size_t>(e->index)];
    if (l.est_composant()) return C::TEXT2;
    return l.niveau_section == 1 ? C::ACCENT : C::TEXT;
}

bool PieceLignes::ligne_en_gras(long place) const {
    const Entree* e = entree(place);
    return e && (e->index < 0 || lignes_[static_cast<std::size_t>(e->index)].est_titre());
}
