#pragma once
// What a client or a supplier did with the company, in figures.

#include "db/database_worker.h"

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

/// The mode moves the cash drawer, whatever its code.
bool est_especes(DatabaseWorker& db, std::string_view mode_paiement);

}  // namespace tiers_model
