#pragma once
// Made-up companies inside a base: a small one to show the program with, and a large one to try it on. What was made bears a
// mark in its notes, by which it is counted and taken out again (`services/donnees/retrait_demo.h`). Numbers, totals, stock and
// payments agree with one another as if the program had written them; the schema's own triggers move the stock.
//
// No right is asked here: `services/donnees/donnees_demo.h` does.

#include "db/database_worker.h"

namespace jeu_demo {

struct Taille {
    const char* marque;
    char lettre;  // in the codes of what is made: "ARTX-000001"
    int familles, articles, articles_lots, depots, clients, fournisseurs, devis, ventes, achats, paiements, mouvements, employes,
        mois_paie, depenses;
};
inline constexpr Taille REDUIT{.marque = "DONNEES_TEST",
                               .lettre = 'D',
                               .familles = 10,
                               .articles = 50,
                               .articles_lots = 0,
                               .depots = 0,
                               .clients = 8,
                               .fournisseurs = 5,
                               .devis = 4,
                               .ventes = 5,
                               .achats = 4,
                               .paiements = 0,
                               .mouvements = 0,
                               .employes = 5,
                               .mois_paie = 1,
                               .depenses = 0};
inline constexpr Taille GRAND{.marque = "DONNEES_TEST_MAX",
                              .lettre = 'X',
                              .familles = 20,
                              .articles = 5000,
                              .articles_lots = 60,
                              .depots = 3,
                              .clients = 200,
                              .fournisseurs = 40,
                              .devis = 500,
                              .ventes = 1800,
                              .achats = 200,
                              .paiements = 1500,
                              .mouvements = 400,
                              .employes = 60,
                              .mois_paie = 2,
                              .depenses = 300};

/// Notes that are the mark of made-up data: they say nothing to people.
inline bool est_marque(std::string_view notes) {
    return notes == REDUIT.marque || notes == GRAND.marque;
}

/// How far a work is, from 0 to 1, and what it does.
using Progression = std::function<void(double, const std::string&)>;

struct Comptes {
    std::int64_t familles = 0, articles = 0, clients = 0, fournisseurs = 0, depots = 0, devis = 0, factures_vente = 0,
                 factures_achat = 0, paiements = 0, employes = 0, bulletins = 0, paiements_salaire = 0, depenses = 0, lots = 0,
                 stock_initial = 0, mouvements_divers = 0;
    std::int64_t total() const {
        return familles + articles + clients + fournisseurs + depots + devis + factures_vente + factures_achat + paiements +
               employes + bulletins + paiements_salaire + depenses + lots + stock_initial + mouvements_divers;
    }
};
Comptes compter(DatabaseWorker& db, const Taille& taille);

/// In one block: all of it, or nothing.
Comptes inserer(DatabaseWorker& db, const Taille& taille, const Progression& progression = {});

}  // namespace jeu_demo
