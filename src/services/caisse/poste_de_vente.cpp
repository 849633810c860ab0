/*
 * Guards the till and finds the session and depot it works with. `ouvrir` passes `exiger_vente`,
 * which passes `exiger_module`, before it touches a session; it then keeps, resumes or opens one
 * according to the state of the register.
 */
#include "services/caisse/poste_de_vente.h"

#include "modules/modeles.h"
#include "modules/pos_model.h"
#include "services/caisse/caissiers.h"
#include "services/droits/acte.h"
#include "services/societe/modules_optionnels.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace poste_de_vente {

void exiger_module(DatabaseWorker& db) {
    // An empty reason means that the module is open; any other text becomes the message of the
    // refusal.
    if (auto motif = modules_optionnels::motif_module_ferme(db, Module::POS); !motif.empty())
        throw ErreurMetier::module_ferme(motif);
}

Acte exiger_vente(DatabaseWorker& db) {
    exiger_module(db);
    return Acte(RESSOURCE, "CREATE", tr("Vous n'avez pas le droit de vendre au point de vente."));
}

Row ouvrir(DatabaseWorker& db, std::int64_t caisse_id, const sessions_caisse::Ouverture& ouverture) {
    const Acte acte = exiger_vente(db);
    const auto active = pos_model::session_active(db, caisse_id);
    // A session already open is shared as it is, unless a float was given to be counted. This
    // stands before the `try`, so a refused count reaches the caller.
    if (active && active->texte("statut") == sessions_caisse::OUVERTE)
        return ouverture.fond ? sessions_caisse::compter_fond(db, active->entier("id"), *ouverture.fond) : *active;
    try {
        // A paused session that was opened automatically is not resumed: it takes the path of a
        // new one, with a cashier worked out for the sale.
        if (active && !sessions_caisse::est_automatique(*active))
            return sessions_caisse::rouvrir(db, active->entier("id"), ouverture);
        sessions_caisse::Ouverture nouvelle = ouverture;
        nouvelle.caissier_login = caissiers::de_la_vente(db, caisse_id, ouverture.caissier_login);
        return sessions_caisse::ouvrir(db, caisse_id, nouvelle);
    } catch (const ErreurMetier&) {  // another station was quicker: both sell there
        auto autre = pos_model::session_active(db, caisse_id);
        // The refusal goes on to the caller unless the register has an open session by now.
        if (!autre || autre->texte("statut") != sessions_caisse::OUVERTE) throw;
        return std::move(*autre);
    }
}

std::string depot(DatabaseWorker& db, std::int64_t caisse_id) {
    const std::string propre = db.fetch_scalar("SELECT depot_code FROM caisses WHERE id = ?", {caisse_id}).texte();
    if (!propre.empty()) return propre;
    // Failing to read the default depot is not meant to stop a sale, unlike an error in the query
    // above.
    return sans_echec("services.caisse.poste_de_vente", std::string(), [&] {
        const auto defaut = modeles::par_defaut(db, DEPOTS);
        return defaut ? defaut->texte("code") : "";
    });
}

Row session_ouverte(DatabaseWorker& db, std::int64_t session_id) {
    Row session = sessions_caisse::lire(db, session_id);
    // A paused session is refused like a closed one.
    if (session.texte("statut") != sessions_caisse::OUVERTE)
        throw ErreurMetier(tr("La session de caisse {numero} n'est pas ouverte : ouvrez la caisse avant de vendre.",
                              {{"numero", session["numero"]}}));
    return session;
}

}  // namespace poste_de_vente
