#include "services/maj/retour.h"

#include "config/produit.h"
#include "migrations/schema.h"
#include "services/maj/maj_programmes.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace retour {

static const Journal LOG("services.maj.retour");

std::string version() {
    const auto avant = maj::precedente();
    return avant ? avant->version : "";
}

void revenir(DatabaseWorker* db) {
    const auto avant = maj::precedente();
    if (!avant) throw ErreurMetier(tr("La version précédente n'est plus sur ce poste."));
    const bool a_rendre = db && version_base(*db) == SCHEMA_VERSION && avant->schema != SCHEMA_VERSION;
    if (a_rendre) rendre_schema(*db, avant->schema);
    try {
        maj::revenir(*maj::executable());
    } catch (...) {
        if (a_rendre) sans_echec("services.maj.retour", [&] { rendre_schema(*db, SCHEMA_VERSION); });
        throw;
    }
    maj::abandonner(APP_VERSION);
    LOG.avertir("Retour de la version %s à la version %s", {APP_VERSION, avant->version});
}

std::string nouvelle() {
    const std::string abandonnee = maj::abandonnee_a_dire();
    if (abandonnee.empty()) return {};
    return tr("{produit} est revenu à la version {ici}. La version {abandonnee} ne sera plus proposée d'elle-même.",
              {{"produit", produit::actuel().nom}, {"ici", APP_VERSION}, {"abandonnee", abandonnee}});
}

}  // namespace retour
