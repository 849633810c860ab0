#pragma once
// The prices of one cart, for one client. A counter sells with taxes, at prices that coins can pay: a unit price is found as on
// an invoice, then rounded with its taxes, and what it comes to without them follows from it.
//
//     PrixTicket prix(db, client_code);
//     const LigneCalculee ligne = prix.ligne({.article_code = "RIZ", .quantite = 3});
//     totaux({ligne}).total_ttc;
//
// One lives as long as the cart and remembers what it read; another client needs another one. Refusals are ErreurMetier.

#include "modules/devise.h"
#include "services/tarification/promotions_service.h"
#include "services/tarification/remises_service.h"
#include "services/tarification/taxes_service.h"

/// What a till or a phone says of a line. Amounts never come from a screen.
struct LignePanier {
    std::string article_code;
    double quantite = 1;
    std::optional<double> remise = {};    // percent; else what was agreed with the client
    std::optional<double> prix_ttc = {};  // typed, of one unit; else that of the catalogue
    std::int64_t conditionnement_id = 0;  // a carton instead of base units

    friend bool operator==(const LignePanier&, const LignePanier&) = default;
};
using Panier = std::vector<LignePanier>;

struct PrixArticle {
    std::string code, designation, unite_code;
    double pu_ttc = 0;
    double pu_ht = 0;        // not rounded
    double coefficient = 1;  // a price with taxes over the same without
    std::vector<taxes_service::Taxe> taxes = {};
    std::string tarif_code = {}, promotion_code = {};  // what made the price
    double remise_proposee = 0, remise_max = 0;        // percent
    bool prix_libre = false;                           // it has no price anywhere: the cashier types it
    std::int64_t conditionnement_id = 0;
    double coefficient_stock = 1;  // base units in one
};

/// A line as `lignes_tickets_pos` keeps it, with its taxes.
struct LigneTicket {
    std::string article_code, designation, unite_code;
    double quantite = 1;
    double prix_unitaire_ht = 0, prix_unitaire_ttc = 0;
    double taux_remise = 0, montant_remise = 0;                             // the amount is without taxes
    double total_ligne_ht = 0, total_taxes_ligne = 0, total_ligne_ttc = 0;  // after the discount
    std::string tarif_code = {}, promotion_code = {};
    std::int64_t conditionnement_id = 0;
    double coefficient_stock = 1;
    std::vector<taxes_service::TaxeCalculee> taxes = {};
};
struct LigneCalculee : LigneTicket {
    double remise_max = 0;
    bool prix_libre = false;
};

struct TotauxTicket {
    double total_ht = 0;  // before discounts
    double total_remise = 0, total_net_ht = 0, total_taxes = 0, total_ttc = 0;
};
TotauxTicket totaux(const std::vector<LigneCalculee>& lignes);

class PrixTicket {
public:
    /// Refuses a client who does not exist, and one who is blocked.
    explicit PrixTicket(DatabaseWorker& db, std::string_view client_code = {});

    /// Both empty for a sale without client.
    std::string client_code() const { return client_.texte("code"); }
    std::string client_nom() const { return client_.texte("raison_sociale"); }

    /// What prices ask about an article, for `DatabaseWorker::prevoir`.
    std::vector<Question> questions(const std::string& article_code) const;
    /// Refuses an article that the till does not sell.
    const PrixArticle& prix(const std::string& article_code, std::int64_t conditionnement_id = 0);
    LigneCalculee ligne(const LignePanier& demande);
    std::vector<LigneCalculee> lignes(const Panier& panier);

private:
    PrixArticle resoudre(const std::string& article_code, std::int64_t conditionnement_id);

    DatabaseWorker& db_;
    const Row client_;
    const Devise devise_;
    taxes_service::TaxeResolver taxes_;
    std::optional<promotions_service::PromotionResolver> promotions_;  // while the company invoices
    remises_service::RemiseResolver remises_;
    std::map<std::pair<std::string, std::int64_t>, PrixArticle> connus_;
};
