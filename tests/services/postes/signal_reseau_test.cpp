/*
 * Sends datagrams over the loopback address to a SignalReseau that hears its own port, to check
 * that foreign texts do not wake it, that a_recu reports a signal once, and that listening stops
 * quickly and can start again.
 */
#include "services/postes/signal_reseau.h"

#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;

TEST(SignalReseauTest, reveille_une_fois_ceux_qui_ecoutent) {
    const auto port = static_cast<std::uint16_t>(20000 + std::random_device{}() % 12000);
    SignalReseau signal(port, {"127.0.0.1"});
    // Delivery takes a moment, so this polls for about ten seconds at most.
    const auto attendre = [&] {
        for (int i = 0; i < 1000; ++i, std::this_thread::sleep_for(10ms))
            if (signal.a_recu()) return true;
        return false;
    };
    ASSERT_TRUE(signal.ecouter());
    EXPECT_TRUE(signal.ecouter());
    for (const char* etranger : {"VERNALIS-SIGNAL-12", "VERNALIS-SIGNAL-", ""})
        reseau::Udp().envoyer("127.0.0.1", port, etranger);
    EXPECT_FALSE(signal.a_recu());
    EXPECT_TRUE(signal.emettre());
    EXPECT_TRUE(attendre());
    EXPECT_FALSE(signal.a_recu());

    // The window closes at once: a busy machine may be late, not each time.
    std::chrono::steady_clock::duration attente = 1min;
    for (int essai = 0; essai < 5; ++essai) {
        const auto debut = std::chrono::steady_clock::now();
        signal.arreter();
        // Keeps the shortest of five stops, so one slow round does not fail the test.
        attente = std::min(attente, std::chrono::steady_clock::now() - debut);
        EXPECT_FALSE(signal.a_l_ecoute());
        EXPECT_TRUE(signal.ecouter());
    }
    EXPECT_LT(attente, 500ms);
}
