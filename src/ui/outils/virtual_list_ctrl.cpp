#include "ui/outils/virtual_list_ctrl.h"

#include "ui/outils/theme.h"
#include "utils/journal.h"

static const Journal LOG("ui.outils.virtual_list_ctrl");
static constexpr int RETRAIT_MAX = 40;  // %; beyond it the list scrolls sideways

VirtualListCtrl::VirtualListCtrl(wxWindow* parent, Def def)
    : ListeColonnes(parent, wxLC_SINGLE_SEL | wxLC_HRULES | wxBORDER_NONE),
      def_(std::move(def)) {
    SetFont(ui::font(10));
    std::vector<Colonne> colonnes;
    for (const auto& c : def_.colonnes) colonnes.push_back({c.titre, c.largeur, c.cellule.alignement});
    installer_colonnes(std::move(colonnes), def_.choix);

    Bind(wxEVT_LIST_COL_END_DRAG, [this](wxListEvent& e) {
        const int affichee = e.GetColumn();
        CallAfter([this, affichee] {
            if (const int colonne = display_to_logical_col(affichee); colonne >= 0)
                tirees_[this->colonnes()[colonne].titre] = GetColumnWidth(affichee);
        });
        e.Skip();
    });
    Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) {
        if (activer_) activer_();
    });
}

void VirtualListCtrl::set_data(std::vector<Row> lignes) {
    const auto nombre = std::ssize(lignes);
    set_data(LazyNavList([lignes = std::move(lignes)](auto, auto) { return lignes; }, nombre, nombre));
}

void VirtualListCtrl::set_data(LazyNavList lignes) {
    deselectionner();
    lignes_ = std::move(lignes);
    choisie_.reset();
    en_panne_ = false;
    afficher(static_cast<long>(lignes_.size()));
}

void VirtualListCtrl::revenir_en_haut() {
    if (GetItemCount() == 0) return;
    SetItemState(0, wxLIST_STATE_FOCUSED, wxLIST_STATE_FOCUSED);
    EnsureVisible(0);
}

/// Painting can't report an error: the first one is logged, and the rows stay blank until the next load.
const Row* VirtualListCtrl::ligne(long place) const {
    if (en_panne_) return nullptr;
    try {
        return lignes_.trouver(place);
    } catch (...) {
        en_panne_ = true;
        LOG.exception(Journal::ERREUR, "Lecture des lignes");
        return nullptr;
    }
}

const Row* VirtualListCtrl::get_selected() const {
    const long place = selection();
    const Row* row = place < 0 ? nullptr : ligne(place);
    choisie_ = row ? std::optional(*row) : std::nullopt;  // painting other rows drops the window that holds it
    return choisie_ ? &*choisie_ : nullptr;
}

std::string VirtualListCtrl::texte(const Row& ligne, int colonne) const {
    const auto& c = def_.colonnes.at(colonne);
    return c.cellule.texte(ligne, c.colonne);
}

std::string VirtualListCtrl::col_text(long place, int colonne) const {
    const Row* row = ligne(place);
    return row ? texte(*row, colonne) : "";
}

wxColour VirtualListCtrl::couleur_ligne(long place) const {
    const Row* row = def_.couleur ? ligne(place) : nullptr;
    return row ? def_.couleur(*row) : wxColour();
}

void VirtualListCtrl::on_col_click(int colonne) {
    if (trier_) trier_(colonne);
}

/// Texts share the free width, or the lack of it, in proportion to theirs; numbers, and columns that the user drew,
/// keep what they have.
void VirtualListCtrl::ajuster_largeurs() {
    struct Place {
        int largeur;
        bool extensible;
    };
    std::vector<Place> places;
    int libre = largeur_utile(), textes = 0;
    for (int i = 0; i < GetColumnCount(); ++i) {
        const auto& colonne = colonnes()[display_to_logical_col(i)];
        const auto tiree = tirees_.find(colonne.titre);
        const bool extensible = tiree == tirees_.end() && colonne.alignement == Alignement::GAUCHE;
        places.push_back({tiree == tirees_.end() ? FromDIP(colonne.largeur) : tiree->second, extensible});
        libre -= places.back().largeur;
        if (extensible) textes += places.back().largeur;
    }
    for (int i = 0; i < std::ssize(places); ++i) {
        auto [largeur, extensible] = places[i];
        if (extensible) {
            const int part = std::max(libre * largeur / textes, -largeur * RETRAIT_MAX / 100);
            libre -= part;
            textes -= largeur;
            largeur += part;
        }
        SetColumnWidth(i, largeur);
    }
}
