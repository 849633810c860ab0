/*
 * Takes this station back to the former version, and has the message that tells of it. revenir
 * first gives the base the schema of the former version, then exchanges the programs, and tries to
 * restore the schema if that exchange fails. Only after success is the running version noted as
 * given up, which nouvelle reports later.
 */
#include "services/maj/retour.h"

#include "base/textes.h"
#include "config/produit.h"
#include "migrations/schema.h"
#include "services/maj/maj_programmes.h"
#include "services/postes/presence.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <algorithm>

namespace retour {

static const Journal LOG("services.maj.retour");

std::string version() {
    const auto avant = maj::precedente();
    return avant ? avant->version : "";
}

/// Other computers at work with this version, which would go on by rules that the base has no more.
static bool d_autres_en_ont_besoin(DatabaseWorker& db) {
    // A row counts only while its session is alive, so one left by a crashed program doesn't block
    // the way back.
    const auto vivantes = postes::sessions_vivantes(db);
    return std::ranges::any_of(postes::postes_connectes(db), [&](const Row& p) {
        return p["version_logiciel"] == Value(APP_VERSION) &&
               p["poste"] != Value(premiers_caracteres(reseau::nom_machine(), 100)) && vivantes.contains(p.texte("session_id"));
    });
}

void revenir(DatabaseWorker* db) {
    const auto avant = maj::precedente();
    if (!avant) throw ErreurMetier(tr("La version précédente n'est plus sur ce poste."));
    // The base changes only when it stands at this version's schema and the former version needs
    // another; without a db, the programs alone go back.
    const bool a_rendre = db && version_base(*db) == SCHEMA_VERSION && avant->schema != SCHEMA_VERSION;
    if (a_rendre && d_autres_en_ont_besoin(*db))
        throw ErreurMetier(
            tr("D'autres postes travaillent sur cette base avec la version {version} : fermez-y le logiciel, revenez-y "
               "ensuite à la version précédente.",
               {{"version", APP_VERSION}}));
    if (a_rendre) rendre_schema(*db, avant->schema);
    try {
        // precedente found its version through the same executable(), so there is a value to take
        // here.
        maj::revenir(*maj::executable());
    } catch (...) {
        if (a_rendre) sans_echec("services.maj.retour", [&] { rendre_schema(*db, SCHEMA_VERSION); });
        throw;
    }
    maj::abandonner(APP_VERSION);
    LOG.avertir("Retour de la version %s à la version %s", {APP_VERSION, avant->version});
}

std::string nouvelle() {
    // Gives a version once only. The former program is running by then, so APP_VERSION below is
    // the version that was returned to.
    const std::string abandonnee = maj::abandonnee_a_dire();
    if (abandonnee.empty()) return {};
    return tr("{produit} est revenu à la version {ici}. La version {abandonnee} ne sera plus proposée d'elle-même.",
              {{"produit", produit::actuel().nom}, {"ici", APP_VERSION}, {"abandonnee", abandonnee}});
}

}  // namespace retour
