#pragma once
// The phones of a company. An administrator prepares one at the desk with a code that serves once; the phone presents it, and
// gets a token that it sends with each request. A phone that is revoked hears so, and forgets what it had copied.
//
// Refusals are ErreurMetier, with the code and status that the phone gets. Codes and tokens are kept as digests: nobody can read
// them back.

#include "base/erreurs.h"
#include "db/database_worker.h"

#include <chrono>

namespace appareils {

inline constexpr const char *LAN = "LAN", *DISTANT = "DISTANT";  // `mode_acces`
// `statut`. One that was deleted is in no list: it keeps its requests for as long as they may come again.
inline constexpr const char *EN_ATTENTE = "EN_ATTENTE", *ACTIF = "ACTIF", *REVOQUE = "REVOQUE", *SUPPRIME = "SUPPRIME";
inline constexpr std::chrono::minutes DUREE_CODE{10};

// At the desk, for administrators ---------------------------------------------------------------------------------

struct Appairage {
    std::int64_t appareil_id = 0;
    std::string code;  // as people read it: "ABCD-EFGH"; it exists here alone
    std::string expire_le, mode;
};
Appairage preparer(DatabaseWorker& db, std::string_view mode = LAN, std::int64_t caisse_id = 0);
/// It loses its sessions, the documents that it held, and its way in.
void revoquer(DatabaseWorker& db, std::int64_t id);
/// One that is revoked, or was never paired.
void supprimer(DatabaseWorker& db, std::int64_t id);
/// The register of its sales; 0 for none.
void fixer_caisse(DatabaseWorker& db, std::int64_t id, std::int64_t caisse_id);

/// The latest first, each with `utilisateur`, the login of its last session, and `en_ligne`.
std::vector<Row> tous(DatabaseWorker& db);

/// What phones sent and an administrator has still to look at, ready to show; empty for anybody else, and when nothing waits.
std::string a_traiter(DatabaseWorker& db);

// For the gateway ---------------------------------------------------------------------------------------------------

struct Appaire {
    std::int64_t appareil_id = 0;
    std::string jeton, mode, societe;
};
/// Turns a code into a phone, whatever the case, blanks and dashes of the code.
Appaire appairer(DatabaseWorker& db, std::string_view code, std::string_view nom, std::string_view plateforme,
                 std::string_view ip);
/// The row of the phone that has this token.
Row par_jeton(DatabaseWorker& db, std::string_view jeton);
/// Clears away codes that nobody used, sessions that can't go on, and requests of a month ago.
void purger(DatabaseWorker& db);

/// "ABCD-EFGH", and without what people add when they type it.
std::string afficher_code(std::string_view code);
std::string normaliser_code(std::string_view code);

/// The name of the company; empty when it has none.
std::string nom_societe(DatabaseWorker& db);

}  // namespace appareils
