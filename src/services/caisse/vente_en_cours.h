#pragma once
// The cart in front of the cashier, on the disk of the station: a power cut doesn't lose it. It goes with the sale, or when the
// cashier gives it up.

#include "services/caisse/tickets_attente.h"

#include <condition_variable>
#include <mutex>
#include <thread>

class VenteEnCours {
public:
    /// Of this session, which is open.
    VenteEnCours(DatabaseWorker& db, const Row& session);

    /// What the program was selling on this register when it stopped; nothing when that session has sold since. The office may
    /// have closed it meanwhile: the cart goes on in the next one.
    std::optional<tickets_attente::Rappel> interrompue(DatabaseWorker& db, const Value& caisse_id) const;
    /// The ticket that it was selling then, if the answer was lost and the sale stands. It is told once.
    std::optional<Row> vendue_avant_l_arret(DatabaseWorker& db, const Value& caisse_id);
    /// Written by a thread, so that no scan waits for the disk. An empty one is forgotten. `douteuse`: the number of a ticket
    /// that may stand, as its answer was lost.
    void garder(const Panier& panier, const std::string& client_code, const std::string& douteuse = {});
    /// The cart was sold.
    void vendue(std::int64_t ticket_id);
    /// The ticket of a sale whose answer was lost; nothing when the server never had it, or when the desk has cancelled it since.
    /// It is the last one sold from now on.
    std::optional<Row> retrouver(DatabaseWorker& db, const std::string& numero);

private:
    void ecrire(std::stop_token fin);

    std::string session_;  // names it among those of every base
    std::int64_t dernier_ = 0;
    std::string ecrit_;  // what the file holds, or will

    std::mutex verrou_;
    std::condition_variable_any arrivee_;
    std::optional<std::string> a_ecrire_;
    std::jthread fil_;  // the last one: it ends before what it reads
};
