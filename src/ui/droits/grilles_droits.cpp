/*
 * Keeps grids of rights whose boxes come from a list of cases, not from the text of the cells.
 * remplir() asks its caller for the state of each box and stores it twice: one copy follows the
 * clicks, the other stays as read, and comparing them tells what is left to save. The base class
 * works in grid positions, shifted by the "Tout" row and column; the derived grids count from the
 * first real box. Those turn rights into boxes in load() and back in save() or collecter(), so
 * both ways must number rows and columns alike.
 */
#include "ui/droits/grilles_droits.h"

#include "base/textes.h"
#include "modules/modeles.h"
#include "services/droits/acces.h"
#include "services/droits/ressources.h"

#include <wx/renderer.h>
#include <numeric>

using ui::C;

// A grid of ticks --------------------------------------------------------------------------------------------

namespace {
constexpr int HAUTEUR = 24, TOUT = 46, LIBELLE_MIN = 150, LIBELLE_MAX = 300, MARGE_TITRE = 14, LIGNE_TITRE = 16;
}

/// A box as those of the forms; a greyed one, or one for a whole row, lies on grey.
class GrilleCoches::Coche : public wxGridCellRenderer {
public:
    void Draw(wxGrid& grille, wxGridCellAttr&, wxDC& dc, const wxRect& place, int rangee, int colonne, bool) override {
        auto& coches = static_cast<GrilleCoches&>(grille);
        const auto etat = coches.montree(rangee, colonne);
        const bool tout = colonne == 0 || rangee < coches.tete();
        dc.SetPen(*wxTRANSPARENT_PEN);
        // The state is empty in the corner alone, and there `tout` is true, so this test does not
        // read through an empty optional.
        dc.SetBrush(wxBrush(tout || !etat->libre ? C::BG : C::SURFACE));
        dc.DrawRectangle(place);
        // A "Tout" that covers no free box is not drawn: an administrator's boxes, all greyed, are
        // shown without it.
        if (!etat || !etat->existe || (tout && !etat->libre)) return;
        auto& dessin = wxRendererNative::Get();
        int allure = wxCONTROL_NONE;
        if (etat->cochee) allure |= wxCONTROL_CHECKED;
        if (!etat->libre) allure |= wxCONTROL_DISABLED;
        dessin.DrawCheckBox(&grille, dc, wxRect(dessin.GetCheckBoxSize(&grille)).CentreIn(place), allure);
    }
    wxSize GetBestSize(wxGrid& grille, wxGridCellAttr&, wxDC&, int, int) override {
        return ui::a_l_echelle(grille, wxSize(20, 20));
    }
    wxGridCellRenderer* Clone() const override { return new Coche; }
};

// The base class is built before the members, so the size is read while `colonnes` still holds its
// columns.
GrilleCoches::GrilleCoches(wxWindow* parent, std::vector<Colonne> colonnes, Forme forme)
    : Grid(parent, 0, ui::Entrees(colonnes.size() + 1)),
      colonnes_(std::move(colonnes)),
      forme_(forme) {
    SetColLabelValue(0, a_traduire("Tout"));
    SetColSize(0, FromDIP(TOUT));
    SetDefaultRenderer(new Coche);
    EnableEditing(false);
    DisableDragColSize();
    DisableDragRowSize();
    DisableDragGridSize();
    SetSelectionMode(wxGridSelectNone);
    SetTabBehaviour(Tab_Leave);
    SetDefaultRowSize(FromDIP(HAUTEUR));
    SetMinSize(FromDIP(wxSize(300, 150)));

    // The event is not skipped, so wxGrid leaves the click to this code: it must move focus and
    // cursor itself, and the space bar then acts there.
    const auto clic = [this](wxGridEvent& e) {
        SetFocus();
        SetGridCursor(e.GetRow(), e.GetCol());
        basculer(e.GetRow(), e.GetCol());
    };
    Bind(wxEVT_GRID_CELL_LEFT_CLICK, clic);
    Bind(wxEVT_GRID_CELL_LEFT_DCLICK, clic);  // the second of two quick clicks
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_SPACE && GetNumberRows())
            basculer(GetGridCursorRow(), GetGridCursorCol());
        else
            e.Skip();
    });
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        ajuster_colonnes();
        e.Skip();
    });
}

// Unsaved ticks are lost here, so a caller must have saved or collected them. Three names and four
// columns give 12 cases, with row 2, column 1 at index 2 * 4 + 1 = 9.
void GrilleCoches::remplir(const std::vector<std::string>& lignes, const std::function<Case(int, int)>& lire) {
    BeginBatch();
    if (GetNumberRows()) DeleteRows(0, GetNumberRows());
    cases_.clear();
    for (int i = 0; i < std::ssize(lignes); ++i)
        for (int j = 0; j < colonnes(); ++j) cases_.push_back(lire(i, j));
    lues_ = cases_;
    // The cases must be there before the rows: tete() is 0 while they are empty, and the renderer
    // reads them. Without names there are no rows, not even "Tout".
    if (!cases_.empty()) AppendRows(tete() + static_cast<int>(lignes.size()));
    if (tete()) SetRowLabelValue(0, en_wx(tr("Tout")));
    libelles_ = lignes;
    ajuster_colonnes();
    EndBatch();
}

bool GrilleCoches::ligne_modifiee(int ligne) const {
    for (int j = 0; j < colonnes(); ++j)
        if (!(en(ligne, j) == lues_[indice(ligne, j)])) return true;
    return false;
}

/// The boxes that the one at this place on screen stands for: itself, or a whole row or column.
template <class Fonction>
void GrilleCoches::pour_chacune(int rangee, int colonne, const Fonction& fonction) {
    // A negative index means all of them. Below a "Tout" row, grid row 0, column 3 gives l = -1, c
    // = 2: that column in all rows. Grid row 4, column 0 gives l = 3, c = -1: the whole of row 3.
    const int l = rangee - tete(), c = colonne - 1;
    for (int i = l < 0 ? 0 : l; i < (l < 0 ? lignes() : l + 1); ++i)
        for (int j = c < 0 ? 0 : c; j < (c < 0 ? colonnes() : c + 1); ++j) fonction(cases_[indice(i, j)]);
}

/// Nothing in the corner.
std::optional<GrilleCoches::Case> GrilleCoches::montree(int rangee, int colonne) {
    if (rangee < tete() && colonne == 0) return {};
    if (rangee >= tete() && colonne > 0) return en(rangee - tete(), colonne - 1);
    // Ticked and greyed are the neutral values for the loop below. Greyed boxes have no say in the
    // tick: a free ticked box beside a greyed empty one gives "Tout" ticked. If none is free,
    // basculer() ignores the result.
    Case tout{true, false};
    pour_chacune(rangee, colonne, [&](const Case& une) {
        tout.libre |= une.libre;
        tout.cochee &= une.cochee || !une.libre;
    });
    return tout;
}

void GrilleCoches::basculer(int rangee, int colonne) {
    const auto etat = montree(rangee, colonne);
    if (!etat || !etat->libre) return;
    // The boxes take the opposite of the state shown before the change. With four ticks out of
    // five free boxes "Tout" is empty, so a click ticks the fifth; the next one clears all five.
    pour_chacune(rangee, colonne, [&](Case& une) {
        if (une.libre) une.cochee = !etat->cochee;
    });
    // The whole window is redrawn, since one box may also change the "Tout" of its row and of its
    // column.
    GetGridWindow()->Refresh();
}

/// Columns share the width, without those that no row has a box in. Titles too wide for them stand on several lines, and so do
/// the names of the rows.
void GrilleCoches::ajuster_colonnes() {
    const wxFont police = GetLabelFont();
    const auto largeur = [&](const std::string& texte) {
        int l = 0, h = 0;
        GetTextExtent(en_wx(texte), &l, &h, nullptr, nullptr, &police);
        return l + FromDIP(MARGE_TITRE);
    };
    const auto sert = [this](int j) {
        bool une = cases_.empty();
        for (int i = 0; i < lignes(); ++i) une |= en(i, j).existe;
        return une;
    };
    std::vector<int> mots;  // the longest of each title; 0 hides the column
    for (int j = 0; j < colonnes(); ++j) {
        mots.push_back(0);
        if (!sert(j)) continue;
        for (const auto& mot : decouper(colonnes_[j].titre, " ")) mots.back() = std::max(mots.back(), largeur(mot));
    }
    const auto total = [&](int commune) {
        return std::accumulate(mots.begin(), mots.end(), 0,
                               [&](int n, int mot) { return n + (mot ? std::max(mot, commune) : 0); });
    };
    const int place = GetSize().x - FromDIP(TOUT) - wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, this);
    // Narrows the shared width until the names of the rows have their room. With longest words of
    // 50, 60 and 90 and 205 pixels free, 76 gives 76 + 76 + 90 = 242, and the loop stops at 55: 55
    // + 60 + 90 = 205. At 0 the columns may still be too wide.
    int commune = FromDIP(forme_.largeur_colonne);
    while (commune > 0 && total(commune) > place - FromDIP(forme_.largeur_libelles)) --commune;
    const int reste = place - total(commune);  // where columns scroll sideways all the same, names have their room
    SetRowLabelSize(FromDIP(LIBELLE_MIN) <= reste ? std::min(reste, FromDIP(LIBELLE_MAX)) : FromDIP(forme_.largeur_libelles));

    int lignes = 1;
    for (int j = 0; j < colonnes(); ++j) {
        const std::string& titre = colonnes_[j].titre;
        SetColSize(j + 1, mots[j] ? std::max(commune, mots[j]) : 0);
        if (!mots[j]) continue;
        const bool plie = largeur(titre) > GetColSize(j + 1);
        SetColLabelValue(j + 1, en_wx(plie ? remplacer(titre, " ", "\n") : titre));
        if (plie) lignes = std::max(lignes, static_cast<int>(decouper(titre, " ").size()));
    }
    if (!colonnes_.front().groupe.empty()) ++lignes;
    SetColLabelSize(FromDIP(14 + LIGNE_TITRE * lignes));

    wxClientDC dc(this);
    const std::unique_ptr<wxGraphicsContext> gc(wxGraphicsContext::Create(dc));
    // The names are cut afresh from `libelles_`, which keeps them whole, so old breaks go when the
    // window widens. The width read here is the one set by SetRowLabelSize() above.
    for (int i = 0; i < std::ssize(libelles_); ++i) {
        const auto pliees =
            vn_theme::en_lignes(*gc, libelles_[i], GetDefaultCellFont(), GetRowLabelSize() - FromDIP(MARGE_TITRE + 10));
        SetRowLabelValue(tete() + i, en_wx(joindre(pliees, "\n")));
        SetRowSize(tete() + i, FromDIP(HAUTEUR) + (static_cast<int>(pliees.size()) - 1) * GetCharHeight());
    }
}

/// Each column draws its part of the title of the group.
void GrilleCoches::DrawColLabel(wxDC& dc, int colonne) {
    wxRect place(GetColLeft(colonne), 0, GetColSize(colonne), GetColLabelSize());
    const wxDCClipper dedans(dc, place);
    dc.SetPen(wxPen(C::BORDER));
    dc.DrawLine(place.GetBottomLeft(), place.GetBottomRight());
    dc.SetFont(GetLabelFont());
    const auto groupe = [&](int c) { return c > 0 && c <= colonnes() ? colonnes_[c - 1].groupe : std::string(); };
    if (const std::string ici = groupe(colonne); !ici.empty()) {
        int premiere = colonne, derniere = colonne;
        while (groupe(premiere - 1) == ici) --premiere;
        while (groupe(derniere + 1) == ici) ++derniere;
        const int gauche = GetColLeft(premiere), haut = FromDIP(LIGNE_TITRE + 8);
        dc.SetTextForeground(C::TEXT);
        // The title is centred on the full width of the group, the same for each of its columns;
        // the clipping above lets through the part over this column, and the parts join into one
        // title.
        DrawTextRectangle(dc, en_wx(ici), wxRect(gauche, 0, GetColRight(derniere) - gauche, haut), wxALIGN_CENTRE,
                          wxALIGN_CENTRE);
        if (colonne == premiere) dc.DrawLine(place.GetTopLeft(), place.GetBottomLeft());
        place = wxRect(place.x, haut, place.width, place.height - haut);
    }
    dc.SetTextForeground(C::TEXT2);
    DrawTextRectangle(dc, GetColLabelValue(colonne), place, wxALIGN_CENTRE, wxALIGN_CENTRE);
}

// The three of them -------------------------------------------------------------------------------------------

static std::vector<std::string> libelles(const std::vector<Row>& ressources) {
    std::vector<std::string> noms;
    for (const Row& r : ressources) noms.push_back(tr_libelle(r.texte("libelle", r.texte("table_name"))));
    return noms;
}

PermGrid::PermGrid(wxWindow* parent)
    : GrilleCoches(parent,
                   [] {
                       auto colonnes = une_par(Permission::tous());
                       // The box of acts goes first, so the permission at index k of
                       // Permission::tous() stands in column k + 1.
                       colonnes.insert(colonnes.begin(), {tr("Autoriser")});
                       return colonnes;
                   }(),
                   {.largeur_colonne = 76, .largeur_libelles = 220}) {}

/// An act has a box of its own, the first: who ticks "Lister" for everything lets nobody purge nor restore.
std::optional<Permission> PermGrid::permission(int ligne, int colonne) const {
    // For an act, column 0 is stored as the LIST permission and the others have no box; for other
    // resources column 0 has none and column 3 is Permission::tous()[2].
    if (actes_[ligne]) return colonne ? std::nullopt : std::optional(Permission("LIST"));
    return colonne ? std::optional(Permission::tous()[colonne - 1]) : std::nullopt;
}

void PermGrid::load(DatabaseWorker& db, const Row& role, const std::vector<Row>& ressources) {
    role_id_ = role.entier("id");
    ressources_.clear();
    actes_.clear();
    for (const Row& r : ressources) {
        ressources_.push_back(r.entier("id"));
        actes_.push_back(ressources::est_acte(r.texte("table_name")));
    }
    auto permises = droits_model::permissions_du_role(db, role_id_);
    const bool tout = role.vrai("est_administrateur");
    remplir(libelles(ressources), [&](int ligne, int colonne) {
        const auto offerte = permission(ligne, colonne);
        // For an administrator the boxes on offer are ticked and greyed, so no row can change and
        // save() finds none to write.
        return Case{.cochee = offerte && (tout || permises[ressources_[ligne]].contains(*offerte)),
                    .libre = offerte && !tout,
                    .existe = offerte.has_value()};
    });
}

void PermGrid::save(DatabaseWorker& db) {
    acces::ParRessource changees, lues;
    for (int i = 0; i < std::ssize(ressources_); ++i) {
        if (!ligne_modifiee(i)) continue;
        // Both entries are made even if no box is ticked: a row cleared of its ticks must reach
        // the write as an empty set.
        auto &permises = changees[ressources_[i]], &avant = lues[ressources_[i]];
        for (int j = 0; j <= std::ssize(Permission::tous()); ++j) {
            const auto offerte = permission(i, j);
            if (offerte && en(i, j).cochee) permises.insert(*offerte);
            if (offerte && lue(i, j).cochee) avant.insert(*offerte);
        }
    }
    acces::definir_permissions(db, role_id_, changees, lues);
    // Not reached if the write throws, so the ticks still count as modified and can be saved
    // again.
    enregistree();
}

DepotDroitsGrid::DepotDroitsGrid(wxWindow* parent, DatabaseWorker& db)
    : GrilleCoches(parent, une_par(DroitDepot::tous()), {.largeur_colonne = 92, .largeur_libelles = 200}),
      depots_(modeles::choix_parmi(db, DEPOTS)) {}

void DepotDroitsGrid::load(DatabaseWorker& db, std::int64_t utilisateur_id) {
    // The key 0 skips the read and leaves all boxes empty.
    auto droits = utilisateur_id ? droits_model::droits_depots(db, utilisateur_id) : droits_model::DroitsDepots();
    std::vector<std::string> noms;
    for (const auto& depot : depots_) noms.push_back(depot.libelle);
    remplir(noms, [&](int ligne, int colonne) {
        return Case{droits[depots_[ligne].valeur.texte()].contains(DroitDepot::tous()[colonne])};
    });
}

void DepotDroitsGrid::save(DatabaseWorker& db, std::int64_t utilisateur_id) const {
    // A depot without ticks gets no entry in this map.
    droits_model::DroitsDepots droits;
    for (int i = 0; i < std::ssize(depots_); ++i)
        for (int j = 0; const auto droit : DroitDepot::tous())
            if (en(i, j++).cochee) droits[depots_[i].valeur.texte()].insert(droit);
    acces::definir_droits_depots(db, utilisateur_id, droits);
}

/// The channel and the permission of each column.
static std::vector<std::pair<Canal, Permission>> colonnes_des_canaux() {
    // The channel is the outer loop so that its columns touch, as DrawColLabel() needs to write
    // the group once. load() and collecter() number columns by this order.
    std::vector<std::pair<Canal, Permission>> colonnes;
    for (const Canal canal : canaux::PLAFONNES)
        for (const Permission permission : canaux::RETIRABLES) colonnes.emplace_back(canal, permission);
    return colonnes;
}

CanalGrid::CanalGrid(wxWindow* parent)
    : GrilleCoches(parent,
                   [] {
                       std::vector<Colonne> colonnes;
                       for (const auto& [canal, permission] : colonnes_des_canaux())
                           colonnes.push_back({permission.libelle(), canaux::libelle(canal)});
                       return colonnes;
                   }(),
                   {.largeur_colonne = 76, .largeur_libelles = 220, .tout_en_haut = false}) {}

void CanalGrid::load(const std::vector<Row>& ressources, const std::map<std::int64_t, Permissions>& permis, Retraits retraits,
                     bool administrateur) {
    ressources_.clear();
    std::vector<Permissions> tenues;
    for (const Row& r : ressources) {
        ressources_.push_back(r.texte("table_name"));
        // A right on one's own records is a right that the channel may take away.
        auto& de_base = tenues.emplace_back();
        if (const auto du_role = permis.find(r.entier("id")); du_role != permis.end())
            for (const auto permission : du_role->second) de_base.insert(permission.de_base());
    }
    const auto colonnes = colonnes_des_canaux();
    remplir(libelles(ressources), [&](int ligne, int colonne) {
        const auto [canal, permission] = colonnes[colonne];
        // A right the role lacks is greyed and empty; one it holds is ticked unless withdrawn.
        const bool tenue = administrateur || tenues[ligne].contains(permission);
        return Case{tenue && !retraits[canal][ressources_[ligne]].contains(permission), tenue && !administrateur};
    });
}

void CanalGrid::collecter(Retraits& retraits) const {
    const auto colonnes = colonnes_des_canaux();
    for (int i = 0; i < std::ssize(ressources_); ++i)
        for (int j = 0; j < std::ssize(colonnes); ++j) {
            // A greyed box may be empty only because the role lacks the right; reading it as a
            // withdrawal would add one that nobody chose.
            if (!en(i, j).libre) continue;
            const auto [canal, permission] = colonnes[j];
            auto& du_canal = retraits[canal];
            auto& retirees = du_canal[ressources_[i]];
            en(i, j).cochee ? (void)retirees.erase(permission) : (void)retirees.insert(permission);
            // An empty set would make the map differ from one without the entry, and the network
            // tab compares whole maps.
            if (retirees.empty()) du_canal.erase(ressources_[i]);
        }
}
