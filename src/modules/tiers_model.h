#pragma once
// What clients, suppliers and employees have in common: who may go, and what was done with the company in figures. What they owe
// is `modules/dettes.h`.

#include "db/base_model.h"

namespace tiers_model {

enum Type { CLIENT, FOURNISSEUR };
/// "CLIENT" or "FOURNISSEUR", as columns hold it.
const char* nom(Type type);

/// The code of those to whom one sells, or from whom one buys, without asking for a name: what they are called is up to the
/// company.
inline const std::string DE_PASSAGE[] = {"CLI-CASH", "FOU-CASH"};

/// Over all time, the current year and the current month of the database's clock.
struct Periodes {
    double total = 0, annee = 0, mois = 0;
};
struct Compte {
    Periodes pieces;      // invoiced, less returns and credit notes; drafts and cancelled documents count nowhere
    Periodes reglements;  // received from the client, paid to the supplier, less refunds
    double du = 0;        // `dettes::de`
    /// What is due in all; of a year or a month, how much more was due at its end than before it.
    Periodes solde() const { return {du, pieces.annee - reglements.annee, pieces.mois - reglements.mois}; }
};
Compte compte(DatabaseWorker& db, Type type, const Value& id);

/// The rows that make one of these figures, so that a list behind it agrees with it: a condition on `entetes_documents d`,
/// or on `reglements r`.
enum class Periode { TOUJOURS, ANNEE, MOIS };
struct Selection {
    std::string condition;
    Params valeurs;
};
Selection pieces(DatabaseWorker& db, Type type, const Value& id, Periode periode = Periode::TOUJOURS);
Selection reglements(DatabaseWorker& db, Type type, const Value& id, Periode periode = Periode::TOUJOURS);
/// In SQL, the amount of a payment `r` as it counts there: refunds are negative.
std::string regle(Type type);

/// Refuses to delete a client, a supplier or an employee whom documents, payments, accounting entries or subscriptions
/// name: they do it by kind and key, which no foreign key can hold.
void garder_si_cite(BaseModel& tiers);

/// In SQL, the payment modes that are money: a payment is made with no other.
inline constexpr const char* EST_ARGENT = "code <> 'AUCUN' AND type_paiement NOT IN ('CREDIT', 'COMPENSATION', 'EFFET_COMMERCE')";
/// The mode moves the cash drawer, whatever its code.
bool est_especes(DatabaseWorker& db, std::string_view mode_paiement);

}  // namespace tiers_model
