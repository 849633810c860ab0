/*
 * Deletes stocks, orders and, when asked, invoices, or the rows of the audit trail before a day.
 * `purger` does all its work in one block: documents first, through `supprimer_documents`, then
 * movements, and the stock figures last. Payments are detached before the documents that they
 * settle disappear. Both purges ask for the right first, and log their success as well as their
 * failure.
 */
#include "services/donnees/purge_service.h"

#include "db/query_builder.h"
#include "services/droits/acte.h"
#include "services/reglements/affectation_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace purge_service {
namespace {

// Two types in each: the statements of `supprimer_documents` have exactly two "?" for them.
const Params COMMANDES = {"BON_COMMANDE_CLI", "BON_COMMANDE_FOU"}, FACTURES = {"FACTURE_VENTE", "FACTURE_ACHAT"};

// `quoi` is a table with its WHERE, if any, pasted into the SQL; values go through `params`.
std::int64_t nombre(DatabaseWorker& db, const std::string& quoi, const Params& params = {}) {
    return db.fetch_scalar("SELECT COUNT(*) FROM " + quoi, params).entier();
}

// Returned rather than dropped, so that the act lasts as long as the caller's own variable.
Acte exiger_droit() {
    return Acte("purge_donnees", "LIST", tr("Vous n'avez pas le droit de purger des données."));
}

/// An invoice of tickets took up their money in payments of its own. Without it, that money is in the tickets alone again.
void rendre_aux_tickets(DatabaseWorker& db, const std::string& facture) {
    // An invoice without tickets behind it needs none of this: its payments are left to
    // `affectation_service::liberer`.
    if (!db.table("tickets_pos").where("facture_numero", "=", facture).exists()) return;
    // Finds the payments through the shares of the invoice, so it must run before these are let
    // go. A payment with a movement in the cash journal is left as it is.
    db.execute(
        "UPDATE reglements SET statut = 'ANNULE', montant_applique = 0, montant_disponible = 0 WHERE numero IN (SELECT"
        " reglement_numero FROM affectations_reglements WHERE document_numero = ?) AND NOT EXISTS (SELECT 1 FROM"
        " mouvements_caisse m WHERE m.reglement_numero = reglements.numero)",
        {facture});
}

/// Gives the number of documents and that of the shares of payments that they held.
std::pair<std::int64_t, std::int64_t> supprimer_documents(DatabaseWorker& db, const Params& types) {
    // `ou` serves the count and the final DELETE, `numeros` the statements between, so all of them
    // mean the same documents.
    const std::string ou = "entetes_documents WHERE type_document IN (?, ?)", numeros = "SELECT numero FROM " + ou;
    // Counted now, as nothing is left to count at the end.
    const std::int64_t n = nombre(db, ou, types);
    std::int64_t parts = 0;
    // The list is read in full before the loop, which changes the payments and shares that it
    // comes from.
    for (const Row& paye : db.fetch_all("SELECT document_numero AS numero, COUNT(*) AS n FROM affectations_reglements"
                                        " WHERE document_numero IN (" +
                                            numeros + ") GROUP BY document_numero",
                                        types)) {
        rendre_aux_tickets(db, paye.texte("numero"));
        affectation_service::liberer(db, paye.texte("numero"));
        parts += paye.entier("n");
    }
    // Tickets outlive their invoice and only lose its number.
    db.execute("UPDATE tickets_pos SET facture_numero = NULL WHERE facture_numero IN (" + numeros + ")", types);
    db.execute(
        "DELETE FROM taxes_lignes_documents WHERE ligne_document_id IN (SELECT id FROM lignes_documents WHERE document_numero"
        " IN (" +
            numeros + "))",
        types);
    db.execute("DELETE FROM lignes_documents WHERE document_numero IN (" + numeros + ")", types);
    // The headers go last: each statement above finds its rows through them, and would match
    // nothing once they are gone.
    db.execute("DELETE FROM " + ou, types);
    return {n, parts};
}

std::string du_journal(const std::string& avant) {
    return avant.empty() ? "audit_log" : "audit_log WHERE date_action < ?";
}

}  // namespace

// The values stand in the order of the fields of `Comptes`; a change in one needs the same in the
// other.
Comptes compter(DatabaseWorker& db) {
    const auto documents = [&](const char* type) { return nombre(db, "entetes_documents WHERE type_document = ?", {type}); };
    return {nombre(db, "mouvements_stock"), documents("BON_COMMANDE_CLI"), documents("BON_COMMANDE_FOU"),
            documents("FACTURE_VENTE"), documents("FACTURE_ACHAT")};
}

Bilan purger(DatabaseWorker& db, bool factures) {
    const Acte acte = exiger_droit();
    const std::string suffixe = factures ? " et factures" : "";
    try {
        const Bilan bilan = db.bloc([&] {
            Bilan b;
            // Before the documents go, as removing them moves the stock and could change the
            // count.
            b.mouvements = nombre(db, "mouvements_stock");
            b.commandes = supprimer_documents(db, COMMANDES).first;
            if (factures) {
                std::tie(b.factures, b.affectations) = supprimer_documents(db, FACTURES);
                // Their periods don't wait for other invoices.
                db.execute(
                    "UPDATE echeances_abonnements SET statut = 'IGNOREE', motif = 'Purge des factures' WHERE statut = "
                    "'FACTUREE'");
                // For all clients and suppliers, not only those who had invoices deleted; the
                // condition spares the rows already at zero.
                for (const char* tiers : {"clients", "fournisseurs"})
                    db.execute("UPDATE " + std::string(tiers) + " SET encours_actuel = 0 WHERE encours_actuel <> 0");
            }
            db.execute("DELETE FROM mouvements_stock");
            // Last: what goes before moves the stock.
            db.execute(
                "UPDATE stocks SET quantite_reelle = 0, quantite_commandee = 0, quantite_reservee = 0, valeur_stock = 0,"
                " prix_moyen_pondere = 0");
            db.execute("DELETE FROM stocks_lots");
            db.execute("DELETE FROM stocks_a_revoir");  // nothing is left to value
            return b;
        });
        // Outside the block, so a purge is logged as done only once it has succeeded.
        action("Purge des stocks%s : %s mouvement(s), %s commande(s), %s facture(s), %s affectation(s)",
               {suffixe, bilan.mouvements, bilan.commandes, bilan.factures, bilan.affectations});
        return bilan;
    } catch (const std::exception& e) {
        // Logged after the block has been taken back, so the trace of the failure doesn't go with
        // it. The exception still reaches the caller.
        action("Purge des stocks%s impossible : %s", {suffixe, e.what()}, {.echec = true});
        throw;
    }
}

Journal journal(DatabaseWorker& db) {
    // A COUNT without GROUP BY gives one row even for an empty table, so `value()` finds one. The
    // first ten characters keep the day: "2031-04-05 10:20:30" gives "2031-04-05".
    const Row ligne = db.fetch_one("SELECT COUNT(*) AS n, MIN(date_action) AS premiere FROM audit_log").value();
    return {ligne.entier("n"), ligne.texte("premiere").substr(0, 10)};
}

std::int64_t compter_journal(DatabaseWorker& db, const std::string& avant) {
    // The parameter must come and go with the "?" of `du_journal`: none when `avant` is empty.
    return nombre(db, du_journal(avant), avant.empty() ? Params{} : Params{avant});
}

std::int64_t purger_journal(DatabaseWorker& db, const std::string& avant) {
    const Acte acte = exiger_droit();
    try {
        // The day itself is kept: with "2031-04-05", an entry of the evening before goes and one
        // of that morning stays. An empty `avant` clears the whole trail.
        const std::int64_t n = db.execute("DELETE FROM " + du_journal(avant), avant.empty() ? Params{} : Params{avant});
        action("Purge du journal d'audit : %s entrée(s)%s", {n, avant.empty() ? "" : " antérieures au " + avant});
        return n;
    } catch (const std::exception& e) {
        action("Purge du journal d'audit impossible : %s", {e.what()}, {.echec = true});
        throw;
    }
}

}  // namespace purge_service
