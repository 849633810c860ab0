// What a payment costs that settles hundreds of invoices, and what the lists of payments and of wallets read.

#include "base/nombres.h"
#include "db/query_builder.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "services/droits/rbac.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"

namespace {

// With 1,000 owed on each, one payment of 500,000 settles them all. The names of two figures
// repeat this number.
constexpr int FACTURES = 500;
constexpr const char* CLIENT = "MESURE";

/// A client who owes 1,000 on each of his invoices.
void endetter(DatabaseWorker& db) {
    const Value id = db.insert("clients", {{"code", CLIENT}, {"raison_sociale", CLIENT}});
    // An existing sales invoice serves as the model, so columns not named below keep plausible
    // values. The base must hold at least one.
    Row facture = db.table("entetes_documents").where("type_document", "=", "FACTURE_VENTE").first().value();
    facture.retirer("id");
    // The amounts must agree: 1,000 in total less 0 paid leaves 1,000 to pay.
    facture.mettre({{"tiers_id", id},
                    {"tiers_nom", CLIENT},
                    {"statut", "VALIDE"},
                    {"date_document", "2026-01-01"},
                    {"total_ttc", 1000},
                    {"montant_regle", 0},
                    {"montant_restant", 1000}});
    // The same row is inserted again under another number, from MESURE0 to MESURE499. Only heads
    // are written, without lines.
    for (int i = 0; i < FACTURES; ++i) db.insert("entetes_documents", facture.mettre("numero", CLIENT + std::to_string(i)));
}

/// The base stays as it was found.
void effacer(DatabaseWorker& db) {
    db.bloc([&] {
        // The id is read before the client goes, as the other deletions depend on it. Where it is
        // null, SQL equality matches no row and nothing is deleted.
        const Value id = db.fetch_scalar("SELECT id FROM clients WHERE code = ?", {CLIENT});
        // Allocations are found through the payments, so they must go first.
        db.delete_from("affectations_reglements",
                       "reglement_numero IN (SELECT numero FROM reglements WHERE tiers_type = 'CLIENT' AND tiers_id = ?)", {id});
        db.delete_from("reglements", "tiers_type = 'CLIENT' AND tiers_id = ?", {id});
        db.delete_from("entetes_documents", "tiers_type = 'CLIENT' AND tiers_id = ?", {id});
        db.delete_from("clients", "code = ?", {CLIENT});
    });
}

}  // namespace

int main() {
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);  // as the program does when it starts
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());

    effacer(db);  // what a run that was stopped may have left
    std::vector<double> affecter, annuler;
    db.bloc([&] { endetter(db); });
    // Each round pays and then cancels, so that the next payment meets the same open invoices as
    // the one before.
    for (int i = 0; i < 5; ++i) {
        // Declared outside the timings because the first one fills it and the second one cancels
        // that payment.
        std::string numero;
        affecter.push_back(une_duree([&] {
            // No invoice is named, so the service itself has to spread the amount over the 500.
            numero = reglements_service::regler(db, reglements_service::ENCAISSEMENT,
                                                {.tiers_code = CLIENT, .montant = 1000.0 * FACTURES, .mode_code = "CHQ"});
        }));
        annuler.push_back(une_duree([&] { reglements_service::annuler(db, numero, "Mesure"); }));
    }
    // Done before the lists are measured, so that they read the base without these invoices and
    // payments.
    effacer(db);
    figure("affecter_500", mediane(affecter) * 1000, "ms");
    figure("annuler_500", mediane(annuler) * 1000, "ms");

    // Tells how many payments the figures below had to deal with.
    std::fprintf(stderr, "%lld règlements\n", static_cast<long long>(db.table("reglements").count()));
    using namespace reglements_model;
    figure("liste_tiers", duree([&] { garder(tiers_utilises(db, SENS_ENTREE)); }) * 1000, "ms");
    const auto refuses = recherche({.sens = SENS_ENTREE, .statut = "REFUSE"});  // as good as none
    // A page of 50 that hardly fills cannot stop early: the search has to go through all the
    // payments that could match.
    figure("filtre_vide", duree([&] { garder(modeles::search(db, REGLEMENTS, refuses, {50, {}})); }) * 1000, "ms");
    figure("portefeuilles", duree([&] { garder(tresorerie_service::portefeuilles(db)); }) * 1000, "ms");
}
