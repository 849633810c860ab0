#include "services/droits/navigation.h"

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

namespace {

struct Ecrans {
    std::string_view ressource;
    std::vector<std::string_view> panels;
};

// clang-format off
const std::vector<Ecrans> A_LISTER = {
    {"", {"dashboard", "messagerie", "imprimer", "actualiser", "rechercher", "fermer_onglet", "toggle_sidebar", "toggle_assistant"}},
    {"clients", {"clients"}},
    {"fournisseurs", {"fournisseurs"}},
    {"reglements", {"encaissements", "paiements"}},
    {"articles", {"articles", "stock", "articles_abonnement"}},
    {"familles_articles", {"familles"}},
    {"promotions", {"promotions"}},
    {"depots", {"depots"}},
    {"lots_articles", {"lots"}},
    {"mouvements_stock", {"mouvements", "inventaire", "journal_stock"}},
    {"sessions_caisse", {"caisse"}},
    {"tickets_pos", {"tickets_pos"}},
    {"ecritures_comptables", {"journaux", "journal", "journal_ventes", "journal_achats", "journal_depenses", "journal_caisse",
                              "journal_retours", "journal_ecritures", "grands_livres", "grand_livre_clients",
                              "grand_livre_fournisseurs", "grand_livre_stocks", "balances"}},
    {"plan_comptable", {"plan_comptable"}},
    {"exercices_comptables", {"exercices"}},
    {"types_taxes", {"taxes"}},
    {"depenses", {"depenses"}},
    {"employes", {"employes"}},
    {"bulletins_paie", {"paie", "bulletins_paie"}},
    {"rubriques_paie", {"rubriques"}},
    {"abonnements", {"abonnements"}},
    {"rapports_ventes", {"rapports_ventes", "rapports"}},
    {"rapports_achats", {"rapports_achats"}},
    {"rapports_finances", {"rapports_finances"}},
    {"rapports_clients", {"rapports_clients"}},
    {"rapports_fournisseurs", {"rapports_fournisseurs"}},
};
const std::vector<Ecrans> A_CREER = {
    {"entetes_documents", {"nouvelle_facture", "nouveau_devis"}},
    {"reglements", {"encaissement"}},
    {"mouvements_stock", {"mvt_entree", "mvt_sortie", "mvt_transfert"}},
    {"tickets_pos", {"pos"}},
};
// clang-format on

std::optional<std::string_view> ressource(const std::vector<Ecrans>& table, std::string_view panel_id) {
    for (const auto& ecrans : table)
        if (std::find(ecrans.panels.begin(), ecrans.panels.end(), panel_id) != ecrans.panels.end()) return ecrans.ressource;
    return {};
}

}  // namespace

bool peut_ouvrir_parametres() {
    return std::any_of(PARAMETRES_TAB_RESOURCES.begin(), PARAMETRES_TAB_RESOURCES.end(),
                       [](std::string_view onglet) { return rbac().can(onglet, "LIST"); });
}

bool peut_naviguer(std::string_view panel_id, const std::set<std::string>& doc_type_panel_ids) {
    if (panel_id == "parametres") return peut_ouvrir_parametres();
    if (panel_id == "projets") return peut_lister_projets();
    if (panel_id == "postes_connectes") return rbac().is_admin();
    if (const auto a_creer = ressource(A_CREER, panel_id)) return rbac().can(*a_creer, "CREATE");
    if (const auto a_lister = ressource(A_LISTER, panel_id)) return rbac().can(*a_lister, "LIST");
    if (panel_id.starts_with("doc_") || doc_type_panel_ids.contains(std::string(panel_id)))
        return rbac().can("entetes_documents", "LIST");
    return rbac().is_admin();
}
