#pragma once
// What subscriptions ask of their users: invoices about to fall due or unpaid after their day, contracts near their end. The
// program announces; it never sends by itself.

#include "base/dates.h"
#include "services/abonnements/abonnements_reglages.h"
#include "services/tiers/envoi_service.h"

namespace abonnements_suivi {

// Invoices that were not paid yet: `numero`, `echeance`, `montant_restant`, `tiers_nom`, `periode_debut`, `periode_fin`, their
// contract under `abonnement_id`, `abonnement_numero` and `libelle`, and `jours` between today and their day.

/// Sold, soon due, and their client was not reminded yet.
std::vector<Row> a_rappeler(DatabaseWorker& db, const Date& aujourdhui = Date::aujourdhui());
/// Sold, and their day has passed. `nb_relances` were made; `a_refaire`: the last one is old enough.
std::vector<Row> a_relancer(DatabaseWorker& db, const Date& aujourdhui = Date::aujourdhui());
/// Bought, due or soon to be.
std::vector<Row> a_payer(DatabaseWorker& db, const Date& aujourdhui = Date::aujourdhui());

/// Contracts about to end, or to renew themselves: `fin`, `limite_resiliation` the last day to say no, `jours` that remain,
/// `preavis_depasse`, and `deja_note` once somebody saw to it.
std::vector<Row> fins_proches(DatabaseWorker& db, const Date& aujourdhui = Date::aujourdhui());

struct Alertes {
    std::int64_t a_facturer = 0, a_rappeler = 0, a_relancer = 0, a_payer = 0, fins = 0;
};
/// What to announce when the program starts. Never fails: what the user may not see counts for nothing.
Alertes resume_alertes(DatabaseWorker& db, const Date& aujourdhui = Date::aujourdhui());

// What was done ---------------------------------------------------------------------------------------------------------

inline constexpr const char *RAPPEL = "RAPPEL", *RELANCE = "RELANCE", *FIN_CONTRAT = "FIN_CONTRAT";
struct Note {
    std::int64_t abonnement = 0;
    const char* nature = RAPPEL;
    std::string document = {};                  // the invoice, but for the end of a contract
    std::string canal = {}, destinataire = {};  // "COURRIEL", "WHATSAPP", "AUTRE"
};
void noter(DatabaseWorker& db, const Note& note);
/// Of one contract, the latest first.
std::vector<Row> historique(DatabaseWorker& db, std::int64_t abonnement);

// Messages, ready to be reviewed ------------------------------------------------------------------------------------------

envoi_service::Message message_rappel(DatabaseWorker& db, const std::string& facture);
/// Of all the overdue invoices of a contract. Its tone follows the reminders that were made: the third announces a suspension.
envoi_service::Message message_relance(DatabaseWorker& db, std::int64_t abonnement, const Date& aujourdhui = Date::aujourdhui());
envoi_service::Message message_fin(DatabaseWorker& db, std::int64_t abonnement);

}  // namespace abonnements_suivi
