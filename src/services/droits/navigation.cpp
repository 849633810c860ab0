#include "services/droits/navigation.h"

#include "config/catalogue_navigation.h"
#include "services/droits/rbac.h"

const std::vector<std::string_view> PARAMETRES_TAB_RESOURCES = {
    "parametres_societe",
    "parametres_numerotation",
    "modes_paiement",
    "conditions_reglement",
    "depots",
    "types_taxes",
    "types_tarifs",
    "categories_depenses",
    "categories_comptables",
    "unites_mesure",
    "conditionnements",
    "profils",
    "param_commercial",
    "param_options",
    "param_sauvegarde",
    "param_traduction",
    "sessions_caisse",
};

bool peut_ouvrir_parametres() {
    return std::any_of(PARAMETRES_TAB_RESOURCES.begin(), PARAMETRES_TAB_RESOURCES.end(),
                       [](std::string_view onglet) { return rbac().can(onglet, "LIST"); });
}

bool peut_naviguer(std::string_view panel_id, const std::set<std::string>& doc_type_panel_ids) {
    if (panel_id == "parametres") return peut_ouvrir_parametres();
    if (panel_id == "projets") return peut_lister_projets();
    if (const auto* entree = catalogue_navigation::trouver(panel_id))
        return entree->droit ? rbac().can(entree->droit->ressource, entree->droit->permission) : rbac().is_admin();
    if (panel_id.starts_with("doc_") || doc_type_panel_ids.contains(std::string(panel_id)))
        return rbac().can("entetes_documents", "LIST");
    return rbac().is_admin();
}
