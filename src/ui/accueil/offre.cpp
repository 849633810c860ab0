/*
 * Works out from the open base which modules, screens and document types are on offer, then
 * answers by identifier or group whether an entry may be shown. The constructor fills the sets
 * that the queries read; without a base it leaves them as they are.
 */
#include "ui/accueil/offre.h"

#include "services/droits/navigation.h"
#include "ui/accueil/commandes_fenetre.h"
#include "utils/journal.h"

Offre::Offre(DatabaseWorker* db) : db_(db) {
    if (!db) return;
    const modules_optionnels::LectureGroupee lecture(*db);
    modules_ = modules_optionnels::modules_ouverts(*db);
    fermes_ = modules_optionnels::panels_fermes(*db);
    if (!module(Module::PROJETS)) fermes_.insert("projets");
    // If this read fails, the modules and closed screens found above still hold.
    sans_echec("ui.accueil.offre", [&] {
        const Row options = modules_optionnels::options_base(*db);
        if (options.vrai("paie_simplifiee")) fermes_.insert("rubriques");
        abonnements_d_abord_ = module(Module::ABONNEMENTS) && options.vrai("abo_activite_principale");
        types_ = types_documents::charger_types_documents(*db);
    });
    for (const auto& type : types_) listes_.insert(type.panel_id);
}

bool Offre::contient(std::string_view id) const {
    const auto* commande = commandes_fenetre::trouver(id);
    if (!db_ && commande && commande->base == commandes_fenetre::SANS_BASE) return true;
    // A command is closed along with its screen, so the screen's identifier is looked up, not the
    // command's.
    if (fermes_.contains(std::string(commande ? commande->ecran() : id))) return false;
    return commande ? commande->permise() : peut_naviguer(id, listes_);
}

bool Offre::contient_groupe(std::string_view groupe) const {
    return groupe == "COMPTABILITE" ? module(Module::COMPTABILITE) : groupe != "RH" || module(Module::PAIE_RH);
}
