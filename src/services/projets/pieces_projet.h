#pragma once
// What a project is made of, and what it earns: documents, expenses, payments, stock exits and shares of payslips. A piece is
// counted once: what pays an invoice or a payslip is never attached, nor money that only changes wallet.
//
//     const Recapitulatif r = pieces_projet::recapitulatif(db, "PRJ-0012");
//     r.marge().ht

#include "db/database_worker.h"

#include <map>

namespace pieces_projet {

enum class Categorie { FACTURES, DEPENSES, DECAISSEMENTS, SORTIES_STOCK, BULLETINS, AUTRES_DOCUMENTS };

/// Where pieces of a category are stored, which is also the resource of their rights.
std::string_view table(Categorie categorie);
/// The types of documents of the two categories that hold some, in their order.
const std::vector<std::string>& types_documents(Categorie categorie);

/// The pieces of a project, the latest first. Each has its `id`, what its list shows, `ht` and `ttc` as they count (a credit note
/// takes away), and `compte` once they do: drafts and what was cancelled are listed alone. A payslip has its own id, its `cout`,
/// the project's `pourcentage`, and what all projects bear in `reparti`.
std::vector<Row> rattachees(DatabaseWorker& db, Categorie categorie, std::string_view projet);
/// Those that may still be attached to it, whose words are all found.
std::vector<Row> candidates(DatabaseWorker& db, Categorie categorie, std::string_view projet, std::string_view recherche = {},
                            std::int64_t limite = 500);
std::int64_t nombre(DatabaseWorker& db, std::string_view projet);

struct Montants {
    double ht = 0, ttc = 0;

    friend Montants operator+(Montants a, const Montants& b) { return {a.ht + b.ht, a.ttc + b.ttc}; }
    friend Montants operator-(Montants a, const Montants& b) { return {a.ht - b.ht, a.ttc - b.ttc}; }
};
struct Recapitulatif {
    Montants ventes, avoirs_ventes, achats, avoirs_achats, depenses, decaissements, sorties_stock, salaires;

    Montants produits() const { return ventes - avoirs_ventes; }
    Montants charges() const { return achats - avoirs_achats + depenses + decaissements + sorties_stock + salaires; }
    Montants marge() const { return produits() - charges(); }
    /// Percent of the products; nothing without any.
    std::optional<double> taux_marge() const;
    /// Percent of a budget; nothing without one.
    std::optional<double> budget_consomme(double budget) const;
};
Recapitulatif recapitulatif(DatabaseWorker& db, const std::string& projet);
/// Of many projects in a few queries; one without any piece is not there.
std::map<std::string, Recapitulatif> recapitulatifs(DatabaseWorker& db, const std::vector<std::string>& projets);

}  // namespace pieces_projet
