/*
 * Decides what the user at work may not see of costs and of personal columns. The overloads of
 * est_cachee end in the same test of cost rights: a table's column is judged by the mark in its
 * definition, a computed column by the mark it carries. Hidden columns are dropped whole, while a
 * single figure keeps its place and shows a dash.
 */
#include "services/droits/couts.h"

#include "modules/modeles.h"
#include "services/droits/rbac.h"

bool peut_voir_couts() {
    return rbac().can("articles", "UPDATE") || rbac().can("rapports_finances", "LIST") || peut_voir_rentabilite();
}

bool est_cachee(const ModelDef& table, std::string_view colonne) {
    switch (table.reserve(colonne)) {
        case Reserve::COUT: return !peut_voir_couts();
        // Elsewhere it tells of an employee in some rows alone: `salaires.h` sees to those.
        case Reserve::PERSONNEL:
            // Compared by address: the rule holds for the object EMPLOYES itself, and a copy of
            // the definition would not match it.
            return &table == &EMPLOYES && !rbac().can("employes", "VIEW") && !rbac().can("employes", "UPDATE");
        default: return false;
    }
}

/// Its list marks a personal column for who may not know it, and for nobody else.
bool est_cachee(const ColonneTableau& colonne) {
    return colonne.reserve == Reserve::PERSONNEL || (colonne.reserve == Reserve::COUT && !peut_voir_couts());
}

bool est_cachee(std::string_view table, std::string_view colonne) {
    // A name without a definition hides nothing here, and colonnes_cachees gives an empty list for
    // it.
    const ModelDef* def = modeles::par_table(table);
    return def && est_cachee(*def, colonne);
}

std::vector<std::string_view> colonnes_cachees(std::string_view table) {
    std::vector<std::string_view> cachees;
    if (const ModelDef* def = modeles::par_table(table))
        for (const auto& colonne : def->colonnes)
            if (est_cachee(*def, colonne.nom)) cachees.push_back(colonne.nom);
    return cachees;
}

Tableau lisible(Tableau tableau) {
    // Figures are judged by their datum and columns by their own mark, so each needs its own pass.
    for (FigureTableau& figure : tableau.figures)
        if (reserve(figure.donnee) == Reserve::COUT) figure.valeur = cout_lisible(std::move(figure.valeur));
    std::vector<int> gardees;
    for (int i = 0; i < std::ssize(tableau.colonnes); ++i)
        if (!est_cachee(tableau.colonnes[static_cast<std::size_t>(i)])) gardees.push_back(i);
    // With nothing to drop, the table goes back as it came, without a rebuild by index.
    return std::ssize(gardees) == std::ssize(tableau.colonnes) ? tableau : tableau.garder(gardees);
}

Value cout_lisible(Value valeur) {
    return peut_voir_couts() ? std::move(valeur) : Value("—");
}
