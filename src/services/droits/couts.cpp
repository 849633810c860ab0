#include "services/droits/couts.h"

#include "services/droits/rbac.h"

#include <algorithm>

bool peut_voir_couts() {
    return rbac().can("articles", "UPDATE") || rbac().can("rapports_finances", "LIST") || peut_voir_rentabilite();
}

bool est_cout_cache(std::string_view colonne) {
    static constexpr std::string_view COUTS[] = {"prix_achat_ht",
                                                 "prix_revient",
                                                 "prix_moyen_pondere",
                                                 "prix_moyen_avant",
                                                 "prix_moyen_apres",
                                                 "pmp",
                                                 "cmup",
                                                 "cump",
                                                 "cout",
                                                 "cout_unitaire",
                                                 "valeur_stock",
                                                 "valeur_stock_total",
                                                 "valeur_totale_ht",
                                                 "valeur_entree",
                                                 "valeur_sortie",
                                                 "valeur_solde",
                                                 "marge",
                                                 "marge_ht",
                                                 "taux_marge",
                                                 "taux_marge_defaut"};
    return std::ranges::count(COUTS, colonne) > 0 && !peut_voir_couts();
}

Tableau sans_couts(Tableau tableau) {
    std::vector<int> gardees;
    for (int i = 0; i < std::ssize(tableau.colonnes); ++i)
        if (!est_cout_cache(tableau.colonnes[static_cast<std::size_t>(i)].nom)) gardees.push_back(i);
    return std::ssize(gardees) == std::ssize(tableau.colonnes) ? tableau : tableau.garder(gardees);
}

Value cout_lisible(Value valeur) {
    return peut_voir_couts() ? std::move(valeur) : Value("—");
}
