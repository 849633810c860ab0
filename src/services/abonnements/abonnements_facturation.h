#pragma once
// The invoices of subscriptions: one a period, an ordinary document from then on. Nothing is billed unless somebody asks.
//
//     const auto dues = echeances_a_facturer(db);
//     const Bilan bilan = facturer(db, {dues.begin(), dues.end()});
//
// Each invoice is written whole or not at all, whatever becomes of the others; two stations never bill one period twice.

#include "modules/documents_model.h"
#include "services/abonnements/abonnements_calendrier.h"
#include "services/abonnements/abonnements_reglages.h"

namespace abonnements_facturation {

using abonnements_calendrier::Periode;

/// One period of a contract, by its first day.
struct Demande {
    std::int64_t abonnement = 0;
    Date debut = {};
    friend auto operator<=>(const Demande&, const Demande&) = default;
};

struct Echeance : Demande {
    Date fin = {}, facturation = {};         // `facturation`: the day from which it may be billed
    std::string numero, libelle, tiers_nom;  // of the contract
    Sens sens = Sens::VENTE;
    double montant_ht = 0, montant_ttc = 0;  // with the taxes of today
    std::string motif_refus = {};            // why it can't be billed
};

struct Filtre {
    std::optional<Date> jusqu_au = {};  // today
    std::optional<Sens> sens = {};
    std::int64_t abonnement = 0;
};
/// What is due, by billing day, then by contract; and what was billed by an invoice that is gone, refused until it is freed.
std::vector<Echeance> echeances_a_facturer(DatabaseWorker& db, const Filtre& filtre = {});
/// Their number alone, refused ones included.
std::int64_t nombre_a_facturer(DatabaseWorker& db, const Date& jusqu_au);

struct Bilan {
    struct Facture : Echeance {
        std::string document;                   // its number
        Date echeance = {};                     // when it is to be paid
        std::vector<std::string> constat = {};  // what stood against it: the period was due all the same
    };
    std::vector<Facture> factures;
    std::vector<Echeance> refusees;  // with their reason
    double total_ttc = 0;
};
/// Invoices are dated today; prices are those of the contracts, taxes those of the day. `avancer` is told how many periods are
/// done.
Bilan facturer(DatabaseWorker& db, std::vector<Demande> demandes, const Date& aujourdhui = Date::aujourdhui(),
               const std::function<void(std::size_t)>& avancer = {});

/// Marks periods that are not to be billed, or no more once their invoice is gone, and gives their number.
int ignorer(DatabaseWorker& db, const std::vector<Demande>& demandes, std::string_view motif);
/// What its user is told before he cancels or deletes an invoice of a subscription; empty for any other.
std::string annonce_annulation(DatabaseWorker& db, std::string_view facture);
/// Makes a treated period billable again: one that was not billed, or whose invoice was deleted or cancelled since.
void liberer(DatabaseWorker& db, std::int64_t echeance);

}  // namespace abonnements_facturation
