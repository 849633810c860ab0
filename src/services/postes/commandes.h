#pragma once
// Orders of an administrator to the program of another station: stop, or stop and start again, before a backup for
// instance. The order waits in the base; the program that it names finds it, shows its message with a countdown, and
// obeys by itself. A station that is frozen or cut off does nothing, and its order goes with its presence.

#include "db/database_worker.h"

#include <chrono>

namespace commandes {

enum Action { ARRETER, REDEMARRER };
/// "Arrêt", "Redémarrage".
std::string libelle(Action action);
/// As the table stores it.
Action lire_action(const Row& commande);

constexpr std::size_t LONGUEUR_MESSAGE = 500;
constexpr std::chrono::seconds DELAI_DEFAUT{60}, DELAI_MIN{10}, DELAI_MAX{900};

/// Why an order is not given, ready to show.
class CommandeRefusee : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

/// Orders the program that `session_id` names; a delay out of bounds is brought back into them. For administrators
/// only. Gives the key of the order.
std::int64_t ordonner(DatabaseWorker& db, const std::string& session_id, Action action, std::string_view message,
                      std::chrono::seconds delai = DELAI_DEFAUT);
/// All orders, by session.
std::map<std::string, Row> en_cours(DatabaseWorker& db);

// At the station that obeys: it looks, takes the order so that it shows once, and deletes it when it leaves.
std::optional<Row> en_attente(DatabaseWorker& db);
void prendre(DatabaseWorker& db, const Row& commande);
void terminer(DatabaseWorker& db);
/// Deletes the orders to programs that are gone, and gives their number.
std::int64_t purger(DatabaseWorker& db);

/// What starts this program again, with these arguments.
std::vector<std::string> commande_relance(const std::vector<std::string>& arguments);

}  // namespace commandes
