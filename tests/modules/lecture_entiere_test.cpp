/*
 * Hands SQL texts to lecture_entiere::refuser and sorts them by whether it throws
 * std::logic_error. The first list holds reads that nothing narrows enough, such as a date range
 * or a status. The second holds reads that pass, because of an equality on a number or a client, a
 * LIMIT, a total, or a table like depots. The check is expected in debug builds, so the test skips
 * itself when NDEBUG is defined.
 */
#include "db/lecture_entiere.h"

#include "modules/modeles.h"

#include <gtest/gtest.h>
#include <thread>

TEST(LectureEntiere, se_reconnait_a_ce_qui_n_en_choisit_que_peu) {
#ifdef NDEBUG
    GTEST_SKIP() << "only a debug build looks";
#endif
    const auto refusee = [](const char* sql) {
        bool refusee = false;
        // surveiller and refuser run in the same new thread for each statement. The join comes
        // before the return, since the thread writes to a local variable by reference.
        std::thread([&] {
            lecture_entiere::surveiller();
            try {
                lecture_entiere::refuser(sql);
            } catch (const std::logic_error&) {
                refusee = true;
            }
        }).join();
        return refusee;
    };
    // A LIMIT inside quotes and a ? after -- count for nothing, and one half of a UNION is enough
    // to refuse the whole.
    for (const char* sql :
         {"SELECT * FROM entetes_documents WHERE deleted = 0", "select numero\nfrom entetes_documents where date_document>=?",
          "SELECT * FROM entetes_documents e WHERE e.type_document = ? AND date_document BETWEEN ? AND ?",
          "SELECT numero, 'LIMIT 1' FROM reglements -- ?", "SELECT * FROM tickets_pos WHERE date_ticket >= CAST(? AS DATE)",
          "SELECT * FROM entetes_documents WHERE ? <= date(date_document) AND numero != ? ORDER BY numero",
          "SELECT * FROM entetes_documents WHERE statut IN (?, ?)", "SELECT * FROM tickets_pos WHERE date_ticket LIKE ?",
          "SELECT id FROM depots UNION ALL SELECT id FROM tickets_pos",
          "SELECT * FROM (SELECT * FROM entetes_documents) e ORDER BY numero",
          "SELECT numero, (SELECT SUM(montant) FROM lignes l WHERE l.entete_id = e.id AND l.code = ?) FROM entetes_documents e"})
        EXPECT_TRUE(refusee(sql)) << sql;
    // Here both halves of the UNION have their own numero, and an outer equality narrows the inner
    // SELECT.
    for (const char* sql :
         {"SELECT * FROM entetes_documents WHERE tiers_id = ? AND date_document >= ?",
          "SELECT * FROM entetes_documents WHERE date_document > ? LIMIT 50",
          "SELECT COUNT(*) FROM entetes_documents WHERE date_document > ?", "SELECT AVG(total_ttc) FROM entetes_documents",
          "SELECT * FROM (SELECT * FROM entetes_documents) e WHERE e.numero = ?", "SELECT * FROM depots",
          "SELECT id FROM entetes_documents WHERE numero = ? UNION SELECT id FROM tickets_pos WHERE numero = ?",
          "SELECT total FROM (SELECT tiers_id, SUM(total_ttc) AS total FROM entetes_documents GROUP BY tiers_id) t",
          "SELECT * FROM entetes_documents WHERE numero IN (?, ?)", "SELECT COALESCE(SUM(total_ttc), 0) FROM entetes_documents",
          "SELECT * FROM entetes_documents WHERE id IN (SELECT value FROM json_each(?)) AND date_document > ?"})
        EXPECT_FALSE(refusee(sql)) << sql;
}
