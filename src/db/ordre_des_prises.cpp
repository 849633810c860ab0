#include "db/ordre_des_prises.h"

#include "db/requete_analysee.h"
#include "db/script_sql.h"

#include <algorithm>
#include <stdexcept>

[[maybe_unused]] static constexpr std::string_view TIROIR[] = {"caisses", "sessions_caisse"},
                                                   SUITE[] = {"entetes_documents", "stocks", "modes_paiement"},
                                                   BOUGENT_LE_STOCK[] = {"lignes_documents", "mouvements_stock"};  // by triggers

void OrdreDesPrises::prendre([[maybe_unused]] std::string_view table) {
#ifndef NDEBUG
    table = table.substr(0, table.find(' '));  // "stocks FORCE INDEX …"
    suite_ = suite_ || std::ranges::count(SUITE, table);
    if (!std::ranges::count(TIROIR, table)) return;
    if (suite_ && !tiroir_)
        throw std::logic_error("A block asks for rows of " + std::string(table) +
                               " with documents, goods or wallets in hand: the drawer comes first (db/ordre_des_prises.h)");
    tiroir_ = true;
#endif
}

void OrdreDesPrises::ecrire([[maybe_unused]] std::string_view sql) {
#ifndef NDEBUG
    if (tiroir_ || !script_sql::change_des_lignes(sql)) return;
    const std::string table = table_ecrite(sql);
    if (std::ranges::count(BOUGENT_LE_STOCK, table))
        suite_ = true;
    else if (!sql.starts_with("INSERT"))  // nobody waits for a new row
        prendre(table);
#endif
}
