#pragma once
// Sales at the till. Cashing in writes the ticket, takes the goods out of the stock, puts the cash into the drawer and, where the
// company invoices each sale, makes its invoice: all of it or nothing. The till, the desk and phones sell through here.
//
//     const Ticket ticket = tickets_service::encaisser(db, {.session_id = id, .lignes = panier, .paiements = {{"ESP", 10000}}});
//
// Both writers take numbers: outside any block. Refusals are ErreurMetier, and write nothing.

#include "services/caisse/prix_ticket.h"
#include "services/documents/refus_document.h"

struct Ticket {
    struct Paiement {
        std::string mode_code;
        double montant = 0;  // what was kept: the change is taken off
        std::string reference = {};
        std::string libelle = {}, type_paiement = {};  // of the mode

        bool est_especes() const { return type_paiement == "ESPECES"; }
    };

    Row entete;  // of `tickets_pos`, with `session_numero`, `session_statut` and `caisse_libelle`
    std::vector<LigneTicket> lignes = {};
    std::vector<Paiement> paiements = {};

    std::int64_t id() const { return entete.entier("id"); }
    std::string numero() const { return entete.texte("numero"); }
};

namespace tickets_service {

inline constexpr const char *VALIDE = "VALIDE", *ANNULE = "ANNULE";

struct Paiement {
    std::string mode_code;
    double montant = 0;  // what the client hands over: cash may be more than he owes
    std::string reference = {};
};
struct Vente {
    std::int64_t session_id = 0;
    Panier lignes;
    std::vector<Paiement> paiements;
    std::string client_code = {};
    std::string notes = {};
    std::string caissier_login = {};  // who sells, when he is not the user at work
    /// What the client was told to pay: another total, as a price has just changed, is refused.
    std::optional<double> annonce = {};
};
/// The depot, or a lot in it, holds less than the sale takes.
class StockInsuffisant : public ErreurMetier {
public:
    explicit StockInsuffisant(const ErreurMetier& e) : ErreurMetier(e) {}
};
/// The answer to a sale was lost, and the server can't be asked: it may stand under this number.
class VenteIncertaine : public ErreurBase {
public:
    VenteIncertaine(const ErreurBase& e, const std::string& numero) : ErreurBase(e), numero(numero) {}
    const std::string numero;
};
/// Throws a VenteIncertaine, too.
Ticket encaisser(DatabaseWorker& db, const Vente& vente);
/// Refuses what could not be sold now whatever is paid, so that nobody takes money for it.
void verifier(DatabaseWorker& db, std::int64_t session_id, std::string_view client_code,
              const std::vector<LigneCalculee>& lignes);

/// Why the depot can't serve these lines, ready to show; empty when it can. For who adds them: cashing in refuses them.
std::string manque(DatabaseWorker& db, const std::string& depot, const std::vector<LigneCalculee>& lignes);

/// Refuses a key that names none.
Ticket lire(DatabaseWorker& db, std::int64_t ticket_id);

/// What a ticket took out of the stock, rows of `mouvements_stock`: components instead of kits, one a lot.
std::vector<Row> sorties(DatabaseWorker& db, const std::string& numero);

/// Why a ticket can no longer be cancelled, ready to show; empty while it can. `ticket` is the header of one, or a row of the
/// list of tickets.
std::string motif_non_annulable(DatabaseWorker& db, const Row& ticket);
/// The goods come back where they were taken, and the cash leaves the drawer, which has to hold it; the ticket stays, and says
/// why.
Ticket annuler(DatabaseWorker& db, std::int64_t ticket_id, std::string_view motif, const Accord& accord = {});

/// Counter sales that no invoice carries, for the turnover: all zero while the point of sale is switched off. Never fails.
struct NonFacturees {
    std::int64_t nombre = 0;
    double total_ht = 0, total_taxes = 0, total_ttc = 0;  // without taxes: after discounts
};
struct Periode {
    std::string debut = {}, fin = {};  // both days included; empty: no bound
    std::string client = {};           // in the client's name
};
NonFacturees non_facturees(DatabaseWorker& db, const Periode& periode = {});
/// By month, "2026-12".
std::map<std::string, NonFacturees> non_facturees_par_mois(DatabaseWorker& db, const Periode& periode = {});

}  // namespace tickets_service
