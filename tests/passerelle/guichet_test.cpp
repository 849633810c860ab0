/*
 * Queues work for several askers in a Guichet and checks the order in which it is done. Each
 * request is a coroutine that awaits faire with a name, a test of whether the asker is still
 * there, and the work.
 */
#include "passerelle/guichet.h"

#include <gmock/gmock.h>
#include <boost/asio/detached.hpp>
#include <boost/asio/io_context.hpp>

TEST(Guichet, sert_chacun_a_son_tour_et_laisse_qui_est_parti) {
    Guichet guichet(1);
    boost::asio::io_context contexte;
    std::vector<std::string> servis;  // by one thread
    const auto demander = [&](std::string qui, const char* quoi, bool la) -> boost::asio::awaitable<void> {
        co_await guichet.faire(
            std::move(qui), [la] { return la; },
            [&servis, quoi] {
                servis.emplace_back(quoi);
                return true;
            });
    };
    for (const auto& [qui, quoi, la] : {std::tuple("avide", "a1", true),
                                        {"avide", "a2", true},
                                        {"avide", "a3", true},
                                        {"koffi", "k1", true},
                                        {"parti", "p1", false},
                                        {"koffi", "k2", true}})
        boost::asio::co_spawn(contexte, demander(qui, quoi, la), boost::asio::detached);
    contexte.run();
    // avide asked three times first, yet k1 comes between a1 and a2: the turn goes from one asker
    // to the next, not by arrival. p1 is passed over, as its asker is no longer there.
    EXPECT_THAT(servis, testing::ElementsAre("a1", "k1", "a2", "k2", "a3"));
    EXPECT_FALSE(guichet.occupe());
}
