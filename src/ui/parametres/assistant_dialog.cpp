/*
 * Drives the setup wizard: a heading, a list of steps, a book with one scrolling page per step and
 * a row of buttons. The pages start empty and are filled strictly in order by garnir, one at a
 * time when the window is idle or up to a given step when aller needs it. aller is the single way
 * from one step to another, whether the move comes from a button, the list or the keyboard. What
 * is typed lives in saisies_ until terminer reads it, has it checked and then written; abandonner
 * leaves without writing the values typed.
 */
#include "ui/parametres/assistant_dialog.h"

#include "services/donnees/firebird_dossier_bases.h"
#include "services/parametres/assistant_config.h"
#include "ui/donnees/reglage_dossier_bases.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/apparence.h"
#include "ui/outils/defilement.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/refus.h"
#include "ui/parametres/choix_fichiers.h"
#include "ui/parametres/vente_negative.h"
#include "utils/journal.h"
#include "utils/langues.h"

using ui::C;

static constexpr const char* TITRE = "Assistant de configuration";
// Positions in ETAPES counted from zero, shown to the user as steps 2 and 3. A step inserted
// before them shifts both.
static constexpr int IDENTITE = 1, COORDONNEES = 2;  // the steps of the name, and of files and folders

AssistantDialog::AssistantDialog(wxWindow* parent, DatabaseWorker& db)
    : Dialog(parent, TITRE, wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX),
      db_(db),
      saisies_(db) {
    aide_ = "premiers-pas";
    SetBackgroundColour(C::SURFACE);
    ecran::dimensionner(this, FromDIP(wxSize(1080, 720)));  // its pages scroll by themselves
    construire();
    aller(0);
    CentreOnScreen();
    // Comes after aller(0), because the welcome page made there shows the status of the previous
    // run and would otherwise show this one. If the program stops in the middle, this mark is what
    // remains.
    assistant_config::marquer(db, assistant_config::INTERROMPU);
    // The event is not skipped, so the window stays until abandonner ends the modal run, and
    // answering no keeps the wizard open.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { abandonner(); });
    // The first step is read while the others are made.
    Bind(wxEVT_IDLE, [this](wxIdleEvent& e) {
        e.Skip();
        // Once the base is out of reach the idle work stops, instead of asking again at each idle
        // moment. A later garnir that succeeds clears coupee_, and the idle work goes on.
        if (garnies_ == ETAPES.size() || coupee_) return;
        ui::peindre_deja(this);
        // Makes exactly one step: with garnies_ at 3, the loop in garnir runs while 3 <= 3, makes
        // the fourth page and stops at 4. The reason it may return is dropped here; aller says it
        // when the user asks for a step that is not made.
        garnir(garnies_);
        e.RequestMore();
    });
    // Enter goes on from a choice or a box too, and Ctrl+Tab turns the pages as in a sheet.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        wxWindow* focus = FindFocus();
        // No bound is checked here: aller brings -1 or a number past the end back into range.
        if (e.GetKeyCode() == WXK_TAB && e.ControlDown())
            aller(etape_ + (e.ShiftDown() ? -1 : 1));
        else if (e.GetKeyCode() == WXK_RETURN && suivant_->IsShown() &&
                 (dynamic_cast<wxChoice*>(focus) || dynamic_cast<wxCheckBox*>(focus)))
            aller(etape_ + 1);
        else
            e.Skip();
    });
}

void AssistantDialog::construire() {
    auto* entete = new ui::Panel(this);
    ui::entete_charte(entete);
    titre_ = new ui::StaticText(entete, "", ui::black());
    sous_titre_ = new ui::StaticText(entete, "", ui::font(9), C::TEXT2);
    auto* titres = new wxBoxSizer(wxVERTICAL);
    titres->AddSpacer(FromDIP(4));
    titres->AddStretchSpacer();
    titres->Add(titre_, 0, wxLEFT, FromDIP(ui::MARGE));
    titres->Add(sous_titre_, 0, wxLEFT, FromDIP(ui::MARGE));
    titres->AddStretchSpacer();
    entete->SetSizer(titres);
    entete->SetMinSize(FromDIP(wxSize(-1, 58)));

    std::vector<ui::VerticalTabBar::Onglet> etapes;
    // The size is read before the push, so the first label gets 1 and not 0.
    for (const Etape& etape : ETAPES) etapes.push_back({std::to_string(etapes.size() + 1) + ".  " + tr(etape.titre)});
    barre_ = new ui::VerticalTabBar(this, etapes);
    livre_ = new ui::Simplebook(this, wxID_ANY);
    livre_->SetBackgroundColour(C::SURFACE);
    // The pages are added empty, one for each step, so that a page has the same index as its step
    // in ETAPES.
    for (std::size_t i = 0; i < ETAPES.size(); ++i) livre_->AddPage(ecran::page_defilante(livre_), wxString());
    barre_->on_change([this](int i) { aller(i); });
    auto* corps = new wxBoxSizer(wxHORIZONTAL);
    corps->Add(barre_, 0, wxEXPAND);
    corps->Add(livre_, 1, wxEXPAND);

    auto* pied = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* widget) { pied->Add(widget, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::ECART)); };
    // Close() sends the close event, so this button asks the same question as the window's own
    // close box.
    poser(new ui::Button(this, "Annuler", {.action = [this] { Close(); }, .id = wxID_CANCEL}));
    pied->AddStretchSpacer();
    poser(position_ = new ui::StaticText(this, "", ui::font(9), C::TEXT2));
    poser(precedent_ = new ui::Button(this, "◀  Précédent", [this] { aller(etape_ - 1); }));
    poser(suivant_ = new ui::Button(this, "Suivant  ▶", {.action = [this] { aller(etape_ + 1); }, .habit = ui::Habit::PRIMAIRE}));
    poser(terminer_ = new ui::Button(this, "✓  Terminer", {.action = [this] { terminer(); }, .habit = ui::Habit::PRIMAIRE}));

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(entete, 0, wxEXPAND);
    pile->Add(corps, 1, wxEXPAND);
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(pied, 0, wxEXPAND | wxALL, FromDIP(10));
    SetSizer(pile);
}

// Returns an empty string once the steps up to `derniere` exist, or the reason why they can't be
// made for now. Steps already made cost nothing. A lost or busy connection leaves garnies_ where
// it is, so the next call tries the same step again; another error closes the wizard and goes on
// to the caller.
std::string AssistantDialog::garnir(std::size_t derniere) try {
    while (garnies_ <= derniere) garnir_la_suivante();
    coupee_ = false;
    return {};
} catch (const std::exception& e) {
    const auto* base = dynamic_cast<const ErreurBase*>(&e);
    coupee_ = base && (base->genre == ErreurBase::CONNEXION || base->genre == ErreurBase::OCCUPEE);
    if (coupee_) return refus::raison(e);
    garnies_ = ETAPES.size();  // the base doesn't give this step, and none can be left out
    // While the constructor runs there is no modal run to end yet: the exception alone then stops
    // the opening.
    if (IsModal()) EndModal(wxID_CANCEL);
    throw;
}

void AssistantDialog::garnir_la_suivante() {
    auto* zone = dynamic_cast<ecran::ZoneDefilante*>(livre_->GetPage(garnies_));
    // Held by a unique_ptr until the page takes it, so that a step that fails frees the sizer and
    // the one inside it.
    auto marge = std::make_unique<wxBoxSizer>(wxVERTICAL);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(18));
    MiseEnPage page(zone, pile, saisies_);
    try {
        saisies_.ensemble([&] { (this->*ETAPES[garnies_].garnir)(page); });
    } catch (...) {
        // Clears what was half made, so that a new attempt starts from an empty page instead of
        // adding the fields twice.
        zone->DestroyChildren();
        throw;
    }
    // Counted only once the step has succeeded: garnies_ is both the number of steps made and the
    // index of the next one.
    ++garnies_;
    zone->SetSizer(marge.release());
    defilement::replier_page(zone);
    zone->FitInside();
}

void AssistantDialog::dire(const std::string& motif) {
    ui::messageBox(motif, TITRE, wxOK | wxICON_WARNING, this);
}

// Refusals come first and return while etape_ still holds the old step; the list is then set back
// to it, since a click may already have moved its highlight. Only after them does the window
// change page.
void AssistantDialog::aller(int etape) {
    const int derniere = static_cast<int>(ETAPES.size()) - 1;
    if (etape_ == IDENTITE && etape > IDENTITE) {  // asked where it is typed, not eleven pages later
        ChampFiche& nom = saisies_.champ("raison_sociale");
        nom.clear_error();
        if (nom.valeur().est_vide()) {
            barre_->set_active(etape_);
            nom.set_error(tr("Le nom de la société figure sur tous vos documents."));
            return nom.controle()->SetFocus();
        }
    }
    // Done before the cast to an unsigned type, where -1 would become a huge index.
    etape = std::clamp(etape, 0, derniere);
    if (const std::string motif = garnir(static_cast<std::size_t>(etape)); !motif.empty()) {
        barre_->set_active(etape_);
        return dire(motif);
    }
    // Has to follow garnir: the currency field belongs to the next step and exists only once that
    // step is made. The field is left alone when the country suggests the code it already has.
    if (etape_ == COORDONNEES && etape > COORDONNEES) {
        ChampFiche& devise = saisies_.champ("devise_code");
        const std::string code = devise.valeur().texte();
        const std::string sienne = assistant_config::devise_du_pays(code, saisies_.champ("pays").valeur().texte());
        if (sienne != code) devise.mettre(sienne);
    }
    etape_ = etape;
    // Rebuilt on each visit, since the values may have changed since the last one.
    if (etape_ == derniere) resumer();
    livre_->ChangeSelection(static_cast<std::size_t>(etape_));
    barre_->set_active(etape_);
    titre_->SetLabel(ETAPES[static_cast<std::size_t>(etape_)].titre);
    sous_titre_->SetLabel(ETAPES[static_cast<std::size_t>(etape_)].sous_titre);
    position_->SetLabelText(tr("Étape {n} / {total}", {{"n", etape_ + 1}, {"total", derniere + 1}}));
    precedent_->Enable(etape_ > 0);
    suivant_->Show(etape_ < derniere);
    terminer_->Show(etape_ == derniere);
    (etape_ == derniere ? terminer_ : suivant_)->SetDefault();
    Layout();
    // The keyboard goes along, to the first thing that can be typed.
    wxWindow* page = livre_->GetCurrentPage();
    // When the list of steps has the focus it keeps it, so that one can go on through the steps
    // from there.
    if (const wxWindow* focus = FindFocus(); !focus || !focus->IsShownOnScreen() || !barre_->HasFocus())
        (etape_ > 0 && etape_ < derniere ? page : etape_ == derniere ? terminer_ : suivant_)->SetFocus();
}

/// Goes to the first field that was marked.
void AssistantDialog::montrer_refus() {
    ChampFiche* refuse = saisies_.refuse();
    if (!refuse) return;
    // The page has to be turned before the focus is given, as a control on a hidden page can't
    // take it.
    for (std::size_t i = 0; i < livre_->GetPageCount(); ++i)
        if (livre_->GetPage(i)->IsDescendant(refuse->controle())) aller(static_cast<int>(i));
    refuse->controle()->SetFocus();
}

// Each early return leaves the window open with what was typed. The order matters: check, deal
// with the folder of files, write, and only then touch the Firebird service.
void AssistantDialog::terminer() {
    // The boxes and records of the last steps are null until their pages exist, and they are used
    // below.
    if (const std::string motif = garnir(ETAPES.size() - 1); !motif.empty()) return dire(motif);
    const std::string dossier = dossier_bases_voulu();
    if (dossier_bases_) dossier_bases_->clear_error();
    // An empty folder means that nothing is to change. One that isn't empty implies that the field
    // exists, so it can be used here without a test.
    if (const std::string motif = dossier.empty() ? "" : firebird_dossier_bases::motif_dossier_refuse(dossier); !motif.empty()) {
        dossier_bases_->set_error(motif);
        aller(COORDONNEES);
        return dossier_bases_->ctrl()->SetFocus();
    }
    try {
        auto ecritures = saisies_.lire();
        if (!ecritures) return montrer_refus();
        // An unticked box takes its record out of the writing altogether, neither created nor
        // updated.
        std::erase_if(*ecritures, [this](const auto& e) {
            return (e.fiche == depot_.fiche && !depot_.voulue->GetValue()) ||
                   (e.fiche == exercice_.fiche && !exercice_.voulue->GetValue());
        });
        // Finds the values to write for a record, or adds an empty entry for it. The reference
        // points into the vector, and adding another entry may move it: that is why the options
        // are fetched last and then kept.
        const auto ecriture = [&](BaseModel& fiche) -> Row& {
            const auto it = std::ranges::find(*ecritures, &fiche, &reglages_service::Ecriture::fiche);
            return (it == ecritures->end() ? ecritures->emplace_back(&fiche) : *it).valeurs;
        };
        if (exercice_.voulue->GetValue()) ecriture(*exercice_.fiche).mettre("est_courant", 1);
        // Both boxes count: the main activity may still be ticked under a module that was switched
        // off, and is then written as 0.
        const bool specialisee = coche("module_abonnements_actif") && coche("abo_activite_principale");
        Row& options = ecriture(saisies_.options());
        options.mettre({{"regime_taxes", regime()}, {"abo_activite_principale", specialisee ? 1 : 0}});
        // Only when the company becomes specialised, by comparison with the stored options; on
        // later runs the choice made since is kept.
        if (specialisee && !saisies_.options()["abo_activite_principale"].vrai()) options.mettre("abo_articles_visibles", 1);
        if (regime() != "EXONERE_SAUF")  // kept for the day when that regime comes back
            for (const char* colonne : {"taxe_exception_code", "taxe_exception_domaine"}) options.retirer(colonne);

        const auto accepte = [&](bool oui) {
            if (!oui) saisies_.montrer_refus(*ecritures), montrer_refus();
            return oui;
        };
        // Checked before the folder of files is dealt with, so that refused values don't set that
        // in motion.
        if (!accepte(assistant_config::verifier(db_, *ecritures))) return;
        if (!suivre_dossier_fichiers(this, db_, saisies_)) return aller(COORDONNEES);
        // Read before the writing, which may change it; what follows needs the old answer.
        const bool negative_avant = vente_negative_permise(db_);
        if (!accepte(assistant_config::enregistrer(db_, *ecritures))) return;
        suivre_vente_negative(this, db_, negative_avant);
    } catch (...) {
        return refus::montrer(this, refus::ENREGISTREMENT);
    }
    // Comes last because it restarts the service, which cuts the connections to the base.
    if (!dossier.empty()) regler_dossier_bases(this, dossier, firebird_dossier_bases::etat_serveur_local(), &db_);
    ui::messageBox(
        "La configuration a été enregistrée.\n\nVous pourrez la modifier à tout moment depuis Paramètres, ou en "
        "relançant cet assistant.",
        TITRE, wxOK | wxICON_INFORMATION, this);
    EndModal(wxID_OK);
}

void AssistantDialog::abandonner() {
    if (!coupee_) garnir(ETAPES.size() - 1);  // what is made in a window after it ran another one does not take the keyboard
    if (ui::messageBox("Abandonner l'assistant ?\n\nAucune des valeurs saisies ne sera enregistrée. L'assistant vous sera "
                       "reproposé au prochain démarrage.",
                       TITRE, wxYES_NO | wxICON_QUESTION, this) != wxYES)
        return;
    // The base may be out of reach by now, and leaving must still be possible.
    sans_echec("ui.parametres.assistant", [this] { assistant_config::marquer(db_, assistant_config::ANNULE); });
    EndModal(wxID_CANCEL);
}

static const commandes_fenetre::Lancement LANCEMENT({
    .id = "assistant_config",
    .lancer =
        [](FenetrePrincipale& f) {
            // The dialog is a temporary, gone before the modules are refreshed. A cancelled run
            // refreshes nothing.
            if (AssistantDialog(&f, *f.db()).ShowModal() != wxID_OK) return false;
            f.refresh_modules();
            return true;
        },
    .refus = "Vous n'avez pas les droits nécessaires pour lancer l'assistant de configuration.",
});
