/*
 * Moves money at random without end: deposits, withdrawals, transfers, expenses, refunds,
 * receipts, cancellations and register closings. The work is a lambda handed to sans_arret, which
 * repeats it and reports how each turn ended, so a refusal here simply leaves by exception. The
 * generator lives outside the lambda and goes on from one turn to the next.
 */
#include "db/query_builder.h"
#include "postes/vendeur.h"
#include "services/caisse/sessions_caisse.h"
#include "services/reglements/depenses_service.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"

#include <random>

void payer_sans_arret(DatabaseWorker& db, unsigned graine) {
    using namespace reglements_service;
    std::mt19937 hasard(graine);
    // Whole amounts from 1 to 300.
    const auto montant = [&] { return 1.0 + static_cast<double>(hasard() % 300); };
    /// One of the latest, so that stations meet.
    const auto un_paiement = [&] {
        const auto payes = db.fetch_all("SELECT numero FROM reglements WHERE statut <> 'ANNULE' ORDER BY id DESC", {}, {6, {}});
        return payes.empty() ? "" : payes[hasard() % payes.size()].texte("numero");
    };
    sans_arret(db, [&] {
        switch (hasard() % 10) {
            case 0: return void(tresorerie_service::apport(db, "ESP", montant()));
            case 1: return void(tresorerie_service::retrait(db, "ESP", montant()));
            case 2: return void(tresorerie_service::transfert(db, "ESP", "CB", montant(), "", 1));
            case 3: return void(tresorerie_service::transfert(db, "CB", "ESP", montant()));
            case 4: return void(depenses_service::enregistrer(db, {"LOYER", montant(), "ESP"}));
            case 5: return annuler(db, un_paiement(), "Au hasard");
            case 6:
                // Takes a session that is not closed, whichever station sells in it. Without one
                // the turn does nothing and still counts as done.
                if (const auto session = db.table("sessions_caisse").where("statut", "<>", "CLOTUREE").first())
                    sessions_caisse::cloturer(db, session->entier("id"));
                return;
            case 7: return void(regler(db, REMBOURSEMENT, {"BINTA", montant(), "ESP"}));
            // Draws 8 and 9 both come here, so receipts are two turns in ten.
            default: return void(regler(db, ENCAISSEMENT, {"BINTA", montant(), "ESP"}));
        }
    });
}
