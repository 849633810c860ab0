#pragma once
// Carts set aside, to serve somebody else meanwhile. They belong to the session of a register, and go when it is paused or
// closed. Refusals are ErreurMetier.

#include "services/caisse/prix_ticket.h"

namespace tickets_attente {

struct Depot {
    std::int64_t session_id = 0;
    Panier panier;
    std::string client_code = {};
    std::string libelle = {};  // else the client's name, else "Ticket de 14:05"
    std::string caissier_login = {};
};
/// Refuses what could not be sold, but for the stock. Gives the key of the cart.
std::int64_t mettre(DatabaseWorker& db, const Depot& depot);

struct Attente {
    std::int64_t id = 0;
    std::string libelle, client_code;
    std::int64_t nb_lignes = 0;
    double total_ttc = 0;
    std::string caissier_login, date_creation;
};
/// Those of a session, the oldest first.
std::vector<Attente> lister(DatabaseWorker& db, std::int64_t session_id);
std::int64_t nombre(DatabaseWorker& db, std::int64_t session_id);

struct Rappel {
    Panier panier;
    std::string client_code, libelle;
};
/// What the cart holds, which stays there: who takes it back builds its prices first, so that a client who was blocked meanwhile
/// loses no cart.
Rappel lire(DatabaseWorker& db, std::int64_t attente_id, std::int64_t session_id);
/// Takes the cart back: of two stations, one gets it. Its prices are then computed anew.
Rappel rappeler(DatabaseWorker& db, std::int64_t attente_id, std::int64_t session_id);
/// Nothing happens when it is gone already.
void supprimer(DatabaseWorker& db, std::int64_t attente_id);

/// A cart as text, and back: a damaged one is empty.
std::string ecrire(const Panier& panier);
Panier relire(std::string_view contenu);

/// Those of a session that ends, in its block.
std::int64_t purger(DatabaseWorker& db, std::int64_t session_id);
/// What the former sessions of a register left goes on in this one, in the block that opens it.
void reprendre(DatabaseWorker& db, const Value& caisse_id, const Value& session_id);

}  // namespace tickets_attente
