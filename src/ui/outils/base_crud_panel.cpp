/*
 * Runs a list screen in up to three reads made beside the window: the page of rows, then the
 * columns that come after them, then the count of what matches. Each reload builds one search from
 * the text, the sort, the filters and the rights, and shows the rows before the rest has come.
 * `total_` is a lower bound until `compte_` is set, so whatever changes which rows match clears
 * that flag before reading again. `tourne_`, `haut_`, `creee_` and `scanne_` hold for one page:
 * callers set them, and the next page uses them up. Exports and printing start from the same
 * search.
 */
#include "ui/outils/base_crud_panel.h"

#include "base/textes.h"
#include "services/droits/fiches.h"
#include "services/rapports/mise_en_tableau.h"
#include "ui/outils/apercu_tableau.h"
#include "ui/outils/patienter.h"
#include "ui/outils/print_columns_dialog.h"
#include "ui/outils/refus.h"
#include "utils/affichage.h"
#include "utils/langues.h"

namespace {

constexpr int DELAI_RECHERCHE = 300;  // ms after the last keystroke
// In device-independent pixels: it goes through `FromDIP` before it is compared with the height of
// the panel.
constexpr int HAUTEUR_AVEC_BANDES = 560;
constexpr std::int64_t LIGNES_MAX = 100'000;  // of an export or a printout

}  // namespace

// Must run before `def_` is set, which is const from then on.
static ListeDef intituler(ListeDef def) {
    def.colonnes = intituler(std::move(def.colonnes), def.modele);
    return def;
}

// Creates no child window: while this constructor runs, virtual calls do not reach the derived
// class yet. The derived constructor calls `construire` instead, and until then `liste_`,
// `search_` and `pages_` are null.
BaseCrudPanel::BaseCrudPanel(wxWindow* parent, DatabaseWorker& db, const ListeDef& def)
    : ui::Panel(parent),
      db_(db),
      def_(intituler(def)) {
    SetBackgroundColour(ui::C::BG);
}

void BaseCrudPanel::construire() {
    auto* barre = new PageToolBar(this);
    // Without a record sheet the three buttons stay null; `set_sel`, `dire_le_vide` and
    // `proposer_creation` test `btn_new_` for that.
    if (def_.fiche) {
        btn_new_ = barre->add_button(def_.nouveau, [this] { on_new(); }, ui::Habit::PRIMAIRE);
        btn_edit_ = barre->add_button("Modifier", [this] { on_edit(); });
        btn_del_ = barre->add_button("Supprimer", [this] { on_delete(); });
        barre->add_separator();
    }
    garnir_creation(*barre);
    barre->add_button("Actualiser", [this] { recharger(); }, ui::Habit::SECONDAIRE, "refresh");
    if (peut_exporter()) barre->add_button("Export Excel", [this] { on_export(); });
    barre->add_button("Imprimer", [this] { on_print(); });
    garnir_barre(*barre);
    barre->add_stretch();
    // Starting the timer again puts it back to zero, so a word typed quickly causes one search and
    // not one for each letter.
    search_ = barre->add_search([this] { attente_.StartOnce(DELAI_RECHERCHE); }, def_.indice, 260);
    barre->done();

    auto* filtres = new PageToolBar(this);
    garnir_filtres(*filtres);
    // Only `garnir_filtres` knows whether the screen has filters, so the strip is made first and
    // its children tell. One that stayed empty is destroyed below and never enters the sizer.
    const bool avec_filtres = !filtres->GetChildren().empty();
    if (avec_filtres) {
        filtres->add_stretch();
        filtres->add_reset([this] {
            search_->mettre("");
            rechercher();
        });
    }
    filtres->done();

    // Two screens over the same table each need a `list_id`, or they would share the columns that
    // the user arranged.
    const std::string list_id = def_.list_id.empty() ? def_.modele.table : def_.list_id;
    liste_ = new VirtualListCtrl(
        this,
        {def_.colonnes, {list_id, tr_libelle(def_.titre), def_.masquees_defaut}, def_.couleur, &def_.modele, def_.plusieurs});
    pages_ = new BarrePagination(this, def_.par_page, [this] { tourner_page(); });

    motif_ = new ui::StaticText(this, "", ui::font(10), ui::C::WARNING_TEXT);
    motif_->Hide();

    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto poser = [&](wxWindow* bande, int part = 0) { pile->Add(bande, part, wxEXPAND); };
    poser(barre);
    poser(new ui::Divider(this));
    if (avec_filtres) {
        poser(filtres);
        poser(new ui::Divider(this));
    } else {
        filtres->Destroy();
    }
    pile->Add(motif_, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    if (wxWindow* bandeau = creer_bandeau()) poser(bandeau);
    poser(liste_, 1);
    poser(new ui::Divider(this));
    if (wxWindow* pied = creer_pied()) poser(pied);
    poser(pages_);
    SetSizer(pile);

    attente_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { rechercher(); });
    search_->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) { rechercher(); });
    liste_->on_activate([this] { on_edit(); });
    liste_->on_sort([this](int colonne) { trier(colonne); });
    // Bound to both events, since losing the selection must turn the buttons off just as gaining
    // one turns them on.
    const auto selection = [this](wxListEvent& e) {
        set_sel(choisie());
        e.Skip();
    };
    liste_->Bind(wxEVT_LIST_ITEM_SELECTED, selection);
    liste_->Bind(wxEVT_LIST_ITEM_DESELECTED, selection);
    // The hook sees a key before the child that has the keyboard does, which lets F5 or a scan
    // work from anywhere in the panel.
    Bind(wxEVT_CHAR_HOOK, &BaseCrudPanel::on_key, this);
    // Comes last: it asks the list for its sort and the pager for its place, so both must exist.
    recharger();
}

// Reading ------------------------------------------------------------------------------------------------------

modeles::Recherche BaseCrudPanel::recherche() {
    modeles::Recherche recherche = def_.perimetre;
    recherche.texte = query_;
    // A negative `tri()` means that no column was chosen; the search then keeps the order of the
    // perimeter, if it has one.
    if (liste_->tri() >= 0) {
        recherche.tri = def_.colonnes[liste_->tri()].colonne;
        recherche.decroissant = liste_->decroissant();
    }
    filtrer(recherche);
    // Rights come after `filtrer`, so that they also apply to whatever a derived screen added or
    // replaced there.
    return limiter_aux_permis(def_.modele.table, std::move(recherche));
}

/// The columns that show a stored text: where it is the code of a record, people read its name.
static std::vector<std::string> references(const ListeDef& def) {
    std::vector<std::string> references;
    for (const auto& c : def.colonnes)
        if (c.cellule.texte == cellule::texte.texte && def.modele.colonne(c.colonne) && def.modele.colonne(c.colonne)->vers)
            references.emplace_back(c.colonne);
    return references;
}

// For the page on screen, `lire_la_suite` adds the computed columns afterwards. Printing passes
// the plain search instead, since `completer` does not compute them.
static modeles::Recherche sans_suite(modeles::Recherche recherche) {
    recherche.sans_calculees = true;
    return recherche;
}

/// What is read after the rows, since it may take long.
static bool a_une_suite(const ListeDef& def) {
    return def.completer || std::ranges::any_of(def.modele.colonnes, &ColonneDef::calculee);
}
static void lire_la_suite(DatabaseWorker& db, const ListeDef& def, std::vector<Row>& lignes) {
    if (lignes.empty()) return;
    modeles::calculer_colonnes(db, def.modele, lignes);
    if (def.completer) def.completer(db, lignes);
}

/// Reads the records of a search, for the sheet that walks through them.
LazyNavList::FetchPage BaseCrudPanel::lecture(const modeles::Recherche& recherche) {
    // The search is a copy, so the sheet goes on through the same records even if the filters
    // change meanwhile. The panel itself is captured by address and must outlive the function.
    // Note that a page is written as limit, then offset.
    return [this, recherche = sans_suite(recherche)](std::int64_t offset, std::int64_t limit) {
        return fiches::lister(db_, def_.modele, recherche, {limit, offset});
    };
}

/// All that the rows show beside their own columns, for papers.
static void completer(DatabaseWorker& db, const ListeDef& def, std::vector<Row>& lignes) {
    modeles::nommer(db, def.modele, references(def), lignes);
    if (def.completer && !lignes.empty()) def.completer(db, lignes);
}

/// Until it is read again, rows say what they said before.
static void reprendre_la_suite(const ModelDef& modele, const std::vector<Row>& avant, std::vector<Row>& lignes) {
    // Holds pointers into `avant`, which must not change while the map is in use. Only columns
    // that a new row lacks are copied, so a value just read is never replaced by an old one.
    std::map<std::string, const Row*> par_cle;
    for (const Row& ligne : avant) par_cle.emplace(ligne.texte(modele.pk), &ligne);
    for (Row& ligne : lignes)
        if (const auto connue = par_cle.find(ligne.texte(modele.pk)); connue != par_cle.end())
            for (const auto& [nom, valeur] : *connue->second)
                if (!ligne.contient(nom)) ligne.mettre(nom, valeur);
}

/// A column that the rows do not have would say "…" for ever.
static void exiger_colonnes(const ListeDef& def, const std::vector<Row>& lignes) {
    // Only the first row is looked at, and an empty page passes, as it shows nothing about its
    // columns.
    if (lignes.empty()) return;
    for (const auto& colonne : def.colonnes)
        if (!lignes.front().contient(colonne.colonne))
            throw std::logic_error("The list of " + def.modele.table + " names no column: " + std::string(colonne.colonne));
}

void BaseCrudPanel::recharger() {
    // Nothing is read without the right to list. Opening and deleting go off with the selection,
    // while the creation button still follows its own right.
    if (!fiches::peut_lister(def_.modele.table)) {
        liste_->set_texte_vide(tr("Vous n'avez pas le droit de consulter cette liste."));
        return set_sel(nullptr);
    }
    // The search and the place are taken here, on the interface thread, because they come from
    // widgets. The reading function works on these copies and on the worker it is given.
    const auto demande = recherche();
    const std::int64_t debut = pages_->debut(), par_page = pages_->par_page();
    page_.demander(
        db_,
        [=, def = def_, cle = fiches().pk, creee = std::exchange(creee_, {})](DatabaseWorker& db) {
            PageLue lue{debut};
            // `creee_` was emptied when the request was made, so the next reload does not jump to
            // that record again. If it has no place in this search, the present page is read as
            // usual.
            if (!creee.est_null()) lue.creee = modeles::place(db, def.modele, demande, cle, creee);
            // Integer division finds the start of its page: at place 137 with 50 rows a page, 137
            // / 50 * 50 gives 100.
            if (lue.creee) lue.debut = *lue.creee / par_page * par_page;
            lue.lignes = modeles::search(db, def.modele, sans_suite(demande), {par_page, lue.debut});
            modeles::nommer(db, def.modele, references(def), lue.lignes);
            return lue;
        },
        [=, this, tournee = std::exchange(tourne_, false)](PageLue lue) {
            corriger_lignes(lue.lignes);
            montrer_page(demande, std::move(lue), tournee);
        });
    // Rows already on screen stay there during a read; only an empty list says that it is reading.
    if (page_.en_cours() && liste_->GetItemCount() == 0) liste_->set_texte_vide(tr("Lecture…"));
}

/// `tournee`: another page of the rows that were counted.
void BaseCrudPanel::montrer_page(const modeles::Recherche& demande, PageLue lue, bool tournee) {
    const std::int64_t debut = lue.debut;
    auto& premieres = lue.lignes;
    // The pager moves first, because `montrer_bilan` asks it where the page begins.
    if (lue.creee) pages_->suivre(*lue.creee);
    const auto lues = std::ssize(premieres);
    // A full page leaves open whether more follows: 50 rows out of 50 may be the last ones or not.
    const bool suite = lues == pages_->par_page(), depassee = !lues && debut;  // the list has become shorter than this page
    // The count is kept only if the page was turned, still has rows, and the number is known or on
    // its way.
    const bool memes = tournee && !depassee && (compte_ || bilan_.en_cours()), connues = compte_;
    // A rare word is looked for once: its few rows tell their number.
    if (!connues || !(suite || depassee)) total_ = debut + lues;
    // A page that ends short settles the number: 12 rows from place 100 make 112. A full page of
    // 50 from there only proves 150 at least, and an empty one past the start proves nothing.
    compte_ = connues || !(suite || depassee);
    if (!compte_)
        pages_->set_minimum(total_, suite);
    else
        pages_->set_total(total_, connues ? libelle_total(total_) : "");

    // Who has just worked on a record goes on with it.
    const std::string cle = choisie() ? choisie()->texte(def_.modele.pk) : "";
    const auto reste = std::find_if(premieres.begin(), premieres.end(),
                                    [&](const Row& r) { return !cle.empty() && r.texte(def_.modele.pk) == cle; });
    // The new record goes first, then the one selected before, then the single result of a scan;
    // -1 selects nothing. A record made at place 137, on the page that starts at 100, is row 37.
    const long place = lue.creee                  ? *lue.creee - debut
                       : reste != premieres.end() ? reste - premieres.begin()
                       : scanne_ && lues == 1     ? 0
                                                  : -1;

    dire_le_vide(demande);
    // Must come before `set_data`, which replaces the rows that the old values are taken from.
    reprendre_la_suite(def_.modele, liste_->lues(), premieres);
    liste_->set_data(std::move(premieres), a_une_suite(def_));
    liste_->choisir(place);
    if (std::exchange(haut_, false)) liste_->revenir_en_haut();
    set_sel(choisie());
    if (lue.creee) liste_->prendre_clavier();
    if (!connues && query_.empty() && cherche_a_le_clavier()) liste_->proposer();  // nobody knew yet that it is empty
    // `scanne_` is cleared only here because the choice of the row above still needed it. After a
    // scan the keyboard goes to the rows, unless the user is in the search field.
    if (std::exchange(scanne_, false) && !liste_->proposer() && !cherche_a_le_clavier()) liste_->prendre_clavier();
    completer_page();
    // A page past the end asks for a count too: once the total is known the pager falls back, and
    // `montrer_bilan` reads again.
    if (!memes) demander_bilan(demande, !suite && !depassee);
}

void BaseCrudPanel::completer_page() {
    // Done even when nothing more is to be read: a late answer for the previous page would
    // otherwise land on these rows.
    suite_.oublier();
    if (!a_une_suite(def_) || liste_->lues().empty()) return exiger_colonnes(def_, liste_->lues());
    suite_.demander(
        db_,
        [def = def_, lignes = liste_->lues()](DatabaseWorker& db) mutable {
            lire_la_suite(db, def, lignes);
            // A captured variable is not moved by a plain return, as a local one would be; without
            // the move all the rows would be copied.
            return std::move(lignes);
        },
        [this](std::vector<Row> lignes) {
            exiger_colonnes(def_, lignes);
            liste_->completer(std::move(lignes));
        });
}

/// `compte`: the rows have told how many there are.
void BaseCrudPanel::demander_bilan(const modeles::Recherche& recherche, bool compte) {
    auto lire = bilan(recherche);
    if (!lire && compte) {
        // A count still on its way belongs to an earlier search and would overwrite this total.
        bilan_.oublier();
        return montrer_bilan({total_});
    }
    // The reference binds to the model that `def_.modele` refers to, not to the panel; the search
    // is copied, since this runs on another thread.
    if (!lire)
        lire = [&modele = def_.modele, recherche](DatabaseWorker& db) { return Bilan{fiches::compter(db, modele, recherche)}; };
    bilan_.demander(db_, std::move(lire), [this](const Bilan& bilan) { montrer_bilan(bilan); });
}

void BaseCrudPanel::montrer_bilan(const Bilan& bilan) {
    if (bilan.retenir) bilan.retenir();
    total_ = bilan.total;
    compte_ = true;
    // Compared after `set_total`, which may move the pager. If the page began at 100 and only 80
    // records remain, it is read again, and that reload brings its own count and figures.
    const auto debut = pages_->debut();
    pages_->set_total(total_, libelle_total(total_));
    if (pages_->debut() != debut) return recharger();  // the list has become shorter
    // Rows and total come from two reads, between which the table may have changed: with 50 rows
    // read from place 100 and a total of 120, the list is told 20.
    liste_->compter(std::min<std::int64_t>(std::ssize(liste_->lues()), total_ - debut));
    montrer_figures();
}

/// Another page than the one on screen.
void BaseCrudPanel::charger_page() {
    // Without this, `montrer_page` would look for the old selection among the rows of the new
    // page.
    liste_->choisir(-1);
    haut_ = true;
    recharger();
}

/// The rows are those that were counted.
void BaseCrudPanel::tourner_page() {
    // Set before `charger_page`, because `recharger` takes the flag as it makes its request.
    tourne_ = true;
    charger_page();
}

void BaseCrudPanel::rechercher() {
    // Enter may come before the delay is over; the timer would then run the same search a second
    // time.
    attente_.Stop();
    query_ = rogner(search_->valeur());
    compte_ = false;
    // Both this and `compte_` have to go, since `montrer_page` takes either a known count or one
    // on its way as a reason not to count again.
    bilan_.oublier();
    pages_->premiere_page();
    charger_page();
}

void BaseCrudPanel::trier(int colonne) {
    // A column that the model does not have cannot be sorted by the database, so a click on it
    // does nothing.
    if (!def_.modele.colonne(def_.colonnes[colonne].colonne)) return;
    // Clicking the sorted column again turns ascending into descending and back; another column
    // starts ascending.
    liste_->marquer_tri(colonne, liste_->tri() == colonne && !liste_->decroissant());
    pages_->premiere_page();
    // The order changes but not which rows match, so the count is kept as for a turned page.
    tourner_page();
}

/// A list without a single record says how it begins.
void BaseCrudPanel::dire_le_vide(const modeles::Recherche& recherche) {
    const bool creable = btn_new_ && peut("CREATE");
    const auto dire = [&](const std::string& texte) {
        if (!creable) return liste_->set_texte_vide(texte);
        liste_->set_texte_vide(texte, *def_.premier ? def_.premier : def_.nouveau, [this] { on_new(); });
    };
    if (!query_.empty()) return dire(tr("Rien ne correspond à « {texte} ».", {{"texte", query_}}));
    // What the user may not see is no criterion of his.
    const auto toutes = limiter_aux_permis(def_.modele.table, def_.perimetre);
    // Compares with the perimeter and the rights alone: if these make two criteria and the search
    // has three, a filter hides the rows. No creation is offered then, as the list may well hold
    // records.
    if (recherche.criteres.size() > toutes.criteres.size() || recherche.condition != toutes.condition)
        return liste_->set_texte_vide(tr("Rien ne correspond à ces critères."));
    dire(tr("Cette liste est vide."));
}

Row debut_de_fiche(const ModelDef& modele, const std::string& cherche) {
    if (cherche.empty()) return {};
    const bool scanne = est_code_barres(cherche);
    if (scanne && modele.colonne("code_barre")) return {{"code_barre", cherche}};
    // The text becomes the label, unless the label is the code itself. A barcode that the model
    // has no column for fills in nothing, rather than serve as a name.
    return scanne || modele.libelle == modele.code ? Row() : Row{{modele.libelle, cherche}};
}

Row BaseCrudPanel::cherche_en_vain() const {
    // Uses the text last searched for, not what is being typed, since the empty list answers only
    // for that one.
    return liste_->GetItemCount() > 0 ? Row() : debut_de_fiche(fiches(), query_);
}

// Rights and keys ----------------------------------------------------------------------------------------------

bool BaseCrudPanel::peut(Permission permission, const Row* fiche) const {
    // A frozen screen refuses before any right is looked at. Without a record the owner is empty,
    // and the question is about the table as a whole.
    return !fige_ && rbac().can(fiches().table, permission, fiche ? owner_login_of(fiches().table, *fiche) : "");
}

/// A record opens to whoever may see it; its sheet says what he may change.
bool BaseCrudPanel::peut_ouvrir(const Row& fiche) const {
    return peut("UPDATE", &fiche) || peut("VIEW", &fiche);
}

void BaseCrudPanel::reserver_aux_grands_ecrans(wxWindow* bande) {
    bande->Hide();
    Bind(wxEVT_SIZE, [this, bande](wxSizeEvent& e) {
        e.Skip();
        // `Show` returns true only when the visibility changes, so the layout is redone when the
        // height crosses the limit and not at each step of a resize.
        if (bande->Show(e.GetSize().y >= FromDIP(HAUTEUR_AVEC_BANDES)))
            CallAfter([this, bande] {
                // The windows between the band and the panel remember their best size and would
                // keep the old height. The band must be a descendant of this panel, or the loop
                // would not meet its end.
                for (wxWindow* w = bande->GetParent(); w != this; w = w->GetParent()) w->InvalidateBestSize();
                Layout();
            });
    });
}

void BaseCrudPanel::figer(bool fige, const std::string& motif) {
    fige_ = fige;
    motif_->SetLabelText(motif);
    if (motif_->Show(!motif.empty())) Layout();
}

void BaseCrudPanel::set_sel(const Row* fiche) {
    if (!btn_new_) return;
    btn_new_->Enable(peut("CREATE"));
    btn_edit_->Enable(fiche && peut_ouvrir(*fiche));
    // The same button opens the sheet for reading where the user may not change the record, and
    // its label says which.
    btn_edit_->SetLabel(!fiche || peut("UPDATE", fiche) ? a_traduire("Modifier") : a_traduire("Voir"));
    btn_del_->Enable(fiche && peut("DELETE", fiche));
}

bool BaseCrudPanel::cherche_a_le_clavier() const {
    return search_->IsDescendant(FindFocus());
}

/// A scan is looked for wherever the keyboard stands: its Enter would open the row that happens to be selected.
bool BaseCrudPanel::chercher_scan(const wxKeyEvent& e) {
    const bool cherche = cherche_a_le_clavier();
    // Another text field keeps its keys, even those of a scanner.
    if (!cherche && dynamic_cast<wxTextEntry*>(FindFocus())) return false;
    const std::string lu = rafale_.suivre(e);
    // An ordinary key struck before the rows arrive clears the flag, and the answer then leaves
    // the keyboard where it is.
    scanne_ = !lu.empty();
    if (!scanne_ || cherche) return false;  // the field looks for it by itself
    search_->mettre(lu);
    rechercher();
    return true;
}

// Keys used here stop here; the others are skipped, so that they reach the control that has the
// keyboard.
void BaseCrudPanel::on_key(wxKeyEvent& e) {
    if (chercher_scan(e)) return;
    const wxWindow* focus = FindFocus();
    // The keyboard may be in a child window of the list rather than in the list itself, hence the
    // look at the parent.
    const bool dans_liste = focus && (focus == liste_ || focus->GetParent() == liste_);
    const int touche = e.GetKeyCode();
    if (touche == WXK_F5)
        recharger();
    else if (touche == WXK_DOWN && cherche_a_le_clavier())
        liste_->prendre_clavier();
    else if (touche == WXK_DELETE && dans_liste)
        on_delete();
    else if (touche == WXK_NUMPAD_ENTER && dans_liste)  // the list itself knows the other Enter
        on_edit();
    else
        e.Skip();
}

// Acts ---------------------------------------------------------------------------------------------------------

/// The list may be read again while the sheet is open: the key is a copy.
void BaseCrudPanel::ouvrir(Value cle, Parcours parcours) {
    const IssueFiche issue = def_.fiche(this, db_, cle, std::move(parcours));
    switch (issue) {
        case IssueFiche::ANNULEE: return;
        case IssueFiche::CREEE:
            montrer_creee(issue.cle);
            return flash(issue.nom.empty() ? tr("Créé.") : tr("{nom} créé", {{"nom", issue.nom}}));
        case IssueFiche::MODIFIEE:
            recharger();
            return flash(issue.nom.empty() ? tr("Mis à jour.") : tr("{nom} mis à jour", {{"nom", issue.nom}}));
        case IssueFiche::SUPPRIMEE: recharger(), flash("Supprimé.", false); return;
    }
}

void BaseCrudPanel::montrer_creee(const Value& cle) {
    creee_ = cle;
    // There is one more record, so the old total no longer holds.
    compte_ = false;
    recharger();
}

void BaseCrudPanel::on_new() {
    if (def_.fiche && peut("CREATE")) ouvrir({}, {.debut = cherche_en_vain()});
}

void BaseCrudPanel::on_edit() {
    const Row* fiche = choisie();
    if (!def_.fiche || !fiche || !peut_ouvrir(*fiche)) return;
    // The sheet gets the place in the whole search, not in the page: row 4 of the page that starts
    // at 100 is 104. `total_` may still be a lower bound here.
    ouvrir((*fiche)[fiches().pk], {{lecture(recherche()), total_}, pages_->debut() + liste_->selection()});
}

void BaseCrudPanel::on_delete() {
    const Row* ligne = choisie();
    // The Delete key comes here without passing by the button, so its conditions are checked
    // again.
    if (!def_.fiche || fige_ || !ligne || !refus::exiger_droit(this, fiches().table, "DELETE", *ligne)) return;
    // Read again by its key, since the row may be old or come from a view. If the record is gone,
    // no question is asked and the last message says so.
    auto fiche = modeles::par_cle(db_, fiches(), (*ligne)[fiches().pk]);
    if (fiche && !confirmer_suppression(*fiche)) return;
    bool supprimee = false;
    try {
        supprimee = fiche && fiches::supprimer(*fiche);
    } catch (...) {
        // `fiche` holds a record here: `supprimer`, which threw, is called only when one was
        // found.
        refus::montrer(this, refus::SUPPRESSION, fiche->display_label());
        return flash("Suppression impossible", false);
    }
    recharger();
    liste_->SetFocus();  // the button is off now, and would keep the keyboard
    flash(supprimee ? "Supprimé." : "Cet enregistrement n'existait déjà plus.", false);
}

bool BaseCrudPanel::confirmer_suppression(const BaseModel& fiche) {
    return ui::confirm_delete(this, fiche.display_label());
}

// Exports ------------------------------------------------------------------------------------------------------

Feuille BaseCrudPanel::feuille() {
    // Taken once for the headings and the values, so that they still agree if the user changes his
    // columns during the export.
    const auto colonnes = liste_->visibles();
    return {.modele = def_.modele,
            .recherche = recherche(),
            .titre = tr(def_.titre),
            .colonnes = liste_->colonnes_de_tableau(colonnes),
            .valeurs = [this, colonnes](const Row& ligne) { return liste_->valeurs(ligne, colonnes); },
            .completer =
                [this](DatabaseWorker& db, std::vector<Row>& lignes) {
                    // `completer` is called off the interface thread, while `corriger_lignes`
                    // belongs to the screen and may use its widgets. The corrections come before
                    // the added columns, as they do for a page.
                    ui::sur_l_interface([&] { corriger_lignes(lignes); });
                    completer(db, def_, lignes);
                },
            .lignes_max = LIGNES_MAX};
}

/// The name of an export, without extension.
const std::string& BaseCrudPanel::fichier() const {
    return def_.fichier.empty() ? def_.modele.table : def_.fichier;
}

void BaseCrudPanel::on_export() {
    exporter_tableur(this, db_, fichier(), feuille(), total_);
}

std::string BaseCrudPanel::print_subtitle(const std::string& resume) const {
    return resume.empty() ? "" : tr("Filtre : {resume}", {{"resume", resume}});
}

Tableau BaseCrudPanel::tableau_vide(const std::vector<int>& colonnes) {
    // Kept for its lifetime: the titles below are translated while it exists.
    const langues::PourImpression en_langue_d_impression;
    Tableau tableau;
    tableau.titre = *def_.titre_impression ? tr(def_.titre_impression) : majuscules(tr(def_.titre));
    const std::string filtres = filters_summary();
    tableau.sous_titre = print_subtitle(filtres);
    // An empty summary is found in any text, at position 0, so it is not repeated either. A
    // derived subtitle that leaves the summary out has it printed apart.
    if (tableau.sous_titre.find(filtres) == std::string::npos) tableau.filtres = filtres;  // said once
    tableau.colonnes = liste_->colonnes_de_tableau(colonnes);
    return tableau;
}

void BaseCrudPanel::imprimer_la_liste() {
    const auto avertir = [this](const char* message) { ui::messageBox(message, "Impression", wxOK | wxICON_WARNING, this); };
    // Without `compte_`, a total of 0 may only mean that nothing has been read yet.
    if (compte_ && total_ == 0) return avertir("Aucune donnée à imprimer.");
    PrintColumnsDialog choix(this, liste_->colonnes(), "Impression — Colonnes à imprimer", "Imprimer");
    if (choix.ShowModal() != wxID_OK) return;
    const auto colonnes = choix.get_selected_indices();
    if (colonnes.empty()) return avertir("Aucune colonne sélectionnée.");
    if (total_ > LIGNES_MAX &&
        ui::messageBox(tr("Cette liste compte {total} lignes : seules les {n} premières seront imprimées.\n\nPour imprimer les "
                          "autres, précisez la recherche.",
                          {{"total", affichage::entier(total_)}, {"n", affichage::entier(LIGNES_MAX)}}),
                       "Impression", wxOK | wxCANCEL | wxICON_WARNING, this) != wxOK)
        return;
    try {
        bool vide = false;
        // The search and the empty table are prepared here, on the interface thread, and copied
        // into the function that reads.
        const auto remplir = [&, demande = recherche(), vide_encore = tableau_vide(colonnes)](DatabaseWorker& db,
                                                                                              Tableau& tableau) {
            // Starts again from the empty table, so that a second call would not add its rows to
            // those of the first.
            tableau = vide_encore;
            auto lignes = modeles::search(db, def_.modele, demande, {LIGNES_MAX, 0});
            if ((vide = lignes.empty())) return false;
            // Below the limit the rows tell their number: 320 rows make a total of 320. At the
            // limit there may be more, and only then are they counted.
            tableau.total =
                std::ssize(lignes) < LIGNES_MAX ? std::ssize(lignes) : modeles::count_search(db, def_.modele, demande);
            ui::sur_l_interface([&] { corriger_lignes(lignes); });
            completer(db, def_, lignes);
            ui::sur_l_interface([&] {
                const langues::PourImpression en_langue_d_impression;
                for (const auto& ligne : lignes) tableau.lignes.emplace_back(liste_->valeurs(ligne, colonnes));
                completer_impression(tableau, lignes, colonnes);
                const bool s_additionne = std::ranges::any_of(
                    tableau.colonnes, [&](const auto& colonne) { return std::ranges::count(def_.sommes, colonne.nom) > 0; });
                // Totals are left alone if `completer_impression` gave some, and left out when the
                // rows were cut: the sum of the first 100 000 out of 130 000 would pass for that
                // of the whole list.
                if (s_additionne && tableau.totaux.empty() && tableau.total == std::ssize(lignes))
                    rapports::totaliser(tableau, def_.sommes);
            });
            return true;
        };
        apercu_tableau(this, db_, remplir);
        if (vide) avertir("Aucune donnée à imprimer.");
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur génération PDF :\n{exc}", {{"exc", e.what()}}), "Erreur PDF", wxOK | wxICON_ERROR, this);
    }
}
