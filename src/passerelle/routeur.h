#pragma once
// The table of routes under /api/v1/: who may ask, and what answers. It knows nothing of HTTP, and is given one request at a
// time: who reads beside others has a router and a connection of his own.

#include "db/database_worker.h"
#include "passerelle/requete.h"

#include <chrono>

class Routeur {
public:
    /// `db` is the gateway's own.
    explicit Routeur(DatabaseWorker& db) : db_(db) {}

    /// Never fails: whatever goes wrong is an answer too.
    Reponse traiter(const Requete& requete);

    static Voie voie(const Requete& requete);

    /// Before the body of a request is read: what its phone is refused with, nothing when it is paired.
    std::optional<Reponse> refuser_appareil(const Requete& tete);

    /// For everybody, without a token: the base is asked once a second at most.
    const Json& sante();

    /// Failed pairings that an address may have in ten minutes.
    static constexpr std::size_t ESSAIS_MAX = 10;
    static constexpr std::chrono::minutes FENETRE_ESSAIS{10};

private:
    Reponse router(const Requete& requete);
    template <typename Fonction>
    Reponse limiter(const std::string& ip, Fonction&& essai);

    /// Once a day, on a gateway that runs for months too.
    void purger();

    DatabaseWorker& db_;
    std::chrono::steady_clock::time_point purge_ = std::chrono::steady_clock::now();    // the gateway did it as it started
    std::map<std::string, std::vector<std::chrono::steady_clock::time_point>> echecs_;  // by address
    Json sante_;
    std::chrono::steady_clock::time_point sante_lue_;
};
