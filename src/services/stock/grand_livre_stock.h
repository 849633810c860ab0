#pragma once
// The journal and the ledger of the stock: what came in and what went out, movement by movement and without transfers, with its
// value and, article by article, the balance after it.

#include "db/database_worker.h"

namespace grand_livre_stock {

struct Selection {
    std::string debut = {}, fin = {};                  // both included; empty: no bound
    std::string article_code = {}, famille_code = {};  // the article alone counts when both are given
    std::int64_t limite = 0;                           // of accounts: the first ones alone; 0: all
};
struct Flux {
    double entree = 0, sortie = 0;
    double valeur_entree = 0, valeur_sortie = 0;

    Flux& operator+=(const Flux& autre);
};
struct Solde {
    double quantite = 0, valeur = 0;
};
struct LigneJournal : Flux {
    std::string date, numero;
    std::string article_code, designation, famille_code;
    std::string type_mouvement, depot_code, document_numero, lot_numero, motif;
    Solde solde = {};  // after the line; in the ledger alone
};
struct JournalStock {
    std::vector<LigneJournal> lignes;
    Flux totaux;
};
JournalStock journal(DatabaseWorker& db, const Selection& selection = {});

/// An article: what it had before the period, each line with the balance after it, and what it has at the end.
struct CompteStock {
    std::string article_code, designation;
    Solde report = {}, solde = {};
    Flux totaux = {};
    std::vector<LigneJournal> lignes = {};
};
/// By name. Closes on the present stock: what was never recorded as a movement is carried forward.
std::vector<CompteStock> comptes(DatabaseWorker& db, const Selection& selection = {});

}  // namespace grand_livre_stock
