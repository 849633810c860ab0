/*
 * Builds a table of chosen columns: headings, cells and totals are picked by one list of indices
 * and so stay aligned.
 */
#include "base/tableau.h"

Tableau Tableau::garder(const std::vector<int>& choisies) const {
    const auto cellules = [&](const std::vector<Value>& valeurs) {
        std::vector<Value> gardees;
        // A row may hold fewer values than there are columns; its missing cells become null.
        for (const int i : choisies) gardees.push_back(i < std::ssize(valeurs) ? valeurs[static_cast<std::size_t>(i)] : Value());
        return gardees;
    };
    Tableau t{
        .titre = titre, .sous_titre = sous_titre, .filtres = filtres, .figures = figures, .remarque = remarque, .total = total};
    for (const int i : choisies) t.colonnes.push_back(colonnes.at(static_cast<std::size_t>(i)));
    for (const auto& ligne : lignes) t.lignes.emplace_back(cellules(ligne.valeurs), ligne.rang);
    if (!totaux.empty()) t.totaux = cellules(totaux);
    return t;
}
