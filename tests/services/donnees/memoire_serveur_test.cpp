/*
 * Checks the sentence that compares the size of a base with the memory its server keeps for data,
 * then both sizes as read from a MySQL server.
 */
#include "services/donnees/memoire_serveur.h"

#include "aide/base_de_test.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

TEST(MemoireServeur, une_base_plus_grande_que_la_memoire_se_dit) {
    constexpr std::int64_t MO = 1024 * 1024;
    EXPECT_EQ((MemoireServeur{.base = 128 * MO, .tampon = 128 * MO}.dire()),
              "Cette base occupe 128 Mo ; le serveur en garde jusqu'à 128 Mo en mémoire.");
    // 630 MB don't fit in 128, so the text also names the setting to raise, here to 1024M.
    EXPECT_THAT((MemoireServeur{.base = 630 * MO, .tampon = 128 * MO}.dire()), HasSubstr("innodb_buffer_pool_size = 1024M"));
}

TEST(MemoireServeur, le_serveur_dit_la_sienne) {
    for (const Moteur moteur : moteurs_presents()) {
        if (moteur != Moteur::MYSQL) continue;
        const BaseDeTest base(moteur, BaseDeTest::SOCIETE);
        const MemoireServeur memoire = memoire_serveur::lire(*base);
        EXPECT_GT(memoire.base, 1'000'000);
        EXPECT_GT(memoire.tampon, memoire.base);
    }
}
