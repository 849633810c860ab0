/*
 * Offers an available update, downloads and installs it on a thread of its own, and keeps the
 * window informed. The button `action_` leads to `agir`, which starts `travailler` on `fil_`;
 * whatever that thread has to show goes through `CallAfter` to the window's thread, the last
 * message being `finir`. `en_cours_` and `installee_` are read and written by the window's thread
 * alone, so they need no lock. Together they decide what the two buttons do: start or restart,
 * cancel or close.
 */
#include "ui/maj/maj_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/produit.h"
#include "services/droits/rbac.h"
#include "services/maj/maj_client.h"
#include "services/postes/presence.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/gauge.h>

using ui::C;

static constexpr const char* NOM = "ui.maj.maj_dialog";
static const Journal LOG(NOM);

/// "12,3 Mo".
static std::string taille(std::int64_t octets) {
    // Megabytes are decimal here: 12,300,000 bytes divided by 1e6 give 12.3, whose point then
    // becomes a comma.
    return tr("{n} Mo", {{"n", remplacer(nombre_en_texte(static_cast<double>(octets) / 1e6, 1), ".", ",")}});
}

/// Why the user may not install; empty when he may. Without anybody logged in, no base is open and nobody is disturbed.
static std::string motif_refus(const std::optional<std::filesystem::path>& exe) {
    // Rights come first: a user who is no administrator reads this message even if the executable
    // couldn't be replaced either.
    if (!rbac().user().empty() && !rbac().is_admin())
        return tr("L'installation d'une mise à jour est réservée aux administrateurs : prévenez le vôtre.");
    return maj::motif_non_installable(exe);
}

static std::int64_t autres_postes(DatabaseWorker* db) {
    if (!db) return 0;
    // Zero, the value handed to `sans_echec`, shows no warning in the constructor. The count
    // informs the user and never blocks the installation.
    return sans_echec(NOM, std::int64_t{0}, [&] {
        const auto postes = postes::postes_connectes(*db);
        // The row marked "moi" is this station: three rows with that one among them count as 2.
        return std::int64_t{std::count_if(postes.begin(), postes.end(), [](const Row& p) { return !p.vrai("moi"); })};
    });
}

MajDialog::MajDialog(wxWindow* parent, MiseAJour maj, DatabaseWorker* db, std::optional<std::filesystem::path> exe)
    : Dialog(parent, tr("Mise à jour de {produit}", {{"produit", produit::actuel().nom}})),
      maj_(std::move(maj)),
      exe_(std::move(exe)) {
    aide_ = "mises-a-jour";
    SetBackgroundColour(C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);

    auto* resume = new ui::StaticText(corps, "", ui::font(10), C::TEXT2);
    const ChampsTr champs = {
        {"installee", APP_VERSION}, {"nouvelle", maj_.version}, {"date", fmt_date(maj_.date)}, {"taille", taille(maj_.taille)}};
    // Two whole sentences, since "du {date}" would be left hanging without a date. `SetLabelText`
    // keeps an ampersand in the values as it is, where `SetLabel` would read a keyboard mnemonic.
    resume->SetLabelText(
        maj_.date.empty()
            ? tr("Version installée : {installee}   —   nouvelle version : {nouvelle}   ({taille})", champs)
            : tr("Version installée : {installee}   —   nouvelle version : {nouvelle} du {date}   ({taille})", champs));
    pile->Add(resume, 0, wxBOTTOM, FromDIP(ui::MARGE));

    pile->Add(new ui::StaticText(corps, "Nouveautés", ui::bold(9), C::TEXT2), 0, wxBOTTOM, FromDIP(ui::ECART / 2));
    auto* notes = new ui::TextCtrl(corps, "", wxTE_MULTILINE | wxTE_READONLY);
    notes->mettre(maj_.notes.empty() ? tr("(aucune note de version)") : maj_.notes);
    notes->SetMinSize(FromDIP(wxSize(-1, 120)));
    pile->Add(notes, 1, wxEXPAND);

    statut_ = new ui::StaticText(corps, "");
    pile->Add(statut_, 0, wxEXPAND | wxTOP, FromDIP(ui::ECART));
    // The range of 1000 goes with the thousandths that `travailler` counts; change both together.
    jauge_ = new wxGauge(corps, wxID_ANY, 1000, wxDefaultPosition, FromDIP(wxSize(-1, 10)));
    jauge_->Hide();
    pile->Add(jauge_, 0, wxEXPAND | wxTOP, FromDIP(ui::ECART));
    corps->SetSizer(pile);

    // Because of `wxID_CANCEL`, wxWidgets sends Escape and the close box here too. They go through
    // `renoncer`, which keeps the window open while the thread works.
    plus_tard_ = new ui::Button(this, "Plus tard", {.action = [this] { renoncer(); }, .id = wxID_CANCEL});
    plus_tard_->SetMinSize(FromDIP(wxSize(110, -1)));
    action_ = new ui::Button(this, "Installer maintenant", {.action = [this] { agir(); }, .habit = ui::Habit::PRIMAIRE});
    action_->SetMinSize(FromDIP(wxSize(190, -1)));
    composer(new ui::Entete(
                 this, tr("{produit} {version} est disponible", {{"produit", produit::actuel().nom}, {"version", maj_.version}})),
             corps, {plus_tard_, action_});
    SetMinSize(FromDIP(wxSize(480, 380)));
    SetSize(FromDIP(wxSize(560, 480)));
    CentreOnParent();
    action_->SetFocus();

    // A refusal takes precedence, and the other stations are not even counted then. The focus has
    // to move, as the disabled button had just received it.
    if (const std::string motif = motif_refus(exe_); !motif.empty()) {
        action_->Disable();
        plus_tard_->SetFocus();
        dire(motif, C::WARNING_TEXT);
    } else if (const auto n = autres_postes(db)) {
        dire(n == 1
                 ? tr("1 autre poste est connecté à cette base : la nouvelle version la mettra à niveau, mettez-les à jour eux "
                      "aussi.")
                 : tr("{n} autres postes sont connectés à cette base : la nouvelle version la mettra à niveau, mettez-les à "
                      "jour eux aussi.",
                      {{"n", n}}),
             C::WARNING_TEXT);
    }
}

// `Wrap` puts line breaks into the label itself, so the text is set anew before each call. Its
// width is that of the window less a margin on both sides, with a floor of 200 scaled pixels, and
// `Layout` makes room for the lines that result.
void MajDialog::dire(const std::string& texte, const wxColour& couleur) {
    statut_->SetForegroundColour(couleur);
    statut_->SetLabelText(texte);
    statut_->Wrap(std::max(FromDIP(200), GetClientSize().x - 2 * FromDIP(ui::MARGE)));
    Layout();
}

void MajDialog::agir() {
    if (en_cours_) return;
    // After a success the same button means "restart": the caller gets `REDEMARRER` and does the
    // rest.
    if (installee_) return EndModal(REDEMARRER);
    en_cours_ = true;
    action_->Disable();
    plus_tard_->SetLabel("Annuler");
    jauge_->SetValue(0);
    jauge_->Show();
    dire(tr("Téléchargement de la mise à jour…"));
    // `rbac()` is called here, on the window's thread, as the capture is built; the new thread
    // works under that session through `SousSession`. On a second attempt, assigning to `fil_`
    // joins the former thread, which has nothing left to do, and brings a stop token that nobody
    // has used.
    fil_ = lancer_fil("mise-a-jour", [this, &session = rbac()](const std::stop_token& arret) {
        const SousSession pour(session);
        travailler(arret);
    });
}

void MajDialog::renoncer() {
    if (!en_cours_) return EndModal(installee_ ? wxID_OK : wxID_CANCEL);
    dire(tr("Annulation…"));
    // This only asks. The window closes on a later click, once `finir` has cleared `en_cours_`.
    // The token goes to the download and not to `installer`, so a request made during the
    // installation lets it finish and `finir` reports its real outcome.
    fil_.request_stop();
}

/// On the thread: what it says to the window is posted, and lost when the window has gone.
void MajDialog::travailler(const std::stop_token& arret) {
    std::string echec;
    try {
        const auto paquet = maj::chemin_nouveau(*exe_);
        // Posts one message per thousandth, not one per block received. Of 200,000,000 bytes,
        // 50,000,000 make 250; the next message waits for 50,200,000, which make 251.
        const auto avancer = [this, dernier = std::int64_t{0}](std::int64_t recus) mutable {
            // Multiplied before it is divided: in whole numbers, `recus / maj_.taille` would stay
            // 0 until the end.
            const auto pour_mille = recus * 1000 / maj_.taille;
            if (std::exchange(dernier, pour_mille) == pour_mille) return;
            CallAfter([this, recus, pour_mille] {
                // A message posted before the cancellation may arrive after it, and would replace
                // "Annulation…" with progress.
                if (fil_.get_stop_token().stop_requested()) return;
                jauge_->SetValue(static_cast<int>(pour_mille));
                dire(tr("Téléchargement de la mise à jour…  {recus} sur {total}",
                        {{"recus", taille(recus)}, {"total", taille(maj_.taille)}}));
            });
        };
        // When the new version already stands in its place, both steps are skipped and `finir`
        // reports a success.
        if (!maj::est_en_place(maj_, *exe_)) {
            const std::string miroir = maj::telecharger(maj_, paquet, avancer, {.arret = arret});
            CallAfter([this] { dire(tr("Installation…")); });
            maj::installer(paquet, maj_, *exe_);
            LOG.info("Mise à jour %s installée (depuis %s)", {maj_.version, miroir});
        }
    } catch (const http::Annule&) {
        // From here on, text in `echec` means failure to `finir`, and an empty string means
        // success; a cancellation therefore needs its own words.
        echec = tr("Téléchargement annulé.");
    } catch (const ErreurMetier& e) {
        echec = e.what();
    } catch (const std::exception& e) {
        LOG.exception(Journal::ERREUR, "Mise à jour : échec inattendu");
        echec = tr("La mise à jour a échoué : {erreur}", {{"erreur", e.what()}});
    }
    // `echec` is captured by copy, because `travailler` has usually returned by the time the
    // window handles this.
    CallAfter([this, echec] { finir(echec); });
}

// Runs on the window's thread. After a failure `action_` is enabled again with its first label, so
// another click makes a new attempt; after a success it offers the restart.
void MajDialog::finir(const std::string& echec) {
    en_cours_ = false;
    installee_ = echec.empty();
    jauge_->Hide();
    plus_tard_->SetLabel("Plus tard");
    action_->Enable();
    action_->SetFocus();
    if (!installee_) {
        LOG.erreur("Mise à jour %s non installée : %s", {maj_.version, echec});
        return dire(echec, C::DANGER_TEXT);
    }
    action_->SetLabel("Redémarrer maintenant");
    dire(tr("La version {version} est installée. Elle sera utilisée au prochain lancement de {produit}.",
            {{"version", maj_.version}, {"produit", produit::actuel().nom}}),
         C::SUCCESS_TEXT);
}
