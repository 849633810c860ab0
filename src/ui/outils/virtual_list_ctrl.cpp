#include "ui/outils/virtual_list_ctrl.h"

#include "db/base_model.h"
#include "services/droits/couts.h"
#include "ui/outils/theme.h"
#include "utils/journal.h"
#include "utils/langues.h"

static const Journal LOG("ui.outils.virtual_list_ctrl");
static constexpr int AISE = 4;          // of a cell beyond its text
static constexpr int MESUREES = 100;    // rows that tell what their columns need, before others come into sight
static constexpr std::size_t PRES = 3;  // letters by which a shorter text may be the wider one

std::vector<ColonneListe> intituler(std::vector<ColonneListe> colonnes, const ModelDef& modele) {
    for (auto& c : colonnes)
        if (const ColonneDef* def = *c.titre ? nullptr : modele.colonne(c.colonne)) c.titre = def->titre.c_str();
    return colonnes;
}

VirtualListCtrl::VirtualListCtrl(wxWindow* parent, Def def)
    : ListeColonnes(parent, (def.plusieurs ? 0 : wxLC_SINGLE_SEL) | wxLC_HRULES | wxBORDER_NONE),
      def_(std::move(def)),
      valeurs_(def_.colonnes.size()),
      textes_(def_.colonnes.size()) {
    std::vector<Colonne> colonnes;
    for (const auto& c : def_.colonnes) {
        colonnes.push_back({c.titre, c.largeur, c.cellule.alignement});
        colonnes.back().nom = c.colonne;
        colonnes.back().reserve = reserve_de(c);
    }
    installer_colonnes(std::move(colonnes), def_.choix);

    Bind(wxEVT_LIST_CACHE_HINT, [this](wxListEvent& e) {
        const std::pair lignes(e.GetCacheFrom(), e.GetCacheTo() + 1);
        if (std::exchange(vues_, lignes) != lignes) mesurer(lignes.first, lignes.second, 0);
    });
    reprise_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { Refresh(); });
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

void VirtualListCtrl::set_data(std::vector<Row> lignes, bool incompletes) {
    incompletes_ = incompletes;
    const auto nombre = std::ssize(lignes);
    set_data(LazyNavList([](auto, auto) { return std::vector<Row>(); }, nombre, nombre, std::move(lignes)));
}

void VirtualListCtrl::set_data(DatabaseWorker& db, Lire lire, std::int64_t total, std::vector<Row> premieres) {
    set_data(LazyNavList([&db, lire](std::int64_t debut, std::int64_t limite) { return lire(db, debut, limite); }, total,
                         PREMIERES, std::move(premieres)));
    db_ = &db;
    lire_ = std::move(lire);
}

/// Drawing waits for nobody: the row that it lacks comes later, or once the server is back.
void VirtualListCtrl::lire_autour() {
    if (!db_ || lecture_.en_cours() || !demandee_) return;
    const auto debut = lignes_.autour(*std::exchange(demandee_, std::nullopt));
    lecture_.demander(
        *db_, [lire = lire_, debut, limite = lignes_.fenetre()](DatabaseWorker& db) { return lire(db, debut, limite); },
        [this, debut](std::vector<Row> lignes) {
            lignes_.recevoir(debut, std::move(lignes));
            demandee_.reset();
            if (vues_.second) mesurer(vues_.first, vues_.second, 0);
            Refresh();
        },
        [this](const std::string& message) {
            LOG.avertir("Lecture des lignes : %s", {message});
            constexpr int DELAI_MS = 2000;
            demandee_.reset();
            reprise_.StartOnce(DELAI_MS);
        });
}

void VirtualListCtrl::set_data(LazyNavList lignes) {
    db_ = nullptr;
    lecture_.oublier();
    demandee_.reset();
    deselectionner();
    lignes_ = std::move(lignes);
    choisie_.reset();
    en_panne_ = false;
    afficher(static_cast<long>(lignes_.size()));
    mesurer();
    remesurer();
    repartir_largeurs();
}

void VirtualListCtrl::completer(std::vector<Row> lignes) {
    incompletes_ = false;
    lignes_.recevoir(0, std::move(lignes));
    mesurer();
    repartir_largeurs();
    Refresh();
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

/// For drawing and measuring: null until it is read.
const Row* VirtualListCtrl::ligne(long place) const {
    if (!db_ || lignes_.est_lue(place)) return lire_ligne(place);
    if (!std::exchange(demandee_, place)) {
        auto* moi = const_cast<VirtualListCtrl*>(this);  // what is drawn doesn't change before this returns
        moi->CallAfter([moi] { moi->lire_autour(); });
    }
    return nullptr;
}

/// Painting can't report an error: the first one is logged, and the rows stay blank until the next load.
const Row* VirtualListCtrl::lire_ligne(long place) const {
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
    const Row* row = place < 0 ? nullptr : lire_ligne(place);
    choisie_ = row ? std::optional(*row) : std::nullopt;  // painting other rows drops the window that holds it
    return choisie_ ? &*choisie_ : nullptr;
}

std::vector<Row> VirtualListCtrl::get_all_selected() const {
    std::vector<Row> choisies;
    for (long place = selection(); place >= 0; place = selection(place))
        if (const Row* row = lire_ligne(place)) choisies.push_back(*row);
    return choisies;
}

std::string VirtualListCtrl::texte(const Row& ligne, int colonne) const {
    const auto& c = def_.colonnes.at(colonne);
    if (incompletes_ && !ligne.contient(c.colonne)) return "…";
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

void VirtualListCtrl::mesurer() {
    vues_ = {};
    mesurer(0, MESUREES, PRES);
}

/// Measures the longest cells of these rows, and those that are shorter by less than `pres` letters. Columns move for what would
/// be cut in the middle of a number, or had nothing to say so far.
void VirtualListCtrl::mesurer(long de, long a, std::size_t pres) {
    bool autres = false;
    for (long place = de; place < std::min<long>(GetItemCount(), a); ++place) {
        const Row* row = ligne(place);
        for (const int colonne : row ? visibles() : std::vector<int>()) {
            const auto i = static_cast<std::size_t>(colonne);
            const std::string cellule = texte(*row, colonne);
            auto nature = largeurs::nature(cellule, colonnes()[i].alignement);
            if (nature == largeurs::Cellule::VIDE) continue;
            if (def_.colonnes[i].cellule.entiere) nature = largeurs::Cellule::VALEUR;
            auto& [lettres, largeur, longue] = (nature == largeurs::Cellule::VALEUR ? valeurs_ : textes_)[i];
            if (cellule.size() + pres <= lettres) continue;
            lettres = std::max(lettres, cellule.size());
            const int ici = largeur_entiere(logical_to_display_col(colonne), cellule, GetFont()) + FromDIP(AISE);
            if (ici <= largeur) continue;
            autres = autres || nature == largeurs::Cellule::VALEUR || largeur == 0;
            largeur = ici;
            longue = cellule;
        }
    }
    if (autres) remesurer();
}

largeurs::Colonne VirtualListCtrl::besoin(int colonne, const wxFont& police) const {
    const auto i = static_cast<std::size_t>(colonne);
    const auto largeur = [&](const Longue& longue) {
        if (!longue.largeur || police == GetFont()) return longue.largeur;
        return largeur_entiere(logical_to_display_col(colonne), longue.cellule, police) + FromDIP(AISE);
    };
    largeurs::Colonne besoin;
    besoin.valeur = largeur(valeurs_[i]);
    besoin.texte = largeur(textes_[i]);
    besoin.code = largeur_du_code(textes_[i].cellule, police);
    besoin.nom = nomme(colonne);
    return besoin;
}

/// The column that names the record, or the widest text where a number does.
bool VirtualListCtrl::nomme(int colonne) const {
    const auto est_nom = [this](int i) {
        const auto& nom = def_.colonnes[static_cast<std::size_t>(i)].colonne;
        return def_.modele && nom == def_.modele->libelle && nom != def_.modele->code;
    };
    const auto texte = [this](int i) {
        return textes_[static_cast<std::size_t>(i)].largeur ? colonnes()[static_cast<std::size_t>(i)].largeur : 0;
    };
    if (std::ranges::any_of(visibles(), est_nom)) return est_nom(colonne);
    return texte(colonne) && colonne == *std::ranges::max_element(visibles(), {}, texte);
}
