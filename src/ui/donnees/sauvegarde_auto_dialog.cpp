/*
 * Edits the automatic backup settings of this station, makes a backup on demand, and shows on a
 * banner whether the automatic one is on. The dialog fills its controls from the stored settings,
 * and its actions read them back through saisis(), so unsaved changes live in the controls alone.
 * Work on the backup folder runs under ui::patienter or, for the date of the last copy, on a
 * separate thread that answers through retours_. Saving stores the settings before the scheduler
 * is told to look again, and the banner rereads them when the dialog closes.
 */
#include "ui/donnees/sauvegarde_auto_dialog.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "services/donnees/planificateur.h"
#include "services/societe/fichiers_societe.h"
#include "ui/outils/patienter.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/dirdlg.h>

using sauvegarde_service::Reglages;
using ui::C;

static const Journal LOG("ui.donnees.sauvegarde_auto");
// Width at which the dialog's texts wrap, before FromDIP scales it to the screen.
static constexpr int PLI = 500;

// The order counts: the index of an entry is its position in periode_, and the constructor selects
// 1 for SEMAINE.
static const std::pair<const char*, const char*> PERIODES[] = {{sauvegarde_service::JOUR, a_traduire("Chaque jour")},
                                                               {sauvegarde_service::SEMAINE, a_traduire("Chaque semaine")}};

// refus_ is worked out once, here; empty means that the open base can be copied.
SauvegardeAutoDialog::SauvegardeAutoDialog(wxWindow* parent, DatabaseWorker& db)
    : Dialog(parent, "Sauvegarde automatique"),
      db_(db),
      refus_(copie_base::motif_refus(&db)) {
    aide_ = "sauvegarde";
    SetBackgroundColour(C::CARD);
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // Adds a wrapped text with `sous` of space below it, and returns the control so that etat_ can
    // be filled later.
    const auto texte = [&](std::string_view t, const wxFont& police, const wxColour& couleur, int sous) {
        auto* ligne = new ui::StaticText(corps, t, police, couleur);
        ligne->Wrap(FromDIP(PLI));
        pile->Add(ligne, 0, wxEXPAND | wxBOTTOM, FromDIP(sous));
        return ligne;
    };
    texte(
        "Le logiciel copie lui-même la base ouverte dans le dossier choisi, pendant qu'il tourne, sans interrompre le travail. "
        "Choisissez un dossier sur un autre disque que celui de la base — clé USB, disque externe, dossier synchronisé : une "
        "copie sur le même disque ne protège pas d'une panne de ce disque.",
        ui::font(10), C::TEXT2, 14);
    // The reason is shown but the settings can still be changed and saved: only the immediate
    // backup is disabled, in actualiser().
    if (!refus_.empty()) texte(refus_, ui::bold(10), C::DANGER_TEXT, 14);
    active_ = new ui::CheckBox(corps, "Activer la sauvegarde automatique sur ce poste");
    active_->SetFont(ui::bold(10));
    pile->Add(active_, 0, wxBOTTOM, FromDIP(12));

    texte("Dossier des sauvegardes", ui::font(10), C::TEXT2, 4);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    dossier_ = new ui::TextCtrl(corps);
    rangee->Add(dossier_, 1, wxALIGN_CENTRE_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
    rangee->Add(new ui::Button(corps, "Parcourir...", [this] { parcourir(); }), 0, wxALIGN_CENTRE_VERTICAL);
    pile->Add(rangee, 0, wxEXPAND | wxBOTTOM, FromDIP(12));

    auto* grille = new wxFlexGridSizer(2, FromDIP(wxSize(12, ui::ECART)));
    const auto champ = [&](std::string_view libelle, wxWindow* ctrl) {
        grille->Add(new ui::StaticText(corps, libelle), 0, wxALIGN_CENTRE_VERTICAL);
        grille->Add(ctrl, 0, wxALIGN_CENTRE_VERTICAL);
    };
    periode_ = new ui::Choice(corps);
    for (const auto& [code, libelle] : PERIODES) periode_->ajouter(libelle);
    champ("Fréquence", periode_);
    conserver_ = new ui::SpinCtrl(corps, 1, sauvegarde_service::CONSERVER_MAX, sauvegarde_service::CONSERVER_DEFAUT);
    champ("Sauvegardes conservées", conserver_);
    pile->Add(grille, 0, wxBOTTOM, FromDIP(6));
    texte(
        "Les plus anciennes sont effacées au-delà de ce nombre, ou quand la place manque. Aucun autre fichier du dossier n'est "
        "touché.",
        ui::font(9), C::TEXT2, 14);
    etat_ = texte("", ui::font(10), C::TEXT, 10);
    maintenant_ = new ui::Button(corps, "Sauvegarder maintenant", [this] { sauvegarder_maintenant(); });
    pile->Add(maintenant_);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, "Sauvegarde automatique"), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE})});

    const Reglages reglages = sauvegarde_service::lire_reglages();
    active_->SetValue(reglages.active);
    dossier_->mettre(reglages.dossier);
    // Any stored period other than SEMAINE shows as the daily one.
    periode_->SetSelection(reglages.periode == sauvegarde_service::SEMAINE ? 1 : 0);
    conserver_->SetValue(reglages.conserver);
    active_->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { actualiser(); });
    // The folder is looked up when the field loses the focus, not at each key. Skip() lets the
    // control finish its own handling of the event.
    dossier_->Bind(wxEVT_KILL_FOCUS, [this](wxFocusEvent& e) { actualiser(), e.Skip(); });
    actualiser();
    GetSizer()->SetSizeHints(this);
    CentreOnParent();
}

// With nothing selected GetSelection() gives -1, which max() raises to 0, so the period is then
// JOUR instead of a read before the table.
Reglages SauvegardeAutoDialog::saisis() const {
    return {.active = active_->GetValue(),
            .dossier = std::string(rogner(dossier_->valeur())),
            .periode = PERIODES[std::max(periode_->GetSelection(), 0)].first,
            .conserver = conserver_->GetValue()};
}

// Called at opening and after each change of folder or backup. It clears the status line, then has
// a thread look for the last copy in the folder typed.
void SauvegardeAutoDialog::actualiser() {
    maintenant_->Enable(refus_.empty());
    const auto dire = [this](const std::string& etat) {
        etat_->SetLabelText(etat);
        // The new text can take more or less room, so the panel is laid out again.
        etat_->GetParent()->Layout();
    };
    // Cleared before the search, so that the date found in the previous folder doesn't stand
    // beside the new one.
    dire("");
    const std::string dossier = saisis().dossier;
    if (!refus_.empty() || dossier.empty()) return;
    // Nobody waits for a drive that doesn't answer.
    lancer_fil("derniere-copie", [=, this, cible = sauvegarde_service::cible(&db_),
                                  repondre = retours_.reponse()](const std::stop_token&) {
        // Runs off the interface thread on values copied before it started; the controls are
        // touched only in the answer given to `repondre`.
        const auto date = sauvegarde_service::derniere(fichiers::en_chemin(dossier), sauvegarde_service::identifier(cible));
        // An answer can come late. If folder A is typed, then B before A's search ends,
        // saisis().dossier is B when A's answer arrives, and that answer is dropped.
        repondre([=, this] {
            if (saisis().dossier == dossier)
                dire(date ? tr("Dernière sauvegarde automatique : {date}", {{"date", fmt_date(horodatage(*date), true)}})
                          : tr("Aucune sauvegarde automatique dans ce dossier."));
        });
    }).detach();
}

void SauvegardeAutoDialog::parcourir() {
    wxDirDialog choix(this, en_wx(tr("Choisir le dossier des sauvegardes")), dossier_->GetValue());
    if (choix.ShowModal() != wxID_OK) return;
    // The field changes here without losing the focus, hence the direct call to actualiser().
    dossier_->mettre(en_utf8(choix.GetPath()));
    actualiser();
}

// Saves with what the dialog shows, without storing it: cancelling afterwards keeps the old
// settings.
void SauvegardeAutoDialog::sauvegarder_maintenant() {
    // Refused while the scheduler is making a copy, so that this one doesn't run beside it.
    if (planificateur().en_cours()) {
        ui::messageBox("Une sauvegarde automatique est déjà en cours.", "Sauvegarde", wxOK | wxICON_INFORMATION, this);
        return;
    }
    // A copy: forcing `active` below changes neither the check box nor the stored settings.
    Reglages reglages = saisis();
    reglages.active = true;  // the folder has to be there
    std::string dest;
    try {
        ui::patienter(this, "Sauvegarde", [&, cible = sauvegarde_service::cible(&db_)](const ui::Avancement& avancer) {
            avancer(-1, tr("Sauvegarde en cours…"));
            // Settings are checked before the copy starts; an exception from either call ends in
            // the same message box.
            sauvegarde_service::verifier_reglages(reglages);
            dest = fichiers::en_texte(sauvegarde_service::executer(cible, reglages));
        });
    } catch (const std::exception& e) {
        ui::messageBox(tr("La sauvegarde a échoué :\n{motif}", {{"motif", e.what()}}), "Sauvegarde impossible",
                       wxOK | wxICON_ERROR, this);
        return;
    }
    // Brings the date of the last backup up to date with the copy just made.
    actualiser();
    ui::messageBox(tr("Sauvegarde effectuée avec succès :\n{dest}", {{"dest", dest}}), "Sauvegarde réussie",
                   wxOK | wxICON_INFORMATION, this);
}

// The dialog closes only when the settings have been stored. On an exception it stays open with
// its fields as typed, to be corrected.
void SauvegardeAutoDialog::enregistrer() {
    try {
        // saisis() is evaluated as the lambda is created, so the task works on a copy and reads no
        // control.
        ui::patienter(this, "Sauvegarde automatique", [reglages = saisis()](const ui::Avancement&) {
            sauvegarde_service::enregistrer_reglages(reglages);  // it looks at the folder
        });
        // Comes after the storing, so that the scheduler finds the new settings.
        planificateur().revoir();
        EndModal(wxID_OK);
    } catch (const std::exception& e) {
        // An ErreurMetier is only shown to the user; any other exception also goes to the log.
        if (!dynamic_cast<const ErreurMetier*>(&e)) LOG.exception(Journal::ERREUR, "Réglages de sauvegarde");
        ui::messageBox(e.what(), "Sauvegarde automatique", wxOK | wxICON_WARNING, this);
    }
}

BandeauSauvegardeAuto::BandeauSauvegardeAuto(wxWindow* parent, DatabaseWorker& db, int pli) : Panel(parent), pli_(pli) {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    etat_ = new ui::StaticText(this, "", ui::font(10), C::TEXT2);
    pile->Add(etat_, 0, wxEXPAND | wxBOTTOM, FromDIP(6));
    // `db` is captured by reference and must outlive the banner. The state is reread however the
    // dialog was closed.
    auto* regler = new ui::Button(this, "Sauvegarde automatique...", [this, &db] {
        SauvegardeAutoDialog(this, db).ShowModal();
        actualiser();
    });
    regler->Enable(copie_base::peut_copier());
    pile->Add(regler, 0, wxBOTTOM, FromDIP(ui::ECART));
    // When the folder can't be found an empty path stands in for it, and the banner is still
    // built.
    const auto dossier =
        sans_echec("ui.donnees.sauvegarde_auto", std::filesystem::path(), [&] { return fichiers_societe::racine(db); });
    auto* a_part = new ui::StaticText(this, "", ui::font(10), C::TEXT2);
    a_part->SetLabelText(tr("Les photos, le logo et les justificatifs ne sont dans aucune sauvegarde : copiez aussi {dossier}.",
                            {{"dossier", fichiers::en_texte(dossier)}}));
    a_part->Wrap(FromDIP(pli_));
    pile->Add(a_part, 0, wxEXPAND);
    SetSizer(pile);
    actualiser();
}

void BandeauSauvegardeAuto::actualiser() {
    const Reglages reglages = sauvegarde_service::lire_reglages();
    etat_->SetLabelText(reglages.active ? tr("Sauvegarde automatique : activée, vers {dossier}", {{"dossier", reglages.dossier}})
                                        : tr("Sauvegarde automatique : désactivée sur ce poste."));
    // A new label loses the line breaks of the previous one, so it is wrapped each time.
    etat_->Wrap(FromDIP(pli_));
    // The parent may have no sizer yet, as when the banner is created before it is set; there is
    // then nothing to lay out.
    if (GetParent()->GetSizer()) GetParent()->Layout();
}
