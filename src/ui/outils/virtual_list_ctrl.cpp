#include "ui/outils/virtual_list_ctrl.h"

#include "db/base_model.h"
#include "services/droits/couts.h"
#include "ui/outils/theme.h"
#include "utils/journal.h"
#include "utils/langues.h"

static const Journal LOG("ui.outils.virtual_list_ctrl");
static constexpr int AISE = 4;                    // of a cell beyond its text
static constexpr int MESUREES = 100;              // rows that tell what their columns need
static constexpr int LONGUE = 150, LETTRES = 21;  // texts that may be cut: shorter ones are codes, phones, dates and states
static constexpr int RETRAIT_MAX = 40;            // %; beyond it the list scrolls sideways

std::vector<ColonneListe> intituler(std::vector<ColonneListe> colonnes, const ModelDef& modele) {
    for (auto& c : colonnes)
        if (const ColonneDef* def = *c.titre ? nullptr : modele.colonne(c.colonne)) c.titre = def->titre.c_str();
    return colonnes;
}

VirtualListCtrl::VirtualListCtrl(wxWindow* parent, Def def)
    : ListeColonnes(parent, (def.plusieurs ? 0 : wxLC_SINGLE_SEL) | wxLC_HRULES | wxBORDER_NONE),
      def_(std::move(def)) {
    SetFont(ui::font(10));
    std::vector<Colonne> colonnes;
    for (const auto& c : def_.colonnes) {
        colonnes.push_back({c.titre, c.largeur, c.cellule.alignement});
        colonnes.back().nom = c.colonne;
        colonnes.back().reserve = reserve_de(c);
    }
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
    if (def_.plusieurs) dire_les_plages();
}

Reserve VirtualListCtrl::reserve_de(const ColonneListe& c) const {
    const Reserve de_la_table = def_.modele ? def_.modele->reserve(c.colonne) : Reserve::AUCUNE;
    if (de_la_table == Reserve::PERSONNEL) return est_cachee(*def_.modele, c.colonne) ? Reserve::PERSONNEL : Reserve::AUCUNE;
    return de_la_table == Reserve::AUCUNE ? reserve(c.cellule.donnee) : de_la_table;
}

/// The toolkit says nothing of the rows that Shift adds.
void VirtualListCtrl::dire_les_plages() {
    const auto dire = [this](auto& e) {
        e.Skip();
        CallAfter([this] {
            wxListEvent selection(wxEVT_LIST_ITEM_SELECTED, GetId());
            selection.SetEventObject(this);
            ProcessWindowEvent(selection);
        });
    };
    zone_des_lignes()->Bind(wxEVT_LEFT_UP, [dire](wxMouseEvent& e) { dire(e); });
    zone_des_lignes()->Bind(wxEVT_KEY_UP, [dire](wxKeyEvent& e) { dire(e); });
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
    mesurer();
    repartir_largeurs();
}

void VirtualListCtrl::compter(std::int64_t lignes) {
    if (lignes == lignes_.size()) return;
    lignes_.compter(lignes);
    afficher(static_cast<long>(lignes));
}

void VirtualListCtrl::choisir(long place) {
    deselectionner();
    choisie_.reset();
    if (place < 0) return;
    SetItemState(place, wxLIST_STATE_SELECTED | wxLIST_STATE_FOCUSED, wxLIST_STATE_SELECTED | wxLIST_STATE_FOCUSED);
    EnsureVisible(place);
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

std::vector<Row> VirtualListCtrl::get_all_selected() const {
    std::vector<Row> choisies;
    for (long place = selection(); place >= 0; place = selection(place))
        if (const Row* row = ligne(place)) choisies.push_back(*row);
    return choisies;
}

std::string VirtualListCtrl::texte(const Row& ligne, int colonne) const {
    const auto& c = def_.colonnes.at(colonne);
    const ColonneDef* def = def_.modele ? def_.modele->colonne(c.colonne) : nullptr;
    if (const auto* entrees = def ? def->entrees() : nullptr; entrees && c.cellule.texte == cellule::texte.texte)
        if (const auto it = std::ranges::find(*entrees, ligne[c.colonne], &EntreeDef::valeur); it != entrees->end())
            return tr(it->libelle);
    if (def && def->vers && c.cellule.texte == cellule::texte.texte)
        if (const Value& nom = ligne[modeles::nom_de(c.colonne)]; !nom.est_vide()) return nom.texte();
    return c.cellule.texte(ligne, c.colonne);
}

std::vector<ColonneTableau> VirtualListCtrl::colonnes_de_tableau(const std::vector<int>& colonnes) const {
    std::vector<ColonneTableau> choisies;
    for (const int i : colonnes) {
        const auto& [titre, colonne, largeur, cellule] = def_.colonnes.at(static_cast<std::size_t>(i));
        const bool ecrite = cellule.donnee == Donnee::TEXTE;
        auto& c =
            choisies.emplace_back(std::string(colonne), titre, cellule.donnee, largeur, ecrite ? "" : cellule.texte({}, ""));
        c.alignement = cellule.alignement;
        c.reserve = reserve_de(def_.colonnes.at(static_cast<std::size_t>(i)));
    }
    return choisies;
}

std::vector<Value> VirtualListCtrl::valeurs(const Row& ligne, const std::vector<int>& colonnes) const {
    std::vector<Value> valeurs;
    for (const int i : colonnes) {
        const ColonneListe& c = def_.colonnes.at(static_cast<std::size_t>(i));
        valeurs.push_back(c.cellule.donnee == Donnee::TEXTE ? Value(texte(ligne, i)) : ligne[c.colonne]);
    }
    return valeurs;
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

/// What the columns need to show their rows whole. It only grows, so that they stand still from page to page.
void VirtualListCtrl::mesurer() {
    const auto retenir = [this](int colonne, const std::string& texte) {
        besoins_[colonne] = std::max(besoins_[colonne], largeur_entiere(logical_to_display_col(colonne), texte) + FromDIP(AISE));
    };
    const int n = static_cast<int>(colonnes().size());
    besoins_.resize(static_cast<std::size_t>(n));
    for (int i = 0; i < n; ++i) retenir(i, tr_libelle(colonnes()[i].titre) + (i == tri() ? " ▲" : ""));
    for (long place = 0; place < std::min<long>(GetItemCount(), MESUREES); ++place)
        if (const Row* row = ligne(place))
            for (int i = 0; i < n; ++i) retenir(i, texte(*row, i));
}

/// Texts share the free width in proportion to theirs, then all columns. Where width lacks or a text is cut, every column first
/// gives what its rows leave empty, then the long texts a part of theirs, unless the list scrolls sideways all the same. Columns
/// that the user drew keep what they have.
void VirtualListCtrl::ajuster_largeurs() {
    struct Place {
        int largeur, vide, nom, besoin;
        bool texte, tiree, nomme;  // the last one names the record: it gives way after the others
    };
    const int longue = std::max(FromDIP(LONGUE), LETTRES * GetCharWidth());
    std::vector<Place> places;
    int libre = largeur_utile();
    for (int i = 0; i < GetColumnCount(); ++i) {
        const int logique = display_to_logical_col(i);
        const auto& colonne = colonnes()[logique];
        const auto tiree = tirees_.find(colonne.titre);
        const bool entiere = def_.colonnes[logique].cellule.entiere;
        const int besoin = besoins_.empty() ? 0 : besoins_[logique];
        const bool courte = besoin <= longue;
        const int largeur =
            tiree == tirees_.end() ? std::max(FromDIP(colonne.largeur), entiere || courte ? besoin : 0) : tiree->second;
        const int vide = besoins_.empty() ? 0 : std::max(0, largeur - besoin);
        const int nom = std::max(0, besoin - FromDIP(130));  // dates and states have no use for more
        const bool code = def_.modele && def_.colonnes[logique].colonne == def_.modele->code;
        const bool nomme = def_.modele && def_.colonnes[logique].colonne == def_.modele->libelle;
        places.push_back({largeur, vide, nom, besoin, colonne.alignement == Alignement::GAUCHE && !entiere && !code,
                          tiree != tirees_.end(), nomme});
        libre -= largeur;
    }
    const auto partager = [&](const auto& part_de) {
        int total = 0;
        for (const Place& p : places) total += p.tiree ? 0 : part_de(p);
        for (Place& p : places) {
            const int part = p.tiree ? 0 : part_de(p);
            if (!part) continue;
            const int change = std::max(libre * part / total, -part);
            total -= part;
            p.largeur += change;
            libre -= change;
        }
    };
    int manques = 0;
    for (const Place& p : places) manques += p.tiree ? 0 : std::max(0, p.besoin - p.largeur);
    libre -= manques;
    if (libre < 0) partager([](const Place& p) { return p.vide; });
    libre += manques;
    const auto retrait = [longue](const Place& p) {
        return p.texte && !p.tiree && p.largeur > longue ? p.largeur * RETRAIT_MAX / 100 : 0;
    };
    int retraits = 0;
    for (const Place& p : places) retraits += retrait(p);
    const bool noms = std::ranges::any_of(places, [](const Place& p) { return p.texte && !p.tiree && p.nom; });
    for (Place& p : places)  // first what is cut
        if (const int manque = std::min(std::max(0, libre), p.tiree ? 0 : p.besoin - p.largeur); manque > 0)
            p.largeur += manque, libre -= manque;
    if (libre >= 0) {
        // Names twice as wide as they need are enough. Beyond, on a wide screen, figures would stand far from the name that they
        // belong to: all columns share what is left.
        const auto texte = [noms](const Place& p) { return !p.texte || p.tiree ? 0 : noms ? p.nom : p.largeur; };
        int textes = 0;
        for (const Place& p : places) textes += texte(p);
        const int reste = std::max(0, libre - textes);
        libre -= reste;
        partager(texte);
        libre += reste;
        partager([](const Place& p) { return p.largeur; });
    } else if (libre + retraits >= 0) {
        for (const bool nomme : {false, true}) partager([&](const Place& p) { return p.nomme == nomme ? retrait(p) : 0; });
    } else {
        // It scrolls sideways: a figure at the edge is whole or not there yet, since half of one is another figure.
        int place = largeur_utile();
        auto coupee = places.begin();
        while (coupee != places.end() && coupee->largeur <= place) place -= coupee++->largeur;
        const auto texte = [](const Place& p) { return p.texte && !p.tiree ? p.largeur : 0; };
        const auto nom = std::ranges::max_element(places.begin(), coupee, {}, texte);
        if (nom != coupee && !nom->tiree) nom->largeur += place;
    }
    for (int i = 0; i < std::ssize(places); ++i) SetColumnWidth(i, places[i].largeur);
}
