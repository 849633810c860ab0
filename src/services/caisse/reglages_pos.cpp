/*
 * Reads how the till is set and judges a setting before it is kept. lire() prefers defaults to an
 * error, while motif() explains in words what is wrong and returns an empty text when nothing is.
 */
#include "services/caisse/reglages_pos.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "services/societe/modules_optionnels.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace reglages_pos {

static bool est_mode(std::string_view mode) {
    return mode == TICKET || mode == FACTURE || mode == RECAP;
}

Reglages lire(DatabaseWorker& db) {
    return sans_echec("caisse.reglages_pos", Reglages(), [&] {
        const Row options = modules_optionnels::options_base(db);
        const std::string mode = options.texte("pos_mode_facturation");
        // Filled by position, in the order of the fields of Reglages. An unknown mode becomes
        // TICKET.
        return Reglages{est_mode(mode) ? mode : TICKET, std::string(rogner(options.texte("pos_client_comptoir_code"))),
                        options.vrai("pos_mdp_caissier"), options.vrai("pos_cumul_origine")};
    });
}

std::string mode_facturation(DatabaseWorker& db) {
    // The stored mode is ignored while invoicing is closed, and applies again once it opens.
    return modules_optionnels::facturation_ouverte(db) ? lire(db).mode : TICKET;
}

std::string motif(DatabaseWorker& db, std::string_view mode, std::string_view client_comptoir) {
    const auto code = rogner(client_comptoir);
    if (!est_mode(mode)) return tr("Mode de facturation du point de vente inconnu.");
    // A code given is checked in each mode, even in TICKET where it may stay empty.
    if (!code.empty() && !db.table("clients").where("code", "=", code).exists())
        return tr("Le client comptoir « {code} » n'existe pas.", {{"code", code}});
    if (mode != TICKET && code.empty())
        return tr(
            "Ce mode facture toutes les ventes du point de vente : choisissez le client comptoir, qui portera les factures "
            "des ventes sans client.");
    return {};
}

}  // namespace reglages_pos
