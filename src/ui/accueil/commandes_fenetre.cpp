/*
 * Keeps a registry of the main window's commands and runs them on request. Each row of the table
 * becomes a Lancement, whose constructor checks it against the navigation catalogue and files it
 * under its identifier. `executer` later finds the row, checks base, module and right in that
 * order, then calls its function. The boolean that comes back decides what follows: true refreshes
 * the screens concerned, false ends there. The rows must be registered before the first call to
 * `executer`, which happens while the program's static objects are built.
 */
#include "ui/accueil/commandes_fenetre.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "config/chemins.h"
#include "services/droits/navigation.h"
#include "services/droits/rbac.h"
#include "services/parametres/modules_optionnels.h"
#include "ui/accueil/a_propos.h"
#include "ui/accueil/changement_base.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/accueil/personnalisation.h"
#include "ui/documents/piece_dialog.h"
#include "ui/droits/auth_dialog.h"
#include "ui/outils/capacites.h"
#include "ui/outils/liste_colonnes.h"
#include "ui/outils/messages.h"
#include "ui/parametres/params_dialog.h"
#include "ui/recherche/recherche_dialog.h"
#include "utils/journal.h"

#include <algorithm>

using catalogue_navigation::Nature;

namespace commandes_fenetre {

static const Journal LOG("ui.accueil.commandes_fenetre");

namespace {

/// An ability of the screen in front; null when it lacks it.
template <class Capacite>
Capacite* ecran_qui(MainFrame& fenetre) {
    // The notebook gives null while no tab is open, and the cast of null is null, so callers need
    // a single test for "no screen" and "not able".
    return dynamic_cast<Capacite*>(fenetre.notebook().get_current_panel());
}

bool imprimer(MainFrame& fenetre) {
    // Nothing is said when printing is impossible; false also spares the screen a reload, as
    // nothing was written.
    if (auto* ecran = ecran_qui<Imprimable>(fenetre); ecran && ecran->peut_imprimer()) ecran->on_print();
    return false;
}

bool exporter_pdf(MainFrame& fenetre) {
    // Tried in order of preference: the screen's own PDF export, then its print preview, then a
    // message.
    if (auto* ecran = ecran_qui<ExportPdf>(fenetre))
        ecran->on_export_pdf();
    else if (auto* imprimable = ecran_qui<Imprimable>(fenetre); imprimable && imprimable->peut_imprimer())
        imprimable->on_print();  // the preview is a PDF, to be kept
    else
        ui::messageBox("Aucun export PDF disponible pour cette page.", "Export PDF", wxOK | wxICON_INFORMATION, &fenetre);
    return false;
}

bool exporter_tableur(MainFrame& fenetre) {
    if (auto* ecran = ecran_qui<ExportTableur>(fenetre))
        ecran->on_export();
    else
        ui::messageBox("Aucun export Excel disponible pour cette page.", "Export Excel", wxOK | wxICON_INFORMATION, &fenetre);
    return false;
}

bool choisir_colonnes(MainFrame& fenetre) {
    auto* ecran = ecran_qui<AvecColonnes>(fenetre);
    // `get_customizable_list` may itself answer null, for instance from a screen whose list is not
    // there; that case joins the one of a screen without the ability.
    if (ListeColonnes* liste = ecran ? ecran->get_customizable_list() : nullptr)
        liste->open_customizer();
    else
        ui::messageBox("Aucune liste personnalisable sur cette page.", "Personnaliser l'affichage", wxOK | wxICON_INFORMATION,
                       &fenetre);
    return false;
}

bool actualiser(MainFrame& fenetre) {
    // `refresh_current` lets exceptions through, so a failed reload skips the status text and is
    // reported by `executer`.
    fenetre.notebook().refresh_current();
    fenetre.SetStatusText(en_wx("  " + tr("Actualisé {heure}", {{"heure", maintenant().substr(11)}})), 1);
    return false;
}

bool fermer_base(MainFrame& fenetre) {
    // Asking comes first, releasing second: `liberer_base` is not called after a no, and its own
    // refusal also leaves the base, the log and the status bar as they were.
    if (ui::messageBox("Fermer la base de données actuelle ?\n\nTous les onglets ouverts seront fermés. Vous pourrez ensuite "
                       "créer une nouvelle base ou en ouvrir une autre.",
                       "Fermer la base de données", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, &fenetre) != wxYES ||
        !fenetre.liberer_base())
        return false;
    action("Base fermée (Fichier ▸ Fermer)");
    fenetre.flash("Base fermée");
    return false;
}

/// Modules and types of documents may have changed.
bool parametrer(MainFrame& fenetre) {
    // `executer` has already refused the command when no base is open, provided the catalogue
    // gives it the nature COMMANDE; the dereference relies on that. True is returned whatever the
    // dialog answered, so the current screen is always read again.
    ParamsDialog(&fenetre, *fenetre.db()).ShowModal();
    fenetre.refresh_modules();
    return true;
}

/// The companion tool, another program that is delivered beside this one.
bool gestionnaire_firebird(MainFrame& fenetre) {
    // The folder depends on how the program runs: next to the executable once packaged, next to
    // the resources otherwise. Normalising works on the text alone, so it succeeds even when the
    // folder does not exist.
    const auto voisinage = chemins::est_empaquete() ? chemins::executable().parent_path() : resource_path().parent_path();
    const auto dossier = (voisinage / "TOOLS" / "Dorvique").lexically_normal();
#if defined(__WXMSW__)
    const auto programme = dossier / "dist" / "Dorvique.exe";
    const std::vector<std::string> commande = {fichiers::en_texte(programme)};
#elif defined(__WXOSX__)
    const auto programme = dossier / "dist" / "Dorvique.app";
    const std::vector<std::string> commande = {"open", fichiers::en_texte(programme)};
#else
    const auto programme = dossier / "dist" / "Dorvique";
    const std::vector<std::string> commande = {fichiers::en_texte(programme)};
#endif
    // A missing tool and a tool that will not start are told apart. In the second case
    // `commande.back()` is the path on each platform, since "open" may stand in front of it.
    if (!std::filesystem::exists(programme))
        ui::messageBox(
            tr("Dorvique est introuvable.\nEmplacement attendu : {tools_dir}", {{"tools_dir", fichiers::en_texte(dossier)}}),
            "Gestionnaire Firebird", wxOK | wxICON_WARNING, &fenetre);
    else if (!processus::lancer(commande))
        ui::messageBox(tr("Impossible de lancer Dorvique : {e}", {{"e", commande.back()}}), "Erreur", wxOK | wxICON_ERROR,
                       &fenetre);
    return false;
}

// The map lives inside the function so that it is built on the first call. Lancement objects of
// several source files may register during static initialisation, whose order between files is not
// defined. The keys are views and own no text: identifiers must outlive the map, as string
// literals do.
std::map<std::string_view, Commande>& commandes() {
    static std::map<std::string_view, Commande> commandes;
    return commandes;
}

// Nothing reads this array afterwards: building its elements is what registers the commands. In
// `return action(f), false` the action runs first and false is the answer, meaning nothing to
// refresh. `rechercher` answers true without condition, since the search window may have led to
// changes.
const Lancement DE_LA_FENETRE[] = {
    // The base and who works on it
    Commande{"nouvelle_base", [](MainFrame& f) { return changement_base::nouvelle(f), false; }},
    Commande{"ouvrir_base", [](MainFrame& f) { return changement_base::ouvrir(f), false; }},
    Commande{"derniere_base", [](MainFrame& f) { return changement_base::derniere(f), false; }},
    Commande{"fermer_base", fermer_base},
    Commande{"raccourci_base", [](MainFrame& f) { return changement_base::creer_raccourci(f), false; }},
    Commande{"changer_session", [](MainFrame& f) { return changement_base::changer_session(f), false; }},
    Commande{"quitter", [](MainFrame& f) { return f.Close(), false; }},

    // The screen in front
    Commande{"imprimer", imprimer},
    Commande{"export_pdf", exporter_pdf},
    Commande{"export_excel", exporter_tableur},
    Commande{"personnaliser_colonnes", choisir_colonnes},
    Commande{"actualiser", actualiser},
    Commande{"fermer_onglet", [](MainFrame& f) { return f.notebook().close_current(), false; }},
    Commande{"fermer_onglets", [](MainFrame& f) { return f.notebook().close_all_except_dashboard(), false; }},

    // The window
    Commande{"toggle_sidebar", [](MainFrame& f) { return f.basculer_barre_laterale(), false; }},
    Commande{"personnaliser_barre", [](MainFrame& f) { return personnaliser_barre(f), false; }},
    Commande{"personnaliser_laterale", [](MainFrame& f) { return personnaliser_laterale(f), false; }},
    Commande{"parametres", parametrer},
    Commande{"gestionnaire_firebird", gestionnaire_firebird},
    Commande{"mises_a_jour", [](MainFrame& f) { return f.rechercher_maj(), false; }},
    Commande{"a_propos", [](MainFrame& f) { return montrer_a_propos(&f, f.db()), false; }},

    // Windows of the domains
    Commande{"rechercher", [](MainFrame& f) { return RechercheDialog(&f, *f.db()).ShowModal(), true; }},
    Commande{.id = "nouvelle_facture",
             .lancer = [](MainFrame& f) { return ouvrir_piece(&f, *f.db(), "FACTURE_VENTE") != IssueFiche::ANNULEE; },
             .recharge = {"factures_vente"}},
    Commande{.id = "autorisations",
             .lancer = [](MainFrame& f) { return AuthDialog(&f, *f.db()).ShowModal(), false; },
             .refus = a_traduire("Réservé aux administrateurs.")},
};

}  // namespace

Lancement::Lancement(Commande commande) {
    // Taken before the move below, because `commande` may not be read after it. The view points at
    // the identifier's text, not into the object, so it stays valid.
    const std::string_view id = commande.id;
    const auto* entree = catalogue_navigation::trouver(id);
    // The tests run from left to right, so a row enters the map only once the catalogue knows it
    // as something other than a screen. `emplace` does not replace: a second row with the same
    // identifier gives false and throws. Thrown while static objects are built, this ends the
    // program at startup, so a mistake in a table shows at once.
    if (!entree || entree->nature == Nature::ECRAN || !commandes().emplace(id, std::move(commande)).second)
        throw std::logic_error("No row of a command, or two commands, in catalogue_navigation: " + std::string(id));
}

void executer(MainFrame& fenetre, const catalogue_navigation::Entree& entree) {
    const auto connue = commandes().find(entree.id);
    // A catalogue entry without a row gets an empty command with just its identifier. It passes
    // through the same checks and ends at the "prochaine version" message, because its `lancer` is
    // null.
    const Commande commande = connue == commandes().end() ? Commande{entree.id} : connue->second;
    const auto dire = [&](std::string_view message, std::string_view titre, long icone) {
        ui::messageBox(message, titre, wxOK | icone, &fenetre);
    };
    // Only entries of nature COMMANDE are stopped without a base. The others go on, skip the
    // module and right checks below, and so must cope with a null `db()`.
    if (!fenetre.db() && entree.nature == Nature::COMMANDE)
        return dire("Aucune base n'est ouverte.", entree.titre, wxICON_WARNING);
    if (fenetre.db()) {
        // An empty reason means that the module is open. The module comes before the right, so a
        // user who lacks both is told about the module.
        const std::string motif = modules_optionnels::motif_panel_ferme(*fenetre.db(), commande.id);
        if (!motif.empty()) return dire(motif, entree.titre, wxICON_INFORMATION);
        if (!peut_naviguer(commande.id)) return dire(commande.refus, "Accès refusé", wxICON_WARNING);
    }
    if (!commande.lancer)
        return dire(tr("« {titre} » arrive dans une prochaine version.", {{"titre", tr(entree.titre)}}), entree.titre,
                    wxICON_INFORMATION);
    try {
        // False means cancelled or nothing written: no reload and no confirmation.
        if (!commande.lancer(fenetre)) return;
    } catch (const std::exception& e) {
        // An ErreurMetier is an expected refusal, so its text is shown and not logged. Other
        // exceptions go to the log as well.
        if (!dynamic_cast<const ErreurMetier*>(&e)) LOG.exception(Journal::ERREUR, "Commande %s", {commande.id});
        return dire(e.what(), entree.titre, wxICON_ERROR);
    }
    // A set, so that a screen is read once: creating an invoice from the "factures_vente" tab
    // gives that identifier twice, but one refresh. With no tab open the current identifier is
    // empty, and `refresh_panel` finds nothing for it.
    std::set<std::string> ecrans(commande.recharge.begin(), commande.recharge.end());
    ecrans.insert(fenetre.notebook().get_current_id());
    for (const auto& id : ecrans) fenetre.notebook().refresh_panel(id);
    // Tests the first character: an empty text means nothing to announce. The pointer must not be
    // null.
    if (*commande.fait) fenetre.flash(commande.fait);
}

}  // namespace commandes_fenetre
