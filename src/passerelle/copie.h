#pragma once
// What a phone keeps of the base to work without it: reference tables, sent page by page, whole or since a moment; what its user
// may do; and who answers at all. The stock is asked for when it is wanted, and never copied.

#include "passerelle/sessions.h"

namespace copie {

inline constexpr int VERSION_API = 1, VERSION_PROTOCOLE = 2;
inline constexpr std::int64_t TAILLE_MAX = 500;  // rows of a page, codes of a question

/// For everybody, without a token.
Json sante(DatabaseWorker& db);
Json capacites(DatabaseWorker& db, const Contexte& contexte);

struct Demande {
    std::string table;           // as phones call it: "clients", "taxes"
    std::string modifie_depuis;  // all, when empty
    std::int64_t page = 1, taille = TAILLE_MAX;
};
Json page(DatabaseWorker& db, const Demande& demande);
/// A row of `articles`, `clients` or `fournisseurs` as the copy keeps it.
Json ligne(std::string_view table, const Row& fiche);

/// All articles of the depot, when no code is given.
Json stock(DatabaseWorker& db, const std::string& depot_code, const std::vector<std::string>& articles);

}  // namespace copie
