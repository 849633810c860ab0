/*
 * Makes windows fit a limited size. What is too high goes into a scrolling zone: `ajouter` does it
 * for a dialog and `adapter_onglets` for the pages of its notebooks, both by moving windows and
 * sizers under a new parent. What is too wide is folded by `replier_largeur`, which goes down
 * through `plier_sizer` and `plier_fenetre` and is called again for each nested panel. `Tableau`
 * gives lists and grids a common form, so that widths can be measured and shared out. No state is
 * kept between calls: the sizers and minimum sizes themselves carry the result, and folding is not
 * undone here.
 */
#include "ui/outils/defilement.h"

#include "ui/outils/ecran.h"
#include "ui/outils/liste_colonnes.h"
#include "ui/outils/widgets.h"

#include <wx/bookctrl.h>
#include <wx/statline.h>
#include <wx/wrapsizer.h>
#include <algorithm>
#include <numeric>
#include <typeinfo>
#include <vector>

namespace defilement {
namespace {

using ecran::ZoneDefilante;

constexpr int PLANCHER = 80;   // nothing is folded below this width
constexpr int ABREGE = 24;     // what is left of a text that may be cut
constexpr int SERRE_MAX = 35;  // %: what the fields of a row can do without

/// Depth first, each child before its own; other top-level windows are left out.
std::vector<wxWindow*> descendants(wxWindow* fenetre) {
    std::vector<wxWindow*> tous;
    for (wxWindow* enfant : fenetre->GetChildren()) {
        if (enfant->IsTopLevel()) continue;
        tous.push_back(enfant);
        for (wxWindow* f : descendants(enfant)) tous.push_back(f);
    }
    return tous;
}

template <class T>
std::vector<T*> descendants_de(wxWindow* fenetre) {
    std::vector<T*> retenus;
    for (wxWindow* f : descendants(fenetre))
        if (auto* t = dynamic_cast<T*>(f)) retenus.push_back(t);
    return retenus;
}

int largeur_barre(const wxWindow* fenetre) {
    return std::max(0, wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, fenetre));
}

wxSize decorations(const wxWindow* fenetre) {
    wxSize d = fenetre->GetSize() - fenetre->GetClientSize();
    d.IncTo({0, 0});
    return d;
}

/// The windows that a sizer places and whose parent is `parent`, nested sizers included.
void fenetres_du_sizer(wxSizer* sizer, const wxWindow* parent, std::vector<wxWindow*>& res) {
    // The box of a static box sizer is a window but not one of its items, so it is added by hand.
    // Windows created as children of the box fail the parent test below and move along with it.
    if (auto* cadre = dynamic_cast<wxStaticBoxSizer*>(sizer); cadre && cadre->GetStaticBox()->GetParent() == parent)
        res.push_back(cadre->GetStaticBox());
    for (wxSizerItem* item : sizer->GetChildren()) {
        if (item->IsSizer())
            fenetres_du_sizer(item->GetSizer(), parent, res);
        else if (item->IsWindow() && item->GetWindow()->GetParent() == parent)
            res.push_back(item->GetWindow());
    }
}

void deplacer(wxSizer* sizer, wxWindow* de, wxWindow* vers) {
    // Collected before the first move. The sizers stay as they are; only the parent of the windows
    // changes.
    std::vector<wxWindow*> fenetres;
    fenetres_du_sizer(sizer, de, fenetres);
    for (wxWindow* f : fenetres) f->Reparent(vers);
}

/// Puts the whole layout of a window into a scrolling zone.
void envelopper(wxWindow* parent) {
    wxSizer* ancien = parent->GetSizer();
    // `false` keeps the old sizer alive, since the zone takes it over below. Its windows are moved
    // before that, as wxWidgets expects a sizer to place children of its own window.
    parent->SetSizer(nullptr, false);
    auto* zone = new ZoneDefilante(parent);
    deplacer(ancien, parent, zone);
    zone->SetSizer(ancien);
    auto* racine = new wxBoxSizer(wxVERTICAL);
    racine->Add(zone, 1, wxEXPAND);
    parent->SetSizer(racine);
    parent->InvalidateBestSize();
    zone->FitInside();
}

/// Whether `envelopper` or `ajouter` has been here.
bool defile_deja(const wxWindow* conteneur) {
    // Direct items are enough: both functions put the zone straight into the container's own
    // sizer.
    if (!conteneur->GetSizer()) return false;
    const auto& items = conteneur->GetSizer()->GetChildren();
    return std::any_of(items.begin(), items.end(),
                       [](const wxSizerItem* i) { return dynamic_cast<ZoneDefilante*>(i->GetWindow()) != nullptr; });
}

/// The dialog, or the one plain panel that carries its whole layout.
wxWindow* conteneur_principal(wxWindow* dialogue) {
    wxWindow* conteneur = dialogue;
    // Goes down as long as the sizer holds a single item that is a panel with its own sizer. The
    // exact type is compared, so a class derived from either panel ends the descent. The window
    // passed in must have a sizer.
    while (conteneur->GetSizer()->GetItemCount() == 1) {
        wxWindow* seul = conteneur->GetSizer()->GetItem(std::size_t{0})->GetWindow();
        if (!seul || !seul->GetSizer() || (typeid(*seul) != typeid(wxPanel) && typeid(*seul) != typeid(ui::Panel))) break;
        conteneur = seul;
    }
    return conteneur;
}

/// A row of buttons, texts and lines, with at least one button: not a form.
bool est_barre_de_boutons(wxSizerItem* item) {
    std::vector<wxWindow*> feuilles;
    // The lambda receives itself as `soi` in order to recurse. Panels with a layout are opened
    // instead of being counted, and dividers are ignored, so a row wrapped in a panel is judged by
    // what it contains.
    const auto recueillir = [&](auto& soi, wxSizerItem* i) -> void {
        wxSizer* sizer = i->GetSizer();
        if (wxWindow* f = i->GetWindow()) {
            if (dynamic_cast<wxPanel*>(f) && f->GetSizer())
                sizer = f->GetSizer();
            else if (!dynamic_cast<ui::Divider*>(f))
                feuilles.push_back(f);
        }
        if (sizer)
            for (wxSizerItem* enfant : sizer->GetChildren()) soi(soi, enfant);
    };
    recueillir(recueillir, item);
    const auto est_bouton = [](wxWindow* f) { return dynamic_cast<wxButton*>(f) != nullptr; };
    return std::any_of(feuilles.begin(), feuilles.end(), est_bouton) &&
           std::all_of(feuilles.begin(), feuilles.end(), [&](wxWindow* f) {
               return est_bouton(f) || dynamic_cast<wxStaticText*>(f) || dynamic_cast<wxStaticLine*>(f);
           });
}

/// Items [debut, fin) of a vertical layout: those that scroll.
struct Corps {
    std::size_t debut, fin;
};

// Tries two divisions. If the stretching items can be the body, all before and after them stays
// fixed: with 600 of height, a heading of 60 and buttons of 50 take 110, below the limit of 300,
// so only the middle scrolls. If the fixed part is too high or too wide, everything scrolls except
// a small foot of buttons.
Corps choisir_corps(const std::vector<wxSizerItem*>& items, wxSize place) {
    const auto hauteur = [](wxSizerItem* i) { return i->IsShown() ? i->GetMinSizeWithBorder().y : 0; };
    const auto trop_large = [&](wxSizerItem* i) { return i->IsShown() && i->GetMinSizeWithBorder().x > place.x; };

    // What stretches is the body, as long as the rest is small enough to stay in place.
    const auto s_etire = [](wxSizerItem* i) { return i->GetProportion() > 0; };
    const auto premier = std::find_if(items.begin(), items.end(), s_etire);
    if (premier != items.end()) {
        // `base()` of the reverse iterator is one past the last stretching item. Items between two
        // stretching ones therefore belong to the body even if they don't stretch themselves.
        const auto dernier = std::find_if(items.rbegin(), items.rend(), s_etire).base();
        int fixe = 0;
        bool large = false;
        for (auto it = items.begin(); it != items.end(); ++it) {
            if (it >= premier && it < dernier) continue;
            fixe += hauteur(*it);
            large |= trop_large(*it);
        }
        if (fixe <= place.y / 2 && !large)
            return {static_cast<std::size_t>(premier - items.begin()), static_cast<std::size_t>(dernier - items.begin())};
    }
    // Else all but the buttons at the foot.
    std::size_t fin = items.size();
    int pied = 0;
    // Climbs from the last item over spacers and rows of buttons, while they take at most half the
    // height together. Stopping at 1 leaves at least one item to scroll.
    while (fin > 1) {
        wxSizerItem* item = items[fin - 1];
        if (!item->IsSpacer() && !est_barre_de_boutons(item)) break;
        if (pied + hauteur(item) > place.y / 2 || trop_large(item)) break;
        pied += hauteur(item);
        --fin;
    }
    return {0, fin};
}

/// Moves one item of a layout into a zone, as it is.
void deplacer_item(wxSizer* racine, wxSizerItem* item, wxWindow* conteneur, wxWindow* zone) {
    wxSizer* dest = zone->GetSizer();
    // Read before anything is detached, because detaching or removing destroys the item that holds
    // these settings.
    const int proportion = item->GetProportion(), drapeaux = item->GetFlag(), bord = item->GetBorder();
    const bool visible = item->IsShown();
    wxSizerItem* place = nullptr;
    if (wxWindow* fenetre = item->GetWindow()) {
        racine->Detach(fenetre);
        if (fenetre->GetParent() == conteneur) fenetre->Reparent(zone);
        place = dest->Add(fenetre, proportion, drapeaux, bord);
    } else if (wxSizer* sizer = item->GetSizer()) {
        racine->Detach(sizer);
        deplacer(sizer, conteneur, zone);
        place = dest->Add(sizer, proportion, drapeaux, bord);
    } else {
        const wxSize taille = item->GetSpacer();
        const auto& items = racine->GetChildren();
        // A spacer has no window or sizer by which to detach it, so it is removed by its index and
        // created anew with the size copied above.
        racine->Remove(items.IndexOf(item));
        place = dest->Add(taille.x, taille.y, proportion, drapeaux, bord);
    }
    if (!visible) place->Show(false);
}

// Folding ----------------------------------------------------------------------------------------------------

void empiler(wxSizer* sizer) {
    if (auto* grille = dynamic_cast<wxGridSizer*>(sizer)) {
        if (grille->GetCols() == 1) return;
        if (auto* souple = dynamic_cast<wxFlexGridSizer*>(sizer)) {
            // Only column 0 will remain, so growth asked for later columns would point at nothing.
            // Growable rows are cleared too, because a row number no longer means the same fields
            // once the grid is stacked.
            for (int i = 1; i < souple->GetEffectiveColsCount(); ++i)
                if (souple->IsColGrowable(i)) souple->RemoveGrowableCol(i);
            for (int i = 0; i < souple->GetEffectiveRowsCount(); ++i)
                if (souple->IsRowGrowable(i)) souple->RemoveGrowableRow(i);
        }
        // With 0 rows, wxWidgets derives their number from the items: a grid of 2 columns and 6
        // items becomes 6 rows, each label above its field.
        grille->SetRows(0);
        grille->SetCols(1);
        return;
    }
    auto* boite = dynamic_cast<wxBoxSizer*>(sizer);
    if (!boite || boite->GetOrientation() != wxHORIZONTAL) return;
    boite->SetOrientation(wxVERTICAL);
    for (wxSizerItem* item : boite->GetChildren()) {
        // Alignments made for a row have no use in a column, and wxWidgets does not want them
        // combined with wxEXPAND. Borders and the other flags are kept.
        const int alignements = wxALIGN_CENTER_VERTICAL | wxALIGN_BOTTOM | wxALIGN_CENTER_HORIZONTAL | wxALIGN_RIGHT;
        item->SetFlag((item->GetFlag() & ~alignements) | wxEXPAND);
    }
}

void plier_sizer(wxSizer* sizer, int largeur);

/// The longest text of a row that may be cut, also one that stands in a panel of that row.
wxStaticText* plus_long(const wxSizer* rangee) {
    wxStaticText* trouve = nullptr;
    const auto* boite = dynamic_cast<const wxBoxSizer*>(rangee);
    // Anything but a horizontal box ends the search, a null sizer included, so the recursion below
    // need not check whether a window has a layout.
    if (!boite || boite->GetOrientation() != wxHORIZONTAL) return trouve;
    for (const wxSizerItem* item : rangee->GetChildren()) {
        if (!item->IsShown()) continue;
        const wxWindow* fenetre = item->GetWindow();
        auto* texte = dynamic_cast<wxStaticText*>(item->GetWindow());
        if (texte && !texte->HasFlag(wxST_ELLIPSIZE_END)) texte = nullptr;
        if (!texte) texte = plus_long(fenetre ? fenetre->GetSizer() : item->GetSizer());
        if (texte && (!trouve || texte->GetEffectiveMinSize().x > trouve->GetEffectiveMinSize().x)) trouve = texte;
    }
    return trouve;
}
/// It gives way before the row becomes a pile.
bool abreger(const wxSizer* rangee, int trop) {
    wxStaticText* texte = plus_long(rangee);
    const int largeur = texte ? texte->GetEffectiveMinSize().x : 0;
    // The text must keep at least `ABREGE`. At 200 wide with 60 too many it shrinks to 140; at 70
    // it is refused, as 70 is less than 84. Without a text the width is 0, which returns here
    // before `texte` is used.
    if (largeur < trop + ABREGE) return false;
    texte->SetMinSize({largeur - trop, texte->GetMinHeight()});
    // The panels around the text remember their best size; without this, the next measure would
    // still count the old width.
    for (wxWindow* f = texte->GetParent(); f && !f->IsTopLevel(); f = f->GetParent()) f->InvalidateBestSize();
    return true;
}

/// Narrows the fields of a row, each with its label above it, by as much as they can do without. False when it takes more.
bool serrer(wxSizer* rangee, int trop) {
    const auto* boite = dynamic_cast<wxBoxSizer*>(rangee);
    if (!boite || boite->GetOrientation() != wxHORIZONTAL) return false;
    struct Colonne {
        std::vector<wxWindow*> fenetres;
        int largeur;
    };
    std::vector<Colonne> colonnes;
    int total = 0;
    for (wxSizerItem* item : rangee->GetChildren()) {
        const auto* pile = dynamic_cast<wxBoxSizer*>(item->GetSizer());
        if (!pile || pile->GetOrientation() != wxVERTICAL) continue;
        std::vector<wxWindow*> fenetres;
        for (const wxSizerItem* place : pile->GetChildren())
            if (place->IsWindow()) fenetres.push_back(place->GetWindow());
        // A column counts when its pile holds nothing but windows and ends with a text field.
        // Other items of the row keep their width.
        if (fenetres.size() != pile->GetItemCount() || !dynamic_cast<wxTextCtrl*>(fenetres.back())) continue;
        const int largeur = item->GetSizer()->CalcMin().x;
        colonnes.push_back({std::move(fenetres), largeur});
        total += largeur;
    }
    // `trop` is above 0 when `plier_sizer` calls, so a row without such columns, whose total is 0,
    // returns here and the division below is never by 0.
    if (trop > total * SERRE_MAX / 100) return false;
    // Each column gives way in proportion to its width, rounded up so that the sum is enough. For
    // 200 and 100 with 50 too many, they lose 34 and 17 and become 166 and 83.
    for (const auto& [fenetres, largeur] : colonnes)
        for (wxWindow* f : fenetres) f->SetMinSize({largeur - (trop * largeur + total - 1) / total, f->GetMinHeight()});
    return true;
}

void plier_fenetre(wxWindow* fenetre, int place) {
    const int mieux = fenetre->GetBestSize().x;
    if (auto* texte = dynamic_cast<wxStaticText*>(fenetre); texte && mieux > place && !texte->HasFlag(wxST_ELLIPSIZE_END)) {
        if (auto* notre = dynamic_cast<ui::StaticText*>(texte))
            notre->Wrap(place);
        else
            texte->Wrap(place);
    }
    // A sizer prefers an explicit minimum to the best size, so setting it here also holds back a
    // window whose best width alone is too large. The height is left as it was.
    if (fenetre->GetMinWidth() > place || mieux > place) fenetre->SetMinSize({place, fenetre->GetMinHeight()});
    if (auto* classeur = dynamic_cast<wxBookCtrlBase*>(fenetre)) {
        // Every page is folded, not only the visible one, and to its own client width when that is
        // narrower than the place.
        for (std::size_t i = 0; i < classeur->GetPageCount(); ++i)
            replier_largeur(classeur->GetPage(i), std::min(place, std::max(PLANCHER, classeur->GetPage(i)->GetClientSize().x)));
        classeur->InvalidateBestSize();
    } else if (fenetre->GetSizer()) {
        replier_largeur(fenetre, place);
    }
}

void plier_sizer(wxSizer* sizer, int largeur) {
    for (wxSizerItem* item : sizer->GetChildren()) {
        // The border counts once for each side that has it: 10 on the left and right takes 20 from
        // the width.
        const int cotes = !!(item->GetFlag() & wxLEFT) + !!(item->GetFlag() & wxRIGHT);
        const int place = std::max(PLANCHER, largeur - item->GetBorder() * cotes);
        if (item->IsSizer())
            plier_sizer(item->GetSizer(), place);
        else if (item->IsWindow())
            plier_fenetre(item->GetWindow(), place);
        else if (item->GetSpacer().x > place)
            item->AssignSpacer(place, item->GetSpacer().y);
    }
    // Measured after the children have been folded, since that may already be enough. The remedies
    // go from mildest to strongest: narrower fields, then a shortened text, and a pile only when
    // both refuse.
    const int trop = sizer->CalcMin().x - largeur;
    if (trop <= 0 || serrer(sizer, trop)) return;
    if (abreger(sizer, trop)) return;
    empiler(sizer);
    for (wxSizerItem* item : sizer->GetChildren())
        if (item->IsSizer()) plier_sizer(item->GetSizer(), largeur);
}

// Tables -----------------------------------------------------------------------------------------------------

struct Tableau {
    std::vector<int> colonnes;
    int visible = 0;
    // Empty for a window that is neither a report list nor a grid. `manque_largeur` tests it, and
    // `ajuster_colonnes` skips such a window because its visible width is 0.
    std::function<void(int, int)> changer;

    int total() const { return std::accumulate(colonnes.begin(), colonnes.end(), 0); }
};

Tableau tableau(wxWindow* fenetre) {
    Tableau t;
    if (auto* liste = dynamic_cast<wxListCtrl*>(fenetre); liste && liste->HasFlag(wxLC_REPORT)) {
        for (int i = 0; i < liste->GetColumnCount(); ++i) t.colonnes.push_back(liste->GetColumnWidth(i));
        t.visible = liste->GetClientSize().x;
        t.changer = [liste](int i, int largeur) { liste->SetColumnWidth(i, largeur); };
    } else if (auto* grille = dynamic_cast<wxGrid*>(fenetre)) {
        for (int i = 0; i < grille->GetNumberCols(); ++i) t.colonnes.push_back(grille->GetColSize(i));
        // The inner window is measured, so the row labels are not counted as room for columns.
        t.visible = grille->GetGridWindow()->GetClientSize().x;
        t.changer = [grille](int i, int largeur) { grille->SetColSize(i, largeur); };
    }
    return t;
}

}  // namespace

// Gives hidden pages the size of the visible one, so that measuring their content means something
// before they are first opened. Outer notebooks come before those nested in them, whose pages thus
// start from a size already set.
void mettre_en_page_onglets_caches(wxWindow* fenetre) {
    for (auto* classeur : descendants_de<wxBookCtrlBase>(fenetre)) {
        wxWindow* montree = classeur->GetCurrentPage();
        if (!montree) continue;
        for (std::size_t i = 0; i < classeur->GetPageCount(); ++i) {
            wxWindow* page = classeur->GetPage(i);
            if (page == montree) continue;
            page->SetSize(montree->GetSize());
            page->Layout();
        }
    }
}

void adapter_onglets(wxTopLevelWindow* dialogue, wxSize taille) {
    if (dynamic_cast<ecran::SansDefilementAuto*>(dialogue)) return;
    dialogue->Layout();
    mettre_en_page_onglets_caches(dialogue);
    const wxSize bords = decorations(dialogue);
    // What the dialog will lose when it goes to `taille`, taken from each notebook in turn. From
    // 900 to 700 in height the loss is 200, so a notebook 800 high has a budget of 600. The dialog
    // was laid out above because these sizes must be current.
    wxSize perte = dialogue->GetSize() - taille;
    perte.IncTo({0, 0});
    for (auto* classeur : descendants_de<wxBookCtrlBase>(dialogue)) {
        wxSize budget = classeur->GetClientSize() - perte;
        budget.DecTo(taille - bords);
        budget.IncTo({PLANCHER, PLANCHER});
        for (std::size_t i = 0; i < classeur->GetPageCount(); ++i) {
            wxWindow* page = classeur->GetPage(i);
            if (!page->GetSizer() || dynamic_cast<wxScrolledWindow*>(page) || defile_deja(page)) continue;
            const wxSize besoin = page->GetSizer()->CalcMin();
            if (besoin.x <= budget.x && besoin.y <= budget.y) continue;
            envelopper(page);
            // The page scrolls now, so its content must no longer impose its size on the notebook.
            page->SetMinSize({PLANCHER, PLANCHER});
            classeur->InvalidateBestSize();
        }
        wxSize minimum = classeur->GetMinSize();
        // An unset minimum is -1 and stays unset, as `DecTo` only lowers.
        minimum.DecTo(budget);
        classeur->SetMinSize(minimum);
    }
    dialogue->Layout();
}

// `taille` is the outer size that the dialog may take. Returns true only if a zone was put in; a
// layout that fits, or scrolls already, is left alone.
bool ajouter(wxTopLevelWindow* dialogue, wxSize taille) {
    if (!dialogue->GetSizer() || dynamic_cast<ecran::SansDefilementAuto*>(dialogue)) return false;
    const wxSize place = taille - decorations(dialogue);
    const wxSize besoin = dialogue->GetSizer()->CalcMin();
    if (besoin.x <= place.x && besoin.y <= place.y) return false;
    wxWindow* conteneur = conteneur_principal(dialogue);
    wxSizer* racine = conteneur->GetSizer();
    if (racine->IsEmpty() || defile_deja(conteneur)) return false;

    const auto* boite = dynamic_cast<wxBoxSizer*>(racine);
    // A row or a grid can't be divided into a body and a foot, so its whole layout scrolls.
    if (!boite || boite->GetOrientation() != wxVERTICAL) {
        envelopper(conteneur);
        dialogue->SetMinSize(wxDefaultSize);
        dialogue->Layout();
        return true;
    }

    // A copy, because moving items changes the sizer's own list during the loop.
    const std::vector<wxSizerItem*> items(racine->GetChildren().begin(), racine->GetChildren().end());
    const Corps corps = choisir_corps(items, place);
    int fixe = 0;
    for (std::size_t i = 0; i < items.size(); ++i)
        if ((i < corps.debut || i >= corps.fin) && items[i]->IsShown()) fixe += items[i]->GetMinSizeWithBorder().y;
    // What surrounds the container inside the dialog: if the dialog needs 640 × 900 and this sizer
    // 600 × 860, that is 40 × 40. It has to be computed while the items are still in `racine`.
    wxSize marge = besoin - racine->CalcMin();
    marge.IncTo({0, 0});

    auto* zone = new ZoneDefilante(conteneur);
    // A new child comes last in the tab order; moved to the front, the body is reached before the
    // buttons at the foot.
    zone->MoveBeforeInTabOrder(conteneur->GetChildren().front());
    zone->SetSizer(new wxBoxSizer(wxVERTICAL));
    for (std::size_t i = corps.debut; i < corps.fin; ++i) deplacer_item(racine, items[i], conteneur, zone);
    const wxSize contenu = zone->GetSizer()->CalcMin();
    // For a content of 700 × 900 in a place of 800 × 600, with 100 fixed and no margin, the zone
    // can show 500 of height, so the width allows for a scroll bar. The minimum set below then
    // stays between 50 and 100 each way, and the proportion of 1 gives the zone the remaining
    // height.
    const int hauteur = std::min(contenu.y, place.y - marge.y - fixe);
    const int largeur = contenu.x + (hauteur < contenu.y ? largeur_barre(zone) : 0);
    zone->SetMinSize({std::max(50, std::min({100, largeur, place.x - marge.x})), std::max(50, std::min(100, hauteur))});
    racine->Insert(corps.debut, zone, 1, wxEXPAND);
    conteneur->Layout();
    dialogue->Layout();
    zone->FitInside();
    // The minimum dates from before the zone and would keep the dialog large. It is dropped, then
    // replaced by the best size of the new layout.
    dialogue->SetMinSize(wxDefaultSize);
    wxSize minimum = dialogue->GetBestSize();
    minimum.DecToIfSpecified(dialogue->GetMaxSize());  // it may have been bounded before
    dialogue->SetMinSize(minimum);
    return true;
}

// The largest single shortfall, not their sum, because widening the dialog serves all its content
// at once.
int manque_largeur(wxTopLevelWindow* dialogue) {
    int manque = 0;
    if (dialogue->GetSizer()) manque = std::max(0, dialogue->GetSizer()->CalcMin().x - dialogue->GetClientSize().x);
    for (wxWindow* f : descendants(dialogue)) {
        if (const Tableau t = tableau(f); t.changer) {
            manque = std::max(manque, t.total() - t.visible);
        } else if (auto* zone = dynamic_cast<wxScrolledWindow*>(f); zone && zone->GetSizer()) {
            const wxSize taille = zone->GetSize(), besoin = zone->GetSizer()->CalcMin();
            if (taille.x <= 0 || taille.y <= 0) continue;
            // A visible bar shows in the difference between the two widths; otherwise one is
            // counted if the content is higher than the zone. A zone of 400 × 300 whose content
            // needs 390 × 500 lacks 7 with a bar of 17.
            int barre = taille.x - zone->GetClientSize().x;
            if (barre <= 0) barre = besoin.y > taille.y ? largeur_barre(zone) : 0;
            manque = std::max(manque, besoin.x + barre - taille.x);
        }
    }
    return manque;
}

int elargir_pour_barres(wxTopLevelWindow* dialogue, int largeur_max) {
    wxSize taille = dialogue->GetSize();
    // Another width can change what is missing, so it is measured again after each step, with at
    // most three enlargements. A dialog already at or beyond the maximum keeps its width.
    for (int tour = 0;; ++tour) {
        dialogue->Layout();
        mettre_en_page_onglets_caches(dialogue);
        const int manque = manque_largeur(dialogue);
        if (tour == 3 || manque <= 0 || taille.x >= largeur_max) return taille.x;
        taille.x = std::min(taille.x + manque, largeur_max);
        dialogue->SetSize(taille);
    }
}

void replier_largeur(wxWindow* fenetre, int largeur) {
    if (!fenetre->GetSizer()) return;
    largeur = std::max(PLANCHER, largeur);
    // The real width wins when it is smaller: 500 asked in a client area of 420 gives 420, and one
    // of 30 gives `PLANCHER`. A client width of 0 is ignored, as the window has no size yet.
    if (const int client = fenetre->GetClientSize().x; client > 0) largeur = std::min(largeur, std::max(PLANCHER, client));
    plier_sizer(fenetre->GetSizer(), largeur);
    fenetre->InvalidateBestSize();
    fenetre->Layout();
}

void replier_page(wxWindow* page) {
    // Until the main window is shown, the sizes read below can't be relied on.
    if (!wxGetTopLevelParent(page)->IsShown()) return;
    page->SetSize(page->GetParent()->GetClientSize());
    page->Layout();
    auto zones = descendants_de<ZoneDefilante>(page);  // its content may scroll by itself
    if (auto* elle = dynamic_cast<ZoneDefilante*>(page)) zones.push_back(elle);
    for (ZoneDefilante* zone : zones) {
        // Room for the bar is set aside even while it is hidden, so its appearance does not make
        // the content too wide. Each zone must have its sizer by now.
        const int place = zone->GetSize().x - largeur_barre(zone);
        if (zone->GetSizer()->CalcMin().x > place) replier_largeur(zone, place);
    }
}

void vertical_seul(wxWindow* fenetre) {
    for (auto* zone : descendants_de<wxScrolledWindow>(fenetre)) {
        if (dynamic_cast<ecran::DefilementLibre*>(zone)) continue;
        // A horizontal step of 0 turns scrolling off in that direction; `FitInside()` then
        // recomputes the scrolled area from the layout.
        zone->SetScrollRate(0, 20);
        zone->ShowScrollbars(wxSHOW_SB_NEVER, wxSHOW_SB_DEFAULT);
        if (zone->GetSizer()) zone->FitInside();
    }
}

void ajuster_colonnes(wxWindow* fenetre) {
    for (wxWindow* f : descendants(fenetre)) {
        if (dynamic_cast<const ListeColonnes*>(f)) continue;  // shares its own width
        const Tableau t = tableau(f);
        // Also 0 for a window that is not a table, which ends its turn on the next line.
        const int total = t.total(), place = std::max(0, t.visible - 2);
        if (!place || total <= place) continue;
        const int etroite = ui::a_l_echelle(f, 100), trop = total - place;
        std::vector<int> parts = t.colonnes;  // what each gives way by, in proportion
        // Dates, quantities and states have nothing to spare: wide columns give way alone, as long as half of them is left.
        std::vector<int> larges = parts;
        for (int& colonne : larges) colonne = colonne > etroite ? colonne : 0;
        // With columns of 300, 200 and 60 for a place of 500, 60 are too many. If 100 is the
        // limit, the wide ones make 500, and 120 is within that, so they alone give way: they lose
        // 36 and 24, leaving 264, 176 and 60. When more is missing, every column shrinks in
        // proportion.
        if (2 * trop <= std::accumulate(larges.begin(), larges.end(), 0)) parts = larges;
        const int somme = std::accumulate(parts.begin(), parts.end(), 0);
        // Columns with a share of 0 are not touched. The product is made in 64 bits so that it
        // can't overflow, and `somme` is above 0 in both cases because `trop` is.
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (parts[i])
                t.changer(static_cast<int>(i),
                          t.colonnes[i] - static_cast<int>(std::int64_t{parts[i]} * std::min(trop, somme) / somme));
        f->Refresh();
    }
}

}  // namespace defilement
