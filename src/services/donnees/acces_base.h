#pragma once
// Opening a base that somebody named, in a configuration, a data file or a form. What fails says why, and what to check.
//
// The password of a server is asked once on a station: it is then remembered under the key of the connection.

#include "db/configuration.h"

/// The server wants a password that this station does not know, or refuses the one it has. Another one may open the base:
/// put it into `connexion.params` and try again.
class MotDePasseRequis : public ErreurMetier {
public:
    MotDePasseRequis(const std::string& message, Connexion connexion) : ErreurMetier(message), connexion(std::move(connexion)) {}
    Connexion connexion;
};

namespace acces_base {

/// Opens the base as it is. Throws MotDePasseRequis, or an ErreurMetier that nothing typed here would mend.
std::unique_ptr<DatabaseWorker> ouvrir(Connexion connexion);

/// The server says it in English, and names no remedy.
std::string expliquer_mysql(const Connexion& connexion, const std::exception& erreur);

/// The base of a company, to work on: refused when it is damaged, or none of this program. A foreign file is left as it was.
/// Damage is looked for at length, some seconds, in a file that this station doesn't know, or that its user has chosen among
/// others: he may have reasons to. The one of every morning gets a moment.
std::unique_ptr<DatabaseWorker> ouvrir_societe(const Connexion& connexion, bool choisie = false);

}  // namespace acces_base
