#pragma once
// Work that is done beside the connections, on so many threads. Of each phone one piece is done at a time, and the next one is of
// whom was served longest ago: who asks without end waits for himself.
//
//     if (auto reponse = co_await guichet.faire(telephone, [&] { return prise.is_open(); }, [&] { return traiter(requete); })) …
//
// It lives on the thread of the connections, and before what runs them.

#include <atomic>
#include <boost/asio/awaitable.hpp>
#include <boost/asio/co_spawn.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/redirect_error.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/this_coro.hpp>
#include <boost/asio/thread_pool.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <list>
#include <map>
#include <optional>
#include <set>
#include <string>

class Guichet {
public:
    explicit Guichet(std::size_t fils) : fils_(fils), libres_(fils) {}

    /// What `travail` gives; nothing when `est_la` says, at its turn, that nobody waits for it any more.
    template <typename Presence, typename Travail>
    boost::asio::awaitable<std::optional<std::invoke_result_t<Travail>>> faire(std::string qui, Presence est_la,
                                                                               Travail travail) {
        const Compte compte(occupes_);
        const Place place = co_await attendre(std::move(qui));
        if (!est_la()) co_return std::nullopt;
        const auto faire = [&]() -> boost::asio::awaitable<std::invoke_result_t<Travail>> { co_return travail(); };
        co_return co_await boost::asio::co_spawn(fils_, faire, boost::asio::use_awaitable);
    }

    /// Done when a thread has nothing else to do, for nobody.
    template <typename Travail>
    void confier(Travail travail) {
        boost::asio::post(fils_, std::move(travail));
    }

    /// Something waits or is being done. From any thread.
    bool occupe() const { return occupes_ > 0; }
    /// Calls nobody any more: the connections are about to end, wherever they stand.
    void fermer() { ferme_ = true; }

private:
    struct Compte {
        explicit Compte(std::atomic<int>& compte) : compte(compte) { ++compte; }
        ~Compte() { --compte; }
        Compte(const Compte&) = delete;
        Compte& operator=(const Compte&) = delete;
        std::atomic<int>& compte;
    };
    /// Of who is being served.
    class Place {
    public:
        Place(Guichet& guichet, std::string qui) : guichet_(&guichet), qui_(std::move(qui)) {}
        Place(Place&& autre) noexcept : guichet_(std::exchange(autre.guichet_, nullptr)), qui_(std::move(autre.qui_)) {}
        ~Place() {
            if (guichet_) guichet_->liberer(qui_);
        }

    private:
        Guichet* guichet_;
        std::string qui_;
    };
    struct Attente {
        const std::string& qui;
        boost::asio::steady_timer& appel;
        bool appelee = false;
    };

    boost::asio::awaitable<Place> attendre(std::string qui) {
        if (!libres_ || servis_.contains(qui)) {
            boost::asio::steady_timer appel(co_await boost::asio::this_coro::executor,
                                            boost::asio::steady_timer::time_point::max());
            Attente attente{qui, appel};
            attentes_.push_back(&attente);
            boost::system::error_code appelee;
            co_await appel.async_wait(boost::asio::redirect_error(boost::asio::use_awaitable, appelee));
            attentes_.remove(&attente);
        } else {
            prendre(qui);
        }
        co_return Place(*this, std::move(qui));
    }
    void prendre(const std::string& qui) {
        --libres_;
        servis_.insert(qui);
        tours_[qui] = ++tour_;
    }
    void liberer(const std::string& qui) {
        if (ferme_) return;
        ++libres_;
        servis_.erase(qui);
        Attente* suivante = nullptr;
        std::uint64_t depuis = 0;
        for (Attente* a : attentes_) {
            if (a->appelee || servis_.contains(a->qui)) continue;
            const auto tour = tours_.find(a->qui);
            const std::uint64_t sien = tour == tours_.end() ? 0 : tour->second;
            if (!suivante || sien < depuis) suivante = a, depuis = sien;
        }
        if (!suivante) {
            if (attentes_.empty()) tours_.clear();
            return;
        }
        suivante->appelee = true;
        prendre(suivante->qui);
        suivante->appel.cancel();
    }

    std::atomic<int> occupes_ = 0;
    boost::asio::thread_pool fils_;
    std::size_t libres_;
    std::set<std::string> servis_;
    std::list<Attente*> attentes_;                // in the order in which they came
    std::map<std::string, std::uint64_t> tours_;  // when each was served last
    std::uint64_t tour_ = 0;
    std::atomic<bool> ferme_ = false;
};
