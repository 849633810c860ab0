#pragma once
// A user at work on a paired phone: how he comes in, what each request knows of him, and how a write is done once however often
// the phone sends it.

#include "base/erreurs.h"
#include "passerelle/requete.h"
#include "services/droits/rbac.h"

#include <chrono>
#include <functional>

/// What an authenticated request knows of itself. `rbac()` answers for its user as long as it lasts.
struct Contexte {
    Row appareil;     // of `api_appareils`
    Row session;      // of `api_sessions`
    Row utilisateur;  // of `utilisateurs`
    bool distant = false;

    /// Who holds the documents that the phone opens.
    std::string presence_id() const { return session.texte("presence_id"); }
};

namespace sessions {

inline constexpr std::chrono::hours DUREE{1};  // of a session token
inline constexpr std::chrono::days DUREE_RAFRAICHISSEMENT{30};
inline constexpr std::chrono::days CONSERVATION_REQUETES{30};
inline constexpr std::int64_t REQUETES_GARDEES = 1000;
inline constexpr std::chrono::seconds RYTHME_CONTACTS{30};
inline constexpr int ECHECS_PERMIS = 5;                      // of a phone in a day, before it has to wait
inline constexpr std::chrono::minutes PREMIERE_ATTENTE{10};  // twice as long after each further one
inline constexpr std::int64_t CONNEXIONS_PERMISES = 20;      // of a phone in as many minutes

// Tokens are random and kept as digests.
std::string nouveau_jeton();
std::string condense(std::string_view texte);
/// A moment of the base, so much later or earlier.
std::string decaler(std::string_view instant, std::chrono::seconds duree);

/// With the login and password of the desk, and the right to come in by this way. The phone's former session ends. Wrong
/// passwords close the phone, longer each time, and never the account: whoever found a phone would throw everybody out of his
/// work.
Json ouvrir(DatabaseWorker& db, const Row& appareil, std::string_view login, std::string_view mot_de_passe, std::string_view ip,
            bool distant);
/// New tokens for the old refresh token, which served once.
Json rafraichir(DatabaseWorker& db, const Row& appareil, std::string_view jeton, std::string_view ip, bool distant);
/// Ends a session, a row of `api_sessions`: its documents are free again.
void fermer(DatabaseWorker& db, const Row& session);

/// Who sends a request. His rights are read into `droits` each time, so that one withdrawn at the desk is gone at once.
Contexte authentifier(DatabaseWorker& db, const Row& appareil, std::string_view jeton, std::string_view ip, bool distant,
                      RbacSession& droits);

/// Does a write once for each identifier that a phone gives, and answers what it answered then. The answer is written with the
/// work: what was refused, failed or was cut in the middle has left nothing, and can be sent again.
Json une_fois(DatabaseWorker& db, const Contexte& contexte, const Json& id_requete, std::string_view route,
              const std::function<Json()>& travail);

}  // namespace sessions
