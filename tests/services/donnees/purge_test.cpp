/*
 * Checks what a purge removes and what it gives back, then how the audit log is cut at a date. The
 * first test builds orders, invoices, a payment and a subscription, purges without the invoices
 * and then with them, and reads the payment and the stock after each step or at the end. The
 * second works on log rows placed around the limit, then takes the rights away and expects
 * refusals.
 */
#include "services/donnees/purge_service.h"

#include "services/abonnements/abonnements_facturation.h"
#include "services/abonnements/abonnements_service.h"
#include "services/documents/pieces_de_test.h"
#include "services/reglements/reglements_service.h"

using namespace reglements_service;

namespace {

class Purge : public PiecesDeTest {};
SUR_CHAQUE_MOTEUR(Purge);

}  // namespace

TEST_P(Purge, rend_aux_clients_ce_qu_ils_avaient_paye) {
    article("RIZ", 1000, 10);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 3}}}, true);
    enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 2}}});
    const std::string devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "RIZ"}, {"quantite", 1}}});
    // The invoice of 3 × 1000 absorbs the whole payment of 2000, which leaves nothing available.
    // That is the state the purge has to undo.
    const std::string paiement = regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 2000, .mode_code = "CHQ"});
    const auto disponible = [&] {
        return db.fetch_one("SELECT montant_disponible, statut FROM reglements WHERE numero = ?", {paiement}).value();
    };
    ASSERT_EQ(disponible().reel("montant_disponible"), 0);
    option("module_abonnements_actif", 1);
    const auto abonnement =
        abonnements_service::enregistrer(db,
                                         {{"libelle", "Accès"},
                                          {"tiers_id", modeles::par_code(db, CLIENTS, "BINTA")->cle()},
                                          {"date_debut", "2024-01-01"},
                                          {"date_fin", "2024-01-31"}},
                                         {{{"designation", "Accès"}, {"quantite", 1}, {"prix_unitaire_ht", 500}}});
    // Creates a second invoice, from the subscription, which is why the full purge counts 2.
    abonnements_facturation::facturer(db, {{abonnement, Date::lire("2024-01-01").value()}});

    // With false only the order goes; the invoice stays, and the payment remains tied to it.
    auto bilan = purge_service::purger(db, false);
    EXPECT_EQ(bilan.commandes, 1);
    EXPECT_EQ(bilan.factures, 0);
    EXPECT_EQ(entete(facture).texte("numero"), facture);
    EXPECT_EQ(disponible().reel("montant_disponible"), 0);

    bilan = purge_service::purger(db, true);
    EXPECT_EQ(bilan.factures, 2);
    EXPECT_EQ(bilan.affectations, 1);
    EXPECT_THAT(abonnements_facturation::echeances_a_facturer(db), testing::IsEmpty()) << "no period waits for a new invoice";
    EXPECT_EQ(disponible().reel("montant_disponible"), 2000);
    EXPECT_EQ(disponible().texte("statut"), "EN_ATTENTE");
    EXPECT_EQ(entete(devis).texte("numero"), devis);
    const auto restes = purge_service::compter(db);
    // Counts can't be negative, so a sum of 0 means that each of them is 0.
    EXPECT_EQ(restes.mouvements + restes.factures_vente + restes.commandes_cli, 0);
    for (const char* colonne :
         {"quantite_reelle", "quantite_commandee", "quantite_reservee", "valeur_stock", "prix_moyen_pondere"})
        EXPECT_EQ(db.table("stocks").sum(colonne), 0) << colonne;
    verifier_la_base();
}

TEST_P(Purge, garde_du_journal_ce_qui_est_du_jour_limite) {
    // An empty date clears the whole log, so that the two rows inserted next are the only ones
    // counted.
    purge_service::purger_journal(db, "");
    // One second before the limit and exactly on it: only the first may go, as the day of the
    // limit is kept.
    for (const char* date : {"2025-01-09 23:59:59", "2025-01-10 00:00:00"})
        db.insert("audit_log", {{"action", "UPDATE"}, {"date_action", date}});
    EXPECT_EQ(purge_service::journal(db).plus_ancienne, "2025-01-09");
    EXPECT_EQ(purge_service::compter_journal(db, "2025-01-10"), 1);
    EXPECT_EQ(purge_service::purger_journal(db, "2025-01-10"), 1);
    EXPECT_EQ(purge_service::journal(db).plus_ancienne, "2025-01-10");
    // Without any rights both purges must throw, the one of the log as well as the one of the
    // documents.
    rbac().clear();
    EXPECT_THROW(purge_service::purger_journal(db, ""), DroitRefuse);
    EXPECT_THROW(purge_service::purger(db, true), DroitRefuse);
}
