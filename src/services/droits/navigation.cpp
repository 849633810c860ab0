/*
 * Answers whether a screen may be opened, by turning its identifier into a right of the catalogue
 * and asking the session. Settings are open as soon as one tab is, and screens of documents share
 * one right.
 */
#include "services/droits/navigation.h"

#include "config/catalogue_navigation.h"
#include "services/droits/couts.h"
#include "services/droits/fiches.h"

#include <algorithm>

bool peut_ouvrir(const std::optional<catalogue_navigation::Droit>& droit) {
    if (!droit) return rbac().is_admin();
    if (droit->couts && !peut_voir_couts()) return false;
    // LIST goes through fiches::peut_lister, so that whoever may list only his own records can
    // open the screen too.
    return droit->permission == Permission("LIST") ? fiches::peut_lister(droit->ressource)
                                                   : rbac().can(droit->ressource, droit->permission);
}

bool peut_ouvrir_parametres() {
    return std::ranges::any_of(catalogue_navigation::onglets_parametres(),
                               [](const auto& onglet) { return peut_ouvrir(onglet.droit); });
}

bool peut_naviguer(std::string_view panel_id, const std::set<std::string>& doc_type_panel_ids) {
    if (panel_id == "parametres") return peut_ouvrir_parametres();
    // The catalogue goes first: a declared screen keeps its own right even if its name starts with
    // "doc_".
    if (const auto* entree = catalogue_navigation::trouver(panel_id)) return peut_ouvrir(entree->droit);
    if (panel_id.starts_with("doc_") || doc_type_panel_ids.contains(std::string(panel_id)))
        return fiches::peut_lister("entetes_documents");
    return rbac().is_admin();
}
