/*
 * Holds the commands that the files of the windows register, and runs them for the main window.
 * `Lancement` objects fill one map by identifier while the program loads; `executer` later looks
 * up the command of a catalogue entry. It checks base, module and right in that order, stops at
 * the first refusal, and reloads screens only after something was written.
 */
#include "ui/navigation/commandes_fenetre.h"

#include "services/droits/navigation.h"
#include "services/societe/modules_optionnels.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/messages.h"
#include "utils/journal.h"

#include <map>

using catalogue_navigation::Nature;

namespace commandes_fenetre {

static const Journal LOG("ui.navigation.commandes_fenetre");

// Being local to a function, the map exists from its first use, whatever the order in which the
// static objects of other files are built. Its keys are views, so identifiers must be literals or
// live as long.
static std::map<std::string_view, Commande>& commandes() {
    static std::map<std::string_view, Commande> commandes;
    return commandes;
}

Lancement::Lancement(Commande commande) {
    const std::string_view id = commande.id;
    const auto* entree = catalogue_navigation::trouver(id);
    if (!entree || entree->nature == Nature::ECRAN || !commandes().emplace(id, std::move(commande)).second)
        throw std::logic_error("No row of a command, or two commands, in catalogue_navigation: " + std::string(id));
}

void executer(FenetrePrincipale& fenetre, const catalogue_navigation::Entree& entree) {
    // Done once, at the first command, when all registrations are over.
    [[maybe_unused]] static const bool complet =
        (catalogue_navigation::exiger_suite(false, [](auto commande) { return commandes().contains(commande); }), true);
    const auto connue = commandes().find(entree.id);
    // An entry that nobody registered gets a command without `lancer`. It still passes the checks
    // below before the user reads that it is yet to come.
    const Commande commande = connue == commandes().end() ? Commande{entree.id} : connue->second;
    const auto dire = [&](std::string_view message, std::string_view titre, long icone) {
        ui::messageBox(message, titre, wxOK | icone, &fenetre);
    };
    // Entries of another nature may run without a base; module and right are then not checked, as
    // both need one.
    if (!fenetre.db() && entree.nature == Nature::COMMANDE)
        return dire("Aucune base n'est ouverte.", entree.titre, wxICON_WARNING);
    if (fenetre.db()) {
        const std::string motif = modules_optionnels::motif_panel_ferme(*fenetre.db(), commande.id);
        if (!motif.empty()) return dire(motif, entree.titre, wxICON_INFORMATION);
        if (!peut_naviguer(commande.id)) return dire(commande.refus, "Accès refusé", wxICON_WARNING);
    }
    if (!commande.lancer)
        return dire(tr("« {titre} » arrive dans une prochaine version.", {{"titre", tr(entree.titre)}}), entree.titre,
                    wxICON_INFORMATION);
    try {
        if (!commande.lancer(fenetre)) return;
    } catch (const std::exception& e) {
        // An `ErreurMetier` is meant for the user and is only shown; anything else is logged too.
        if (!dynamic_cast<const ErreurMetier*>(&e)) LOG.exception(Journal::ERREUR, "Commande %s", {commande.id});
        return dire(e.what(), entree.titre, wxICON_ERROR);
    }
    fenetre.relire(commande.recharge);
    if (*commande.fait) fenetre.flash(commande.fait);
}

}  // namespace commandes_fenetre
