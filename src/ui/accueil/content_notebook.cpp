/*
 * Manages the tabs of the main window, with one screen per tab and a strip of labels above.
 * `onglets_` holds them in the order of the strip, and `courant_` is an index into it, or -1 for
 * none. Opening, closing, turning and changing base alter these two and then go through `montrer`,
 * which brings visibility, strip, focus and listeners in line with them. Code that reorders or
 * erases tabs must therefore correct `courant_` before calling it.
 */
#include "ui/accueil/content_notebook.h"

#include "config/catalogue_navigation.h"
#include "db/lecteurs.h"
#include "modules/types_documents.h"
#include "services/documents/types_visibles.h"
#include "services/droits/navigation.h"
#include "services/societe/modules_optionnels.h"
#include "ui/documents/pieces_panel.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/application.h"
#include "ui/outils/capacites.h"
#include "utils/journal.h"

#include <wx/wupdlock.h>
#include <algorithm>

static constexpr std::string_view TABLEAU_DE_BORD = "dashboard";

ContentNotebook::ContentNotebook(wxWindow* parent)
    : Panel(parent),
      bandeau_(new ui::OngletsMobiles(this)),
      pages_(new wxBoxSizer(wxVERTICAL)) {
    SetBackgroundColour(ui::C::BG);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(bandeau_, 0, wxEXPAND);
    pile->Add(pages_, 1, wxEXPAND);
    SetSizer(pile);
    bandeau_->Hide();

    bandeau_->on_change([this](int i) { montrer(i); });
    // The identifier is copied into the closure: `fermer` erases elements of `onglets_` while it
    // still calls this test, so a reference or an index would no longer fit.
    bandeau_->on_fermeture([this](int i) { fermer([id = onglets_[i].id](const Onglet& o) { return o.id == id; }); });
    bandeau_->on_deplacement([this](int de, int vers) {
        std::swap(onglets_[de], onglets_[vers]);
        // Keeps the same screen current after the swap: moving tab 1 to 2 turns a `courant_` of 1
        // into 2 and one of 2 into 1; other values stay.
        if (courant_ == de || courant_ == vers) courant_ = courant_ == de ? vers : de;
    });
}

void ContentNotebook::set_fond(std::function<wxWindow*()> creer) {
    creer_fond_ = std::move(creer);
}

void ContentNotebook::changer_base(DatabaseWorker* db) {
    // Not later: the screens hold the base that is about to go.
    for (const Onglet& onglet : std::exchange(onglets_, {})) onglet.ecran->Destroy();
    // Set once the old screens are gone. `montrer(-1)` then leaves no screen in front, and shows
    // the backdrop if the new base is null.
    db_ = db;
    montrer(-1);
}

int ContentNotebook::place(std::string_view panel_id) const {
    const auto it = std::find_if(onglets_.begin(), onglets_.end(), [&](const Onglet& o) { return o.id == panel_id; });
    return it == onglets_.end() ? -1 : static_cast<int>(it - onglets_.begin());
}

wxWindow* ContentNotebook::get_panel(std::string_view panel_id) const {
    const int i = place(panel_id);
    return i < 0 ? nullptr : onglets_[i].ecran;
}

void ContentNotebook::open_panel(std::string_view panel_id) {
    // An open screen is brought forward, not made twice. Without a base nothing can be created, so
    // the present state is just shown again.
    if (const int i = place(panel_id); i >= 0 || !db_) return montrer(i >= 0 ? i : courant_);
    if (!onglets_.empty()) lecteurs::ouvrir_fenetre();  // the first one comes by itself
    Onglet onglet = creer(panel_id);
    // `creer` has refused, and has told the user if it was for the module or the rights. Nothing
    // was added, so `courant_` still holds.
    if (!onglet.ecran) return;
    pages_->Add(onglet.ecran, 1, wxEXPAND);
    onglets_.push_back(std::move(onglet));
    montrer(static_cast<int>(onglets_.size()) - 1, true);
}

ContentNotebook::Onglet ContentNotebook::creer(std::string_view panel_id) {
    const std::string motif = modules_optionnels::motif_panel_ferme(*db_, panel_id);
    if (!motif.empty()) {
        ui::messageBox(motif, "Module non ouvert", wxOK | wxICON_INFORMATION, this);
        return {};
    }
    // Document types bring lists of their own that the catalogue may not know; their identifiers
    // go to the rights check, and the types serve again below to find the title and the screen.
    const auto types = types_visibles::offerts(*db_);
    std::set<std::string> listes;
    for (const auto& type : types) listes.insert(type.panel_id);
    if (!peut_naviguer(panel_id, listes)) {
        ui::messageBox("Vous n'avez pas les droits nécessaires pour accéder à cet écran.", "Accès refusé", wxOK | wxICON_WARNING,
                       this);
        return {};
    }
    // Holds back repainting until the method returns, so that the half-built screen does not
    // flicker.
    const wxWindowUpdateLocker immobile(this);
    // The catalogue comes first; a document type is searched only for identifiers it does not
    // know. If neither matches, the empty Onglet at the end has a null screen, which `open_panel`
    // ignores.
    if (const auto* entree = catalogue_navigation::trouver(panel_id))
        return {std::string(panel_id), entree->titre, ecrans::creer(panel_id, entree->titre, this, *db_)};
    for (const auto& type : types) {
        if (type.panel_id != panel_id) continue;
        if (types_documents::est_commercial(type.code))
            return {type.panel_id, type.liste, new PiecesPanel(this, *db_, type.code)};
        return {type.panel_id, type.liste, ecrans::creer(type.panel_id, type.liste, this, *db_)};
    }
    return {};
}

void ContentNotebook::montrer(int i, bool neuf) {
    const wxWindowUpdateLocker immobile(this);
    // Worked out before `courant_` is overwritten. A new screen is not read a second time, nor is
    // one that is already in front.
    const bool revient = !neuf && i != courant_;
    courant_ = i;
    for (int autre = 0; autre < std::ssize(onglets_); ++autre) onglets_[autre].ecran->Show(autre == i);
    const bool sans_base = !db_ && onglets_.empty();
    // Made at the first moment without base and tabs, then kept and only hidden, so `creer_fond_`
    // runs once if it gives a window.
    if (sans_base && !fond_ && creer_fond_) pages_->Add(fond_ = creer_fond_(), 1, wxEXPAND);
    if (fond_) fond_->Show(sans_base);
    bandeau_->Show(!onglets_.empty());
    std::vector<ui::OngletsMobiles::Onglet> libelles;
    for (const Onglet& o : onglets_) libelles.push_back({o.titre, o.id != TABLEAU_DE_BORD});
    bandeau_->set_items(std::move(libelles), i);
    Layout();
    // Other screens, and other stations, have written meanwhile.
    if (revient) sans_echec("ui.accueil.content_notebook", [this] { refresh_current(); });
    // While the strip has the focus it keeps it, so the keyboard can go on moving between tabs.
    if (wxWindow* ecran = get_current_panel(); ecran && !bandeau_->HasFocus()) ecran->SetFocus();
    for (const auto& rappel : rappels_) rappel();
}

void ContentNotebook::fermer(const std::function<bool(const Onglet&)>& lesquels) {
    bool change = false;
    // From the last to the first, so that erasing one does not shift those still to be visited.
    // The dashboard is skipped whatever `lesquels` says.
    for (int i = static_cast<int>(onglets_.size()) - 1; i >= 0; --i) {
        if (onglets_[i].id == TABLEAU_DE_BORD || !lesquels(onglets_[i])) continue;
        pages_->Detach(onglets_[i].ecran);
        ui::detruire(onglets_[i].ecran);  // one of its buttons may be what called
        onglets_.erase(onglets_.begin() + i);
        // With four tabs and `courant_` at 2, closing tab 1 gives 1, the same screen. Closing tab
        // 3 while it is current leaves three tabs, so 3 becomes 2. Closing a current tab in the
        // middle keeps the index, and the next tab slides into it.
        if (i < courant_ || courant_ == std::ssize(onglets_)) --courant_;
        change = true;
    }
    if (change) montrer(courant_);
}

void ContentNotebook::tourner(int pas) {
    // Adding `n` keeps the remainder from going negative: with 4 tabs, from 0 by -1 gives 3, and
    // from 3 by 1 gives 0.
    if (const int n = static_cast<int>(onglets_.size())) montrer((courant_ + pas + n) % n);
}

bool ContentNotebook::peut_fermer() const {
    return courant_ >= 0 && onglets_[courant_].id != TABLEAU_DE_BORD;
}

void ContentNotebook::close_current() {
    fermer([id = get_current_id()](const Onglet& o) { return o.id == id; });
}

void ContentNotebook::close_all_except_dashboard() {
    fermer([](const Onglet&) { return true; });
}

void ContentNotebook::fermer_panels(const std::function<bool(std::string_view panel_id)>& lesquels) {
    fermer([&](const Onglet& o) { return lesquels(o.id); });
}

void ContentNotebook::refresh_panel(std::string_view panel_id) {
    // A tab that is not open and a screen that cannot reload both give null here. Failures are
    // contained, whereas `refresh_current` lets them reach its caller.
    if (auto* ecran = dynamic_cast<Rechargeable*>(get_panel(panel_id)))
        sans_echec("ui.accueil.content_notebook", [&] { ecran->recharger(); });
}

void ContentNotebook::refresh_current() {
    if (auto* ecran = dynamic_cast<Rechargeable*>(get_current_panel())) ecran->recharger();
}
