/*
 * Plays a cashier who makes one random operation per turn at the first till of a base. Each turn
 * asks for the till's session, then draws among selling, parking or recalling a basket,
 * cancelling, invoicing, adding cash and closing; recalled baskets are sold through the same path
 * as new ones. The draws come from one seeded generator, so the same seed over the same data makes
 * the same choices.
 */
#include "db/query_builder.h"
#include "postes/vendeur.h"
#include "services/caisse/factures_tickets.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/rapport_caisse.h"
#include "services/caisse/tickets_attente.h"
#include "services/caisse/tickets_service.h"
#include "services/reglements/tresorerie_service.h"

#include <random>

namespace {

class Caissier {
public:
    Caissier(DatabaseWorker& db, unsigned graine)
        : db_(db),
          hasard_(graine),
          caisse_(db.fetch_scalar("SELECT MIN(id) FROM caisses").entier()) {}

    void travailler() {
        // Asked for at each turn, since an earlier one may have closed the session.
        const std::int64_t session = poste_de_vente::ouvrir(db_, caisse_).entier("id");
        // Draws 0 to 13: cancelling has two chances in 14, and 8 to 13 fall to the default, so a
        // sale has six.
        switch (entier(14)) {
            case 0: return void(tickets_attente::mettre(db_, {.session_id = session, .panier = panier()}));
            case 1: return rappeler(session);
            case 2:
            case 3: return void(tickets_service::annuler(db_, un_ticket(), "Au hasard"));
            case 4: return void(factures_tickets::facturer(db_, {un_ticket(), un_ticket()}));
            case 5: return void(sessions_caisse::fermer(db_, session, {.especes = 1000.0 * entier(9)}));
            case 6: return cloturer(session);
            case 7: return void(tresorerie_service::apport(db_, "ESP", 100));
            default: return vendre(session, panier());
        }
    }

private:
    int entier(int n) { return std::uniform_int_distribution(0, n - 1)(hasard_); }
    Panier panier() {
        const char* const articles[] = {"RIZ", "SEL", "LAIT", "COFFRET", "LAMPE"};
        Panier panier;
        // One to four lines of 1 to 3 units; an article may come twice.
        for (int n = 1 + entier(4); n > 0; --n) panier.push_back({articles[entier(5)], 1.0 + entier(3)});
        return panier;
    }
    /// One of the latest, so that stations meet.
    std::int64_t un_ticket() {
        const auto tickets = db_.fetch_all("SELECT id FROM tickets_pos ORDER BY id DESC", {}, {8, {}});
        // Without tickets, 0 goes to the service as the id.
        return tickets.empty() ? 0 : tickets[entier(static_cast<int>(tickets.size()))].entier("id");
    }
    void vendre(std::int64_t session, const Panier& panier) {
        tickets_service::encaisser(db_, {.session_id = session,
                                         .lignes = panier,
                                         .paiements = {{"CB", 100}, {"ESP", 1e6}},
                                         .client_code = entier(2) ? "BINTA" : ""});
    }
    void rappeler(std::int64_t session) {
        if (const auto attentes = tickets_attente::lister(db_, session); !attentes.empty())
            vendre(session, tickets_attente::rappeler(db_, attentes.front().id, session).panier);
    }
    void cloturer(std::int64_t session) {
        sessions_caisse::cloturer(db_, session);
        rapport_caisse::rapport(db_, session);
    }

    DatabaseWorker& db_;
    std::mt19937 hasard_;
    const std::int64_t caisse_;
};

}  // namespace

void encaisser_sans_arret(DatabaseWorker& db, unsigned graine) {
    Caissier caissier(db, graine);
    sans_arret(db, [&] { caissier.travailler(); });
}
