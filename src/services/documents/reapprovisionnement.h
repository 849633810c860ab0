#pragma once
// What is to be bought: the articles whose stock, with what is on order and without what clients reserved, has come down to
// their minimum; and the supplier orders made of them, one a supplier.
//
//     for (const auto& p : reapprovisionnement::propositions(db)) demandes.push_back({p.article_code, p.quantite});
//     reapprovisionnement::creer_commandes(db, demandes, "D1");
//
// Quantities are in base units; an order is in the unit that the article is bought in.

#include "db/base_model.h"

namespace reapprovisionnement {

struct Fournisseur {
    std::int64_t id = 0;  // 0 without one
    std::string nom = {};
    enum Origine { AUCUN, FICHE, DERNIER_ACHAT, CHOISI } origine = AUCUN;
    std::string motif = {};  // why there is none
};

struct Proposition {
    std::string article_code, designation;
    std::string unite_achat;                           // of the orders; empty when none is known
    double coefficient = 1;                            // base units in one of these
    double stock_reel = 0, commande = 0, reserve = 0;  // all depots together, without lots that can't be sold
    double stock_mini = 0, stock_maxi = 0;             // without a maximum above the minimum, that one is the target
    double quantite = 0;                               // whole packagings
    double prix_achat_ht = 0;                          // of one purchase unit
    Fournisseur fournisseur;

    double projete() const { return stock_reel + commande - reserve; }
    bool sans_maximum() const { return stock_maxi <= stock_mini; }
    /// In purchase units, as the order says it.
    double quantite_achat() const;
    double montant_ht() const;
};

/// Why nobody can replenish here, ready to show; empty when one can.
std::string motif_ferme(DatabaseWorker& db);

/// The shortest of stock first. Throws a DroitRefuse or an ErreurMetier, as `creer_commandes` does.
std::vector<Proposition> propositions(DatabaseWorker& db);

/// The suppliers that one may order from, by key.
std::vector<modeles::Choix> fournisseurs(DatabaseWorker& db);

struct Demande {
    std::string article_code;
    double quantite = 0;              // in base units
    std::int64_t fournisseur_id = 0;  // else the one that `propositions` finds
};
struct Commande {
    std::string numero, fournisseur;
    std::size_t lignes = 0;
    double total_ht = 0, total_ttc = 0;
};
/// All of them or none, received in a depot where the user may bring goods in. Prices are those of the articles.
std::vector<Commande> creer_commandes(DatabaseWorker& db, const std::vector<Demande>& demandes, const std::string& depot_code);

/// The next whole number of packagings that hold `contenu`.
double arrondi_conditionnement(double quantite, double contenu);

}  // namespace reapprovisionnement
