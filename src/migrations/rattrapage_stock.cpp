/*
 * Repairs stock by rewriting rows of mouvements_stock, whose triggers move the stock in turn, and
 * by recounting what can be derived from documents and movements. rattraper_stock writes the
 * movements first and then counts what is reserved or on order. compter_lots stands apart: it
 * throws away the stock by lot and sums it again from all the movements that name a lot. Each of
 * the two entry points does its work within one block of the database.
 */
#include "migrations/rattrapage_stock.h"

#include "utils/journal.h"

#include <cmath>

namespace {

const Journal LOG("migrations.rattrapage_stock");

/// The number that triggers give to the movement of the line `l`.
constexpr const char* NUMERO = "l.document_numero || '/L' || l.id";

void ecrire_mouvements(DatabaseWorker& db, const std::string& depuis) {
    // An article may have been sold before its stock was followed: its old lines never moved anything.
    const Value derniere = db.fetch_scalar(std::string("SELECT MAX(l.id) FROM mouvements_stock m JOIN lignes_documents l ON"
                                                       " l.document_numero = m.document_numero AND m.numero = ") +
                                               NUMERO + " WHERE m.enregistre_le <= ?",
                                           {depuis});
    // Without a movement, the comparisons with `m` are null and only the first condition can
    // choose the line. A movement that exists but differs from its line is chosen whatever its
    // age.
    const auto manquants = db.fetch_all(
        "SELECT v.ligne_id, v.numero FROM view_mouvements_lignes v LEFT JOIN mouvements_stock m ON m.numero = v.numero"
        " WHERE (m.id IS NULL AND v.ligne_id > ?) OR m.quantite <> v.quantite OR m.article_code <> v.article_code"
        " OR m.depot_source_code <> v.depot_source_code OR m.depot_destination_code <> v.depot_destination_code"
        " ORDER BY v.ligne_id",
        {derniere.entier()});
    for (const Row& ligne : manquants) {
        // Removes nothing when the movement was missing. A wrong one has to go before the view is
        // read again, or the new row would be worked out with the old one still counted.
        db.delete_from("mouvements_stock", "numero = ?", {ligne["numero"]});
        // Each one finds the stock that the one before it left.
        if (auto mouvement = db.fetch_one("SELECT * FROM view_mouvements_lignes WHERE ligne_id = ?", {ligne["ligne_id"]})) {
            // The row is inserted column by column as the view gave it, and this column only
            // served to find it.
            mouvement->retirer("ligne_id");
            db.insert("mouvements_stock", *mouvement);
        }
    }
    const auto orphelins = db.fetch_all(
        std::string("SELECT m.id FROM mouvements_stock m JOIN entetes_documents e ON e.numero = m.document_numero"
                    " WHERE m.numero LIKE m.document_numero || '/L%' AND NOT EXISTS (SELECT 1 FROM lignes_documents l"
                    " WHERE l.document_numero = m.document_numero AND l.deleted = 0 AND m.numero = ") +
        NUMERO + ")");
    for (const Row& mouvement : orphelins) db.delete_from("mouvements_stock", "id = ?", {mouvement["id"]});
    LOG.avertir("Stock rattrapé : %s mouvement(s) écrit(s), %s retiré(s)", {manquants.size(), orphelins.size()});
}

void compter_attentes(DatabaseWorker& db) {
    // What is still to come for one article in one depot. With 10 ordered, 4 delivered and a
    // coefficient of 6, it is (10 - 4) * 6 = 36; a coefficient that is null or 0 counts as 1.
    const auto attendu = [&](const char* sens) {
        return "COALESCE((SELECT SUM((l.quantite_commandee - l.quantite_livree) * COALESCE(NULLIF(l.coefficient_stock, 0), 1))"
               " FROM lignes_documents l JOIN entetes_documents e ON e.numero = l.document_numero WHERE l.article_code ="
               " s.article_code AND l.depot_code = s.depot_code AND l.deleted = 0 AND l.quantite_commandee > l.quantite_livree"
               " AND e.impact_stock_reserve_ou_commande = 1 AND e.sens = '" +
               std::string(sens) + "'), 0)";
    };
    // The sums are those of a whole depot, so they belong on its row without a location. A row is
    // written only when a count is off by more than a millionth, which leaves mere rounding alone.
    for (const Row& s : db.fetch_all("SELECT s.id, s.quantite_reservee, s.quantite_commandee, " + attendu("VENTE") +
                                     " AS reservee, " + attendu("ACHAT") +
                                     " AS commandee FROM stocks s JOIN articles a ON a.code = s.article_code"
                                     " WHERE s.emplacement_code = '' AND a.suivi_stock = 1"
                                     " AND a.type_article NOT IN ('SERVICE', 'COMPOSE')"))
        if (std::abs(s.reel("reservee") - s.reel("quantite_reservee")) > 1e-6 ||
            std::abs(s.reel("commandee") - s.reel("quantite_commandee")) > 1e-6)
            db.update("stocks", {{"quantite_reservee", s["reservee"]}, {"quantite_commandee", s["commandee"]}}, "id = ?",
                      {s["id"]});
}

}  // namespace

void rattraper_stock(DatabaseWorker& db, const std::string& depuis) {
    db.bloc([&] {
        ecrire_mouvements(db, depuis);
        compter_attentes(db);
    });
}

void compter_lots(DatabaseWorker& db) {
    // With a document, what counts is how far the stock really moved: from 10 to 4 gives 6.
    constexpr const char* BASE =
        "CASE WHEN COALESCE(document_numero, '') = '' THEN quantite ELSE ABS(stock_apres - stock_avant) END";
    // Called once for each side, so a transfer counts twice. After 10 received in A and 4 sent
    // from A to B, A has 10 - 4 = 6 and B has 4.
    const auto mouvements = [&](const std::string& depot, const std::string& signe) {
        return "SELECT article_code, lot_numero, " + depot + " AS depot_code, " + signe + BASE +
               " AS quantite, date_mouvement FROM mouvements_stock WHERE lot_numero <> '' AND type_mouvement <> 'INVENTAIRE' "
               "AND " +
               depot + " IS NOT NULL";
    };
    db.bloc([&] {
        // Every movement changes its stock first: those of other stations wait for the end of this block.
        db.execute(
            "UPDATE stocks SET valeur_stock = valeur_stock WHERE article_code IN (SELECT l.article_code FROM lots_articles l)");
        db.execute("DELETE FROM stocks_lots");
        // Rounding comes before the test for zero: sums of decimals may leave a tiny remainder,
        // and a lot that is used up would keep a row.
        db.execute(
            "INSERT INTO stocks_lots (article_code, lot_numero, depot_code, quantite, date_dernier_mouvement)"
            " SELECT article_code, lot_numero, depot_code, ROUND(SUM(quantite), 6), MAX(date_mouvement) FROM (" +
            mouvements("depot_destination_code", "") + " UNION ALL " + mouvements("depot_source_code", "-") +
            ") m GROUP BY article_code, lot_numero, depot_code HAVING ROUND(SUM(quantite), 6) <> 0");
    });
}
