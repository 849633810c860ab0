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
    for (const char* sql :
         {"SELECT * FROM entetes_documents WHERE deleted = 0", "select numero\nfrom entetes_documents where date_document>=?",
          "SELECT * FROM entetes_documents e WHERE e.type_document = ? AND date_document BETWEEN ? AND ?",
          "SELECT numero, 'LIMIT 1' FROM reglements -- ?"})
        EXPECT_TRUE(refusee(sql)) << sql;
    for (const char* sql : {"SELECT * FROM entetes_documents WHERE tiers_id = ? AND date_document >= ?",
                            "SELECT * FROM entetes_documents WHERE date_document > ? LIMIT 50",
                            "SELECT COUNT(*) FROM entetes_documents WHERE date_document > ?", "SELECT * FROM depots",
                            "SELECT * FROM entetes_documents WHERE numero IN (?, ?)"})
        EXPECT_FALSE(refusee(sql)) << sql;
}
