/*
 * Shows the settings tabs that have a maker and that the user may open, and makes their pages one
 * at a time while the program is idle. `montrer()` makes a page ahead of its turn when it is asked
 * for. `onglets_`, `zones_` and the keys of `reglages_` and `saisies_` share one index, that of
 * the bar, whereas the book numbers its pages in the order they were made. Closing first goes
 * through `quitter()`; `avancer()` then undoes the pages one by one before it ends the modal loop.
 */
#include "ui/parametres/params_dialog.h"

#include "config/user_prefs.h"
#include "services/droits/navigation.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/apparence.h"
#include "ui/outils/defilement.h"
#include "ui/parametres/onglet_reglages.h"
#include "utils/journal.h"
#include "utils/langues.h"

static constexpr const char* NOM = "ui.parametres.params_dialog";
static constexpr int DUREE_ETAT = 3000;  // ms

ParamsDialog::ParamsDialog(wxWindow* parent, DatabaseWorker& db)
    : Dialog(parent, "Paramètres", wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX),
      db_(db) {
    SetBackgroundColour(ui::C::SURFACE);
    std::vector<ui::VerticalTabBar::Onglet> titres;
    for (const Onglet& onglet : catalogue_navigation::onglets_parametres())
        if (ecrans::onglet(onglet.titre) && peut_ouvrir(onglet.droit)) {
            // Only the address is kept, so the catalogue's list must outlive the window. `titres`
            // grows in step with it, which makes a position in the bar valid in `onglets_`.
            onglets_.push_back(&onglet);
            titres.push_back({onglet.titre, onglet.section});
        }

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::Entete(this, "Paramètres de l'application"), 0, wxEXPAND);
    if (onglets_.empty()) {
        pile->Add(new ui::StaticText(this, "Aucun onglet de paramétrage ne vous est accessible."), 1, wxALL, FromDIP(20));
    } else {
        auto* corps = new wxBoxSizer(wxHORIZONTAL);
        corps->Add(barre_ = new ui::VerticalTabBar(this, titres), 0, wxEXPAND);
        corps->Add(pages_ = new ui::Simplebook(this, wxID_ANY), 1, wxEXPAND);
        pile->Add(corps, 1, wxEXPAND);
        zones_.resize(onglets_.size());
        barre_->on_change([this](int i) {
            // Once the window is leaving, pages are being deleted while `zones_` still points to
            // them, so a click on the bar must no longer reach `montrer()`.
            if (partie_) return;
            montrer(i);
            sans_echec(NOM, [&] { save_parametres_prefs({.dernier_onglet = onglets_[i]->titre}); });
        });
    }
    auto* pied = new wxBoxSizer(wxHORIZONTAL);
    pied->AddStretchSpacer();
    pied->Add(etat_ = new ui::StaticText(this, "", ui::bold(9), ui::C::SUCCESS_TEXT), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT,
              FromDIP(ui::MARGE));
    pied->Add(new ui::Button(this, "Fermer", {.action = [this] { Close(); }, .id = wxID_CANCEL}));
    pied->AddSpacer(FromDIP(ui::ECART));
    pied->Add(enregistrer_ =
                  new ui::Button(this, "✓  Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE}));
    enregistrer_->SetToolTip("Ctrl+S");
    enregistrer_->Hide();
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(pied, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    effacement_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { dire(""); });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        // The hook sees the key before the control that has the focus. The button is shown only
        // when `ouvert_` is set, and `enregistrer()` uses that pointer without a test. Other keys
        // must be skipped, or typing would stop working.
        if (e.GetModifiers() == wxMOD_CONTROL && e.GetKeyCode() == 'S' && enregistrer_->IsShown())
            enregistrer();
        else
            e.Skip();
    });
    Bind(wxEVT_IDLE, [this](wxIdleEvent& e) {
        e.Skip();
        ui::peindre_deja(this);
        // One page a turn: asking for more idle events keeps the work going without a user's move,
        // until `avancer()` has nothing left.
        if (avancer()) e.RequestMore();
    });
    // The event is not skipped, so the window does not close here: it only notes that it may. A
    // second request while the pages are being undone does not ask the questions again.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { partie_ = partie_ || quitter(); });
    SetSizer(pile);
    ecran::dimensionner(this, FromDIP(wxSize(1100, 740)));
    CentreOnScreen();
    if (barre_) retablir();
}

/// The groups and the tab that the station left open.
void ParamsDialog::retablir() {
    PrefsParametres prefs;
    sans_echec(NOM, [&] { prefs = load_parametres_prefs(); });
    // Only a station that never saved its groups gets these two. A saved empty list stays empty,
    // and every group is then folded.
    const auto ouverts = prefs.groupes_ouverts.value_or(std::vector<std::string>{"Général", "Ventes & règlements"});
    ui::VerticalTabBar::Sections repliees;
    for (const Onglet* onglet : onglets_)
        if (std::ranges::find(ouverts, onglet->section) == ouverts.end()) repliees.insert(onglet->section);
    barre_->set_sections_repliees(repliees);
    barre_->on_repli([this](const ui::VerticalTabBar::Sections& fermees) {
        std::vector<std::string> groupes;
        // The bar gives the folded groups, but the open ones are stored. Comparing with the last
        // name alone is enough while the tabs of a group follow each other: with A, A, B and B
        // folded, the list is just A.
        for (const Onglet* onglet : onglets_)
            if (!fermees.contains(onglet->section) && (groupes.empty() || groupes.back() != onglet->section))
                groupes.emplace_back(onglet->section);
        sans_echec(NOM, [&] { save_parametres_prefs({.groupes_ouverts = groupes}); });
    });

    // The title is compared, not a position, since positions depend on what this user may open. A
    // title that is no longer there leads to the first tab.
    const auto dernier = std::ranges::find(onglets_, prefs.dernier_onglet, [](const Onglet* o) { return std::string(o->titre); });
    const int i = dernier == onglets_.end() ? 0 : static_cast<int>(dernier - onglets_.begin());
    barre_->set_active(i);
    barre_->rendre_visible(i);
    a_montrer_ = i;
}

/// As soon as the window stands, that of its tab first: what is made in it after it ran another one does not take the keyboard.
bool ParamsDialog::avancer() {
    if (partie_) {
        if (!IsModal()) return false;
        // The page on screen is kept to the end, so the display does not jump. With three pages
        // and the last one selected, page 0 goes twice, then the loop ends on the one that
        // remains.
        if (pages_ && pages_->GetPageCount() > 1)
            pages_->DeletePage(pages_->GetSelection() == 0 ? 1 : 0);
        else
            EndModal(wxID_CANCEL);
        return true;
    }
    // The awaited tab first, then the first empty place: with five tabs and tab 3 awaited, the
    // order is 3, 0, 1, 2, 4.
    if (a_montrer_ >= 0)
        montrer(a_montrer_);
    else if (const auto vide = std::ranges::find(zones_, nullptr); vide != zones_.end())
        garnir(static_cast<int>(vide - zones_.begin()));
    else
        return false;
    return true;
}

void ParamsDialog::garnir(int i) {
    auto*& page = zones_[static_cast<std::size_t>(i)];
    if (page) return;
    // `page` is a reference into `zones_`, so the tab counts as made from here on, even if its
    // maker throws: it is not tried again at each idle turn.
    page = ecran::page_defilante(pages_);
    pages_->AddPage(page, wxString());
    wxWindow* contenu = nullptr;
    try {
        contenu = ecrans::onglet(onglets_[i]->titre)(page, db_);
    } catch (const std::exception& e) {
        Journal(NOM).exception(Journal::ERREUR, "Onglet %s", {onglets_[i]->titre});
        // The maker may have thrown halfway; what it had already put in the page goes before the
        // message takes its place.
        page->DestroyChildren();
        auto* texte = new ui::StaticText(page, "", ui::font(10), ui::C::DANGER_TEXT);
        texte->SetLabelText(tr("Erreur de chargement :\n{exc}", {{"exc", e.what()}}));
        contenu = texte;
    }
    ecran::garnir_page(page, contenu);
    defilement::replier_page(page);
    // The error text is neither of these types, so a tab that failed gets no save button and no
    // question on closing.
    if (auto* reglages = dynamic_cast<OngletReglages*>(contenu)) reglages_[i] = reglages;
    if (auto* saisie = dynamic_cast<AvecSaisie*>(contenu)) saisies_[i] = saisie;
}

void ParamsDialog::montrer(int i) {
    a_montrer_ = -1;
    if (barre_) barre_->rendre_visible(i);  // it could not scroll before it stood on the screen
    // Must be read before `garnir()`, which fills the place. Only a page that stood before this
    // call is refreshed below.
    const bool deja_lue = zones_[static_cast<std::size_t>(i)];
    garnir(i);
    const auto reglages = reglages_.find(i);
    ouvert_ = reglages == reglages_.end() ? nullptr : reglages->second;
    aide_ = onglets_[static_cast<std::size_t>(i)]->aide;
    if (ouvert_ && deja_lue) ouvert_->a_l_affichage();
    enregistrer_->Show(ouvert_);
    enregistrer_->Enable(ouvert_ && ouvert_->modifiable());
    dire("");
    // The page number is not the tab number: if tab 3 was made first, it is page 0.
    // `ChangeSelection` sends no page event.
    pages_->ChangeSelection(static_cast<std::size_t>(pages_->FindPage(zones_[static_cast<std::size_t>(i)])));
}

void ParamsDialog::enregistrer() {
    dire("");
    if (!ouvert_->enregistrer()) return;
    dire(tr("✓ Enregistré"));
    effacement_.StartOnce(DUREE_ETAT);
}

void ParamsDialog::dire(const std::string& texte) {
    etat_->SetLabelText(texte);
    Layout();
}

// Goes through the made pages in tab order and brings each changed one forward before asking. That
// does not lose what was typed, since `a_l_affichage()` reloads only an unchanged tab. Cancel, or
// a save that fails, keeps the window open; tabs saved before that stay saved.
bool ParamsDialog::quitter() {
    for (const auto& [i, page] : saisies_) {
        if (!page->modifie()) continue;
        montrer(i);
        barre_->set_active(i);
        const int reponse = ui::messageBox(
            tr("L'onglet « {titre} » a été modifié. Enregistrer les modifications ?", {{"titre", tr(onglets_[i]->titre)}}),
            "Modifications non enregistrées", wxYES_NO | wxCANCEL | wxICON_QUESTION, this);
        if (reponse == wxCANCEL || (reponse == wxYES && !page->enregistrer())) return false;
    }
    return true;
}
