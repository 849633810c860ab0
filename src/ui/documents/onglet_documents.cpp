/*
 * Shows, page by page, the documents, payments or stock movements tied to a record. set_cible only
 * notes the record and marks it as to be read; charger does the reading once the tab is on the
 * screen or afficher is called. The read works on copies and returns a Page, from which montrer
 * sets total_ and page_ and fills the list. montrer_etat then derives buttons and texts from these
 * members, so it has to run after they change. The same panel serves in a dialog of its own and
 * three times over in the tabs of an article.
 */
#include "ui/documents/onglet_documents.h"

#include "base/nombres.h"
#include "ui/documents/montants_affiches.h"
#include "ui/documents/piece_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/onglets.h"
#include "utils/langues.h"

using namespace pieces_liees;
using ui::C;

namespace {

constexpr int TAILLES[] = {20, 50, 100, 200};

/// The words of a tab, after what it lists.
struct Mots {
    // The constants below fill these by position, so a new text must take the same place in all
    // three. montrer_etat supplies {premier}, {dernier} and {total}, and charger supplies {exc}; a
    // text has to keep these names.
    const char *par_page, *aucun, *un, *plusieurs, *interdit, *a_venir, *echec;
};
constexpr Mots MOTS_DOCUMENTS = {
    a_traduire("documents par page"),
    a_traduire("Aucun document."),
    a_traduire("1 document — double-clic pour ouvrir."),
    a_traduire("Documents {premier} à {dernier} sur {total}, du plus récent au plus ancien — double-clic pour ouvrir."),
    a_traduire("Vous n'avez pas le droit de consulter les documents."),
    a_traduire("Les documents apparaîtront ici une fois la fiche enregistrée."),
    a_traduire("Lecture des documents impossible :\n{exc}"),
};
constexpr Mots MOTS_PAIEMENTS = {
    a_traduire("règlements par page"),
    a_traduire("Aucun règlement."),
    a_traduire("1 règlement."),
    a_traduire("Règlements {premier} à {dernier} sur {total}, du plus récent au plus ancien."),
    a_traduire("Vous n'avez pas le droit de consulter les règlements."),
    a_traduire("Les règlements apparaîtront ici une fois la fiche enregistrée."),
    a_traduire("Lecture des règlements impossible :\n{exc}"),
};
constexpr Mots MOTS_MOUVEMENTS = {
    a_traduire("mouvements par page"),
    a_traduire("Aucun mouvement."),
    a_traduire("1 mouvement — double-clic pour ouvrir sa pièce."),
    a_traduire("Mouvements {premier} à {dernier} sur {total}, du plus récent au plus ancien — double-clic pour ouvrir sa pièce."),
    a_traduire("Vous n'avez pas le droit de consulter les mouvements."),
    a_traduire("Les mouvements apparaîtront ici une fois la fiche enregistrée."),
    a_traduire("Lecture des mouvements impossible :\n{exc}"),
};

const Mots& mots(const Vue& vue) {
    return vue.portee == PAIEMENTS ? MOTS_PAIEMENTS : vue.portee == MOUVEMENTS ? MOTS_MOUVEMENTS : MOTS_DOCUMENTS;
}

// Leaves the cell blank for a null, so that a piece without such an amount isn't confused with one
// where 0 remains.
const Cellule RESTANT{[](const Row& piece, std::string_view colonne) {
                          return piece.est_null(colonne) ? std::string() : cellule::francs.texte(piece, colonne);
                      },
                      Alignement::DROITE};

// Movements are tested first because that tab of an article has ARTICLE as its genre too: the
// other way round it would get the columns of documents. Each layout goes with a name of its own,
// such as "fiche_documents_tiers".
VirtualListCtrl::Def colonnes(const Vue& vue) {
    using cellule::date, cellule::francs, cellule::quantite;
    if (vue.portee == MOUVEMENTS)
        return {{{"Date", "date_mouvement", 90, date},
                 {"Numéro", "numero", 170},
                 {"Type", "type_libelle", 150},
                 {"Sens", "sens_libelle", 70},
                 {"Dépôt", "depot", 150},
                 {"Qté", "quantite", 70, quantite},
                 {"Stock après", "stock_apres", 90, quantite},
                 {"Document", "document_numero", 140},
                 {"Lot", "lot_numero", 100}},
                {"fiche_mouvements_article", tr("Mouvements de stock"), {"Lot"}}};
    if (vue.genre == ARTICLE)
        return {{{"Date", "date_document", 90, date},
                 {"Type", "type_libelle", 180},
                 {"Numéro", "numero", 150},
                 {"Tiers", "tiers_nom", 200},
                 {"Statut", "statut", 90, cellule::statut_piece},
                 {"Qté", "quantite", 70, quantite},
                 {"Total HT", "total_ht", 120, francs}},
                {"fiche_documents_article", tr("Documents"), {"Statut"}}};
    if (vue.portee == PAIEMENTS)
        return {{{"Date", "date_reglement", 90, date},
                 {"Type", "type_libelle", 170},
                 {"Numéro", "numero", 150},
                 {"Mode", "mode_libelle", 90},
                 {"Référence", "reference_paiement", 130},
                 {"Statut", "statut", 100},
                 {"Montant", "montant", 120, francs}},
                {"fiche_reglements_tiers", tr("Règlements")}};
    return {{{"Date", "date_document", 90, date},
             {"Type", "type_libelle", 190},
             {"Numéro", "numero", 150},
             {"Statut", "statut", 90, cellule::statut_piece},
             {"Total TTC", "total_ttc", 120, francs},
             {"Restant", "montant_restant", 120, RESTANT}},
            {"fiche_documents_tiers", tr("Documents"), {"Statut"}}};
}

}  // namespace

// The right to read is looked up once, here, and charger relies on the result for as long as the
// tab lives. The columns too are fixed by the view at this point.
OngletDocuments::OngletDocuments(wxWindow* parent, DatabaseWorker& db, Vue vue)
    : ui::Panel(parent),
      db_(db),
      vue_(vue),
      lisible_(lisible(db, vue)),
      par_page_(TAILLES[0]) {
    SetBackgroundColour(C::SURFACE);
    // First, as the keyboard goes to it.
    liste_ = new VirtualListCtrl(this, colonnes(vue_));
    liste_->SetMinSize(FromDIP(wxSize(-1, 120)));
    liste_->on_activate([this] { ouvrir(); });

    const auto texte = [this](std::string_view t) { return new ui::StaticText(this, t, ui::font(9), C::TEXT2); };

    ui::Entrees tailles;
    for (const int taille : TAILLES) tailles.push_back(std::to_string(taille));
    taille_ = new ui::Choice(this, tailles);
    taille_->SetSelection(0);
    taille_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) {
        // The choice's index is an index into TAILLES, as the entries were added in that order.
        // Another size cuts the pages elsewhere, so the old page number means nothing and the list
        // goes back to the start; the total stays valid and isn't counted again.
        par_page_ = TAILLES[taille_->GetSelection()];
        page_ = 0;
        charger(false);
    });
    auto* barre = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* element) { barre->Add(element, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART)); };
    poser(texte("Afficher"));
    poser(taille_);
    poser(texte(mots(vue_).par_page));
    barre->AddStretchSpacer();
    poser(lbl_page_ = new ui::StaticText(this, "", ui::bold(9)));
    const auto bouton = [&](const char* signe, const char* bulle, ui::Action action) {
        auto* pas = new ui::Button(this, signe, std::move(action));
        pas->SetToolTip(bulle);
        pas->SetMinSize(FromDIP(wxSize(36, 30)));
        barre->Add(pas, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(4));
        pas_.push_back(pas);
    };
    // The order of these four calls is the order of pas_, where montrer_etat takes the first two
    // as the way back and the others as the way forward.
    bouton("«", "Première page", [this] { aller(0); });
    bouton("‹", "Page précédente", [this] { aller(page_ - 1); });
    bouton("›", "Page suivante", [this] { aller(page_ + 1); });
    bouton("»", "Dernière page", [this] { aller(pages() - 1); });

    information_ = texte("");

    auto* pile = new wxBoxSizer(wxVERTICAL);
    const int marge = FromDIP(12);
    pile->Add(barre, 0, wxEXPAND | wxALL, marge);
    pile->Add(liste_, 1, wxEXPAND | wxLEFT | wxRIGHT, marge);
    pile->Add(information_, 0, wxEXPAND | wxALL, marge);
    SetSizer(pile);
    // Comes last, as it writes to the page label, the buttons and the line of information, which
    // must all exist by then.
    montrer_etat();
}

// The read under way is dropped first, so that rows of the former record can't arrive under the
// new one. Then the counters and the list are emptied, and the reading itself waits: a sheet can
// set the target of several tabs without paying for those that nobody opens.
void OngletDocuments::set_cible(Value cible) {
    lecture_.oublier();
    cible_ = std::move(cible);
    page_ = total_ = 0;
    a_lire_ = true;
    liste_->set_data(std::vector<Row>());
    montrer_etat();
}

// Does nothing unless a target waits to be read, so it may be called again at no cost.
void OngletDocuments::afficher() {
    if (a_lire_) charger(true);
}

/// The sheet needs not say which of its pages is on the screen.
void OngletDocuments::OnInternalIdle() {
    // wxWidgets calls this whenever the program is idle, so the test must stay cheap. A tab on a
    // hidden page isn't shown on screen, and its reading waits until it is. charger clears
    // a_lire_, so one target leads to one read from here.
    ui::Panel::OnInternalIdle();
    if (a_lire_ && IsShownOnScreen()) afficher();
}

void OngletDocuments::charger(bool recompter) {
    // Cleared before the early return as well; otherwise a tab without right or target would be
    // loaded again at each idle moment.
    a_lire_ = false;
    if (!lisible_ || cible_.est_vide()) return montrer({});
    // The job gets copies of the view, target, size and counters and uses the DatabaseWorker it is
    // handed, so it touches no member of the tab, and a change made meanwhile doesn't alter it.
    lecture_.demander(
        db_,
        [vue = vue_, cible = cible_, par_page = par_page_, recompter, page = Page{total_, page_}](DatabaseWorker& db) mutable {
            if (recompter) page.total = compter(db, vue, cible);
            // Brings the page back into range if the list has shrunk. With 41 rows at 20 a page
            // the last page is 40 / 20 = 2, read from offset 40; with 40 rows it is 39 / 20 = 1,
            // so a request for page 2 reads page 1. An empty list gives page 0 and skips the read.
            page.numero = std::clamp<std::int64_t>(page.numero, 0, std::max<std::int64_t>(0, page.total - 1) / par_page);
            if (page.total) page.lignes = pieces_liees::lire(db, vue, cible, {par_page, page.numero * par_page});
            return page;
        },
        [this](Page page) { montrer(std::move(page)); },
        [this](const std::string& echec) {
            montrer({});
            ui::messageBox(tr(mots(vue_).echec, {{"exc", echec}}), "Documents", wxOK | wxICON_ERROR, this);
        });
    // Appears only in an empty list: while one turns the pages, the old rows stay until the new
    // ones come. montrer_etat replaces this text when the result arrives.
    if (lecture_.en_cours() && !liste_->GetItemCount()) liste_->set_texte_vide(tr("Lecture…"));
}

// Takes both the total and the page number from the result, since the job may have counted anew
// and moved to another page than the one asked for.
void OngletDocuments::montrer(Page page) {
    total_ = page.total;
    page_ = page.numero;
    liste_->set_data(std::move(page.lignes));
    if (liste_->GetItemCount()) liste_->selectionner(0);  // Enter opens it
    montrer_etat();
}

void OngletDocuments::aller(std::int64_t page) {
    // A step beyond either end is brought back to the nearest page, and if that is the current one
    // nothing is read.
    page = std::clamp<std::int64_t>(page, 0, pages() - 1);
    if (page == page_) return;
    // Set before the rows arrive, so a second quick click on › counts from the new page and not
    // from the one still displayed.
    page_ = page;
    charger(false);
}

/// What there is nothing to list stands in the list itself, where one looks.
void OngletDocuments::montrer_etat() {
    const Mots& m = mots(vue_);
    const bool pleine = total_ > 0;
    taille_->Enable(lisible_ && !cible_.est_vide());
    // The first two buttons need a page before this one, the last two a page after it. Of three
    // pages, page_ 2 is the last: 2 + 1 isn't below 3, so the way forward is closed.
    for (std::size_t i = 0; i < pas_.size(); ++i) pas_[i]->Enable(pleine && (i < 2 ? page_ > 0 : page_ + 1 < pages()));
    lbl_page_->SetLabelText(pleine ? tr("Page {n} / {total}", {{"n", page_ + 1}, {"total", pages()}}) : "");

    // The first reason that applies is given: no right, then no saved record, then none found.
    // While a read is still due the text stays blank, as it would be too early to say that there
    // is nothing.
    liste_->set_texte_vide(!lisible_               ? tr(m.interdit)
                           : cible_.est_vide()     ? tr(m.a_venir)
                           : a_lire_ || total_ > 0 ? ""
                                                   : tr(m.aucun));
    // Pages count from 0 and rows from 1: page_ 2 at 20 a page starts at row 41. The last row is
    // held to the total, so with 45 rows the text says 41 to 45, not 60.
    const std::int64_t premier = page_ * par_page_ + 1;
    const auto nombre = [](std::int64_t n) { return affichage::entier(n); };
    information_->SetLabelText(total_ == 0   ? ""
                               : total_ == 1 ? tr(m.un)
                                             : tr(m.plusieurs, {{"premier", nombre(premier)},
                                                                {"dernier", nombre(std::min(total_, premier + par_page_ - 1))},
                                                                {"total", nombre(total_)}}));
    Layout();
}

// A row may lead to no piece, and then nothing happens. Commercial types open in the document
// window; any other goes through the sheet registered for its screen, if there is one.
void OngletDocuments::ouvrir() {
    const Row* ligne = liste_->get_selected();
    const auto choisie = ligne ? piece(db_, vue_, *ligne) : std::nullopt;
    if (!choisie) return;
    if (types_documents::est_commercial(choisie->ecran))
        ouvrir_piece(this, db_, choisie->ecran, choisie->cle.texte());
    else if (const OuvrirFiche* fiche = ecrans::fiche(choisie->ecran))
        (*fiche)(this, db_, choisie->cle, {});
    // Read again with a new count, as what was opened may have been changed or removed. retour_
    // comes after, and is optional.
    charger(true);
    if (retour_) retour_();
}

// The dialog lives on the stack and destroys its child tab with it. afficher starts the read
// without waiting for the window to appear, and as it clears a_lire_, the idle handler doesn't
// start a second one.
void montrer_documents_compte(wxWindow* parent, DatabaseWorker& db, Vue vue, const Value& tiers, std::string_view titre) {
    ui::Dialog dialogue(parent, titre);
    dialogue.SetBackgroundColour(C::SURFACE);
    auto* onglet = new OngletDocuments(&dialogue, db, vue);
    onglet->set_cible(tiers);
    onglet->afficher();
    dialogue.composer(nullptr, onglet, {new ui::Button(&dialogue, "Fermer", {.id = wxID_CANCEL})});
    ecran::dimensionner(&dialogue, ui::a_l_echelle(dialogue, wxSize(860, 520)), {480, 320});
    dialogue.CentreOnParent();
    dialogue.ShowModal();
}

// The tab titles and the views in the loop have to keep the same order, because the bar's index
// picks the page of the book directly. The handler holds plain pointers to the bar and the book,
// both children of this panel.
OngletDocumentsArticle::OngletDocumentsArticle(wxWindow* parent, DatabaseWorker& db) : ui::Panel(parent) {
    SetBackgroundColour(C::SURFACE);
    auto* barre = new ui::TabBar(this, {"Achats", "Ventes", "Mouvements"});
    auto* livre = new ui::Simplebook(this, wxID_ANY);
    for (const Portee portee : {ACHATS, VENTES, MOUVEMENTS}) {
        onglets_.push_back(new OngletDocuments(livre, db, {.genre = ARTICLE, .portee = portee}));
        livre->AddPage(onglets_.back(), wxString());
    }
    barre->on_change([barre, livre](int i) {
        barre->set_active(i);
        livre->ChangeSelection(static_cast<std::size_t>(i));
    });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(livre, 1, wxEXPAND);
    SetSizer(pile);
}

void OngletDocumentsArticle::set_cible(const std::string& article) {
    // This reads nothing yet: the tab on the screen loads at the next idle moment, the other two
    // when they are first opened.
    for (auto* onglet : onglets_) onglet->set_cible(article);
}
