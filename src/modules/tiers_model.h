#pragma once
// What clients, suppliers and employees have in common: who may go, and what was done with the company in figures.

#include "db/base_model.h"

namespace tiers_model {

enum Type { CLIENT, FOURNISSEUR };

/// Over all time, the current year and the current month of the database's clock.
struct Periodes {
    double total = 0, annee = 0, mois = 0;
};
struct Compte {
    Periodes pieces;      // invoiced, less returns and credit notes; drafts and cancelled documents count nowhere
    Periodes reglements;  // received from the client, paid to the supplier
    Periodes solde() const {
        return {pieces.total - reglements.total, pieces.annee - reglements.annee, pieces.mois - reglements.mois};
    }
};
Compte compte(DatabaseWorker& db, Type type, const Value& id);

/// Refuses to delete a client, a supplier or an employee whom documents, payments, accounting entries or subscriptions
/// name: they do it by kind and key, which no foreign key can hold.
void garder_si_cite(BaseModel& tiers);

/// The mode moves the cash drawer, whatever its code.
bool est_especes(DatabaseWorker& db, std::string_view mode_paiement);

}  // namespace tiers_model
