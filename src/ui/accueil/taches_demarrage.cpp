/*
 * Once the main window is open, tells its user what is missing or waits for him, through one-shot
 * timers that each run one task. A task that needs the base passes a reading function and a
 * display function to `lire_pour`, which logs a failed reading and shows a successful one only if
 * the window still has a base. Tasks share no state, so one that finds nothing or fails does not
 * hold back the next. The entry points only create the timers and return at once.
 */
#include "ui/accueil/taches_demarrage.h"

#include "base/fichiers.h"
#include "migrations/schema.h"
#include "passerelle/appareils.h"
#include "services/abonnements/abonnements_reglages.h"
#include "services/abonnements/abonnements_suivi.h"
#include "services/caisse/rapport_caisse.h"
#include "services/droits/navigation.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/lots_service.h"
#include "ui/abonnements/suivi_abonnements_dialog.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/outils/lecture.h"
#include "ui/outils/messages.h"
#include "ui/outils/toast.h"
#include "ui/parametres/invitation_dialog.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/weakref.h>

namespace taches_demarrage {
namespace {

const Journal LOG("ui.accueil.taches_demarrage");

constexpr const char* DU_JOUR = "du jour";  // all that waits for somebody, in one notice

using Tache = void (*)(MainFrame&);

/// A timer of its own, gone once it has rung.
class PlusTard : public wxTimer {
public:
    // The constructor starts the timer, so a bare `new PlusTard(...)` is enough: nobody keeps the
    // pointer, and the object owns itself until it rings.
    PlusTard(MainFrame& fenetre, int ms, Tache tache) : fenetre_(&fenetre), tache_(tache) { StartOnce(ms); }

private:
    void Notify() override {
        // Takes ownership of itself before anything else, so the object is deleted on every way
        // out of Notify, even when the window has gone and no task runs.
        const std::unique_ptr<PlusTard> moi(this);
        if (fenetre_) sans_echec("ui.accueil.taches_demarrage", [this] { tache_(*fenetre_); });
    }
    // Turns null when the window is destroyed, so a timer that rings afterwards runs no task.
    const wxWeakRef<MainFrame> fenetre_;
    const Tache tache_;
};

/// Reads beside the window, whose user is typing by then, and shows what it gives if the window is still there.
template <typename Lire, typename Montrer>
void lire_pour(MainFrame& fenetre, Lire lire, Montrer montrer) {
    // Shared because this function returns before the result arrives: both callbacks hold a copy,
    // so the reading outlives the call.
    const auto lecture = std::make_shared<ui::Lecture>();
    // The base is dereferenced here without a test, so callers must first have checked that the
    // window has one.
    lecture->demander(
        *fenetre.db(), std::move(lire),
        [lecture, montrer, ici = wxWeakRef<MainFrame>(&fenetre)](const auto& lu) {
            // The window may have been closed during the reading, or have left its base, which the
            // buttons of some notices need.
            if (ici && ici->db()) montrer(*ici, lu);
        },
        [lecture](const std::string& echec) { LOG.avertir("%s", {echec}); });
}

void signaler_fichiers_absents(MainFrame& fenetre) {
    // Without a base the SQLite schema is looked for, so the check also works for
    // `verifier_installation`.
    const auto moteur = fenetre.db() ? fenetre.db()->moteur() : Moteur::SQLITE;
    std::string absents;
    // Adds one line for each missing path, so `absents` stays empty, and no box opens, when
    // everything is found.
    const auto exiger = [&](const std::string& libelle, const std::filesystem::path& chemin) {
        if (!std::filesystem::exists(chemin)) absents += "\n  · " + libelle + "  (" + fichiers::en_texte(chemin) + ")";
    };
    // No word of a missing configuration: who works without a base has just chosen to.
    exiger(tr("Schéma SQL"), chemins_schema(moteur).tables);
    if (!absents.empty())
        ui::messageBox(tr("Fichiers requis manquants :\n{fichiers}\n\nVérifiez votre installation.", {{"fichiers", absents}}),
                       "Vernalis — Avertissement", wxOK | wxICON_WARNING, &fenetre);
}

// With `alertes` at 1 and `perimes` at 3, the user gets the singular text as a warning and the
// plural one as a danger. A count of zero shows nothing.
void annoncer_peremption(MainFrame& fenetre, const stock_model::FiguresLots& alertes) {
    // `statut` is captured as a pointer and read at the click. It is still valid then because the
    // calls below pass string literals.
    const auto annoncer = [&](std::int64_t n, const char* un, const char* plusieurs, vn_theme::Etat etat, const char* statut) {
        if (n > 0)
            ui::show_toast(&fenetre, tr(n > 1 ? plusieurs : un, {{"n", n}}),
                           {.etat = etat,
                            .action = a_traduire("Voir"),
                            .sur_action = [&fenetre, statut] { fenetre.navigate_lots(statut); },
                            .sujet = DU_JOUR});
    };
    annoncer(alertes.alertes, a_traduire("{n} lot proche de la péremption."), a_traduire("{n} lots proches de la péremption."),
             vn_theme::Etat::WARNING, "ALERTE");
    annoncer(alertes.perimes, a_traduire("{n} lot périmé encore en stock."), a_traduire("{n} lots périmés encore en stock."),
             vn_theme::Etat::DANGER, "PERIME");
}

void annoncer_abonnements(MainFrame& fenetre, const abonnements_suivi::Alertes& alertes) {
    const auto annoncer = [&](std::int64_t n, const char* texte, vn_theme::Etat etat, const char* action, ui::Action ouvrir) {
        if (n > 0)
            ui::show_toast(&fenetre, tr(texte, {{"n", n}}),
                           {.etat = etat, .action = action, .sur_action = std::move(ouvrir), .sujet = DU_JOUR});
    };
    // Builds the action of a button. The inner lambda copies `onglet`, because it runs at a click,
    // after this function has returned.
    const auto suivi = [&fenetre](SuiviAbonnementsDialog::Onglet onglet) {
        return [&fenetre, onglet] {
            // ShowModal returns only when the dialog closes, so the refresh that follows takes in
            // what was done there.
            SuiviAbonnementsDialog(&fenetre, *fenetre.db(), onglet).ShowModal();
            fenetre.notebook().refresh_panel("abonnements");
        };
    };
    using enum vn_theme::Etat;
    constexpr const char* VOIR = a_traduire("Voir");
    annoncer(alertes.a_facturer, a_traduire("Abonnements : {n} échéance(s) à facturer."), INFO, a_traduire("Facturer"),
             [&fenetre] { fenetre.navigate("facturer_abonnements"); });
    annoncer(alertes.a_relancer, a_traduire("Abonnements : {n} facture(s) impayée(s) à relancer."), WARNING, VOIR,
             suivi(SuiviAbonnementsDialog::A_RELANCER));
    annoncer(alertes.a_rappeler, a_traduire("Abonnements : {n} facture(s) arrivent à échéance."), INFO, VOIR,
             suivi(SuiviAbonnementsDialog::A_RAPPELER));
    annoncer(alertes.a_payer, a_traduire("Abonnements : {n} facture(s) d'achat à payer."), WARNING, VOIR,
             suivi(SuiviAbonnementsDialog::A_PAYER));
    annoncer(alertes.fins, a_traduire("Abonnements : {n} contrat(s) arrivent à leur terme."), WARNING, VOIR,
             suivi(SuiviAbonnementsDialog::FINS));
}

void alerter_peremption(MainFrame& fenetre) {
    // The right to the lots screen is tested before the base is read: the notice's button leads to
    // that screen.
    if (!fenetre.db() || !peut_naviguer("lots")) return;
    lire_pour(fenetre, lots_service::resume_alertes, annoncer_peremption);
}

void alerter_abonnements(MainFrame& fenetre) {
    if (!fenetre.db()) return;
    lire_pour(
        fenetre,
        [](DatabaseWorker& db) {
            // Lives until the lambda returns, so it spans both the reading of the settings and
            // that of the counts.
            const modules_optionnels::LectureGroupee lecture(db);
            // With the setting off the counts are not read at all. The default result holds zeros,
            // for which `annoncer_abonnements` shows nothing.
            if (!abonnements_reglages::reglages(db).vrai("alertes_demarrage")) return abonnements_suivi::Alertes();
            return abonnements_suivi::resume_alertes(db);
        },
        annoncer_abonnements);
}

void alerter_telephones(MainFrame& fenetre) {
    if (!fenetre.db()) return;
    // An empty message means that there is nothing to tell, and no notice appears.
    lire_pour(fenetre, appareils::a_traiter, [](MainFrame& f, const std::string& message) {
        if (!message.empty())
            ui::show_toast(&f, message,
                           {.etat = vn_theme::Etat::WARNING,
                            .action = a_traduire("Voir"),
                            .sur_action = [&f] { f.navigate("appareils_mobiles"); },
                            .sujet = DU_JOUR});
    });
}

void alerter_caisse(MainFrame& fenetre) {
    if (!fenetre.db() || !peut_naviguer("caisse")) return;
    lire_pour(fenetre, rapport_caisse::avis, [](MainFrame& f, const std::vector<std::string>& messages) {
        // One notice for each message. They carry no `DU_JOUR`, so they are not gathered with the
        // other notices of the day.
        for (const std::string& message : messages)
            ui::show_toast(&f, message, {.etat = vn_theme::Etat::WARNING, .action = a_traduire("Voir"), .sur_action = [&f] {
                                             f.navigate("caisse");
                                         }});
    });
}

}  // namespace

// The delays set the order, from 50 to 100 ms in steps of 10. No timer rings before control is
// back in the event loop, so nothing here holds up the opening of the window.
void programmer(MainFrame& fenetre) {
    new PlusTard(fenetre, 50, signaler_fichiers_absents);
    // `Tache` is a plain function pointer: a lambda converts to it only as long as it captures
    // nothing.
    new PlusTard(fenetre, 60, [](MainFrame& f) { inviter_a_configurer(f); });
    new PlusTard(fenetre, 70, alerter_peremption);
    new PlusTard(fenetre, 80, alerter_abonnements);
    new PlusTard(fenetre, 90, alerter_telephones);
    new PlusTard(fenetre, 100, alerter_caisse);
    fenetre.rechercher_maj_au_calme();
}

void verifier_installation(MainFrame& fenetre) {
    new PlusTard(fenetre, 50, signaler_fichiers_absents);
}

}  // namespace taches_demarrage
