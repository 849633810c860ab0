#include "services/postes/commandes.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/base_model.h"
#include "modules/droits_model.h"
#include "services/droits/acte.h"
#include "services/postes/presence.h"
#include "utils/journal.h"
#include "utils/reseau.h"

#include <nlohmann/json.hpp>

namespace commandes {

static const char* code(Action action) {
    return action == ARRETER ? "ARRETER" : "REDEMARRER";
}

std::string libelle(Action action) {
    return action == ARRETER ? tr("Arrêt") : tr("Redémarrage");
}

Action lire_action(const Row& commande) {
    return commande.texte("action") == code(REDEMARRER) ? REDEMARRER : ARRETER;
}

std::int64_t ordonner(DatabaseWorker& db, const std::string& session_id, Action action, std::string_view message,
                      std::chrono::seconds delai) {
    const Acte acte(rbac().is_admin(), tr("Seul un administrateur peut arrêter le logiciel sur un autre poste."));
    if (session_id == presence().session_id())
        throw CommandeRefusee(tr("Ce poste est le vôtre : fermez le logiciel normalement."));
    message = rogner(message);
    if (const auto n = nb_caracteres(message); n > LONGUEUR_MESSAGE)
        throw CommandeRefusee(
            tr("Le message dépasse {limite} caractères ({longueur}).", {{"limite", LONGUEUR_MESSAGE}, {"longueur", n}}));
    const auto connectes = postes::postes_connectes(db);
    const auto cible = std::find_if(connectes.begin(), connectes.end(),
                                    [&](const Row& poste) { return poste.texte("session_id") == session_id; });
    if (cible == connectes.end()) throw CommandeRefusee(tr("Ce poste n'est plus connecté."));

    const CommandeRefusee deja(tr("Une commande est déjà en cours sur ce poste."));
    if (en_cours(db).contains(session_id)) throw deja;
    const Row moi = rbac().user();
    const auto secondes = std::clamp(delai, DELAI_MIN, DELAI_MAX).count();
    Value id;
    try {
        id = db.insert("commandes_postes", {{"session_id", session_id},
                                            {"action", code(action)},
                                            {"message", message},
                                            {"delai_s", secondes},
                                            {"emetteur_login", moi["login"]},
                                            {"emetteur_nom", premiers_caracteres(droits_model::nom_complet(moi), 150)},
                                            {"emetteur_poste", premiers_caracteres(reseau::nom_machine(), 100)},
                                            {"date_commande", db.maintenant_serveur()}});
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::DOUBLON) throw deja;  // another administrator was quicker
        throw;
    }
    const nlohmann::ordered_json trace = {{"action", code(action)},
                                          {"poste", cible->texte("poste")},
                                          {"utilisateur", cible->texte("utilisateur_login")},
                                          {"delai_s", secondes},
                                          {"message", message}};
    modeles::tracer(db, "INSERT", "commandes_postes", id, {},
                    trace.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace));
    ::action("Commande à distance %s pour l'instance %s (délai %s s)", {code(action), session_id, secondes});
    return id.entier();
}

std::map<std::string, Row> en_cours(DatabaseWorker& db) {
    std::map<std::string, Row> commandes;
    for (auto& row : db.fetch_all("SELECT * FROM commandes_postes ORDER BY id")) {
        const std::string session = row.texte("session_id");
        commandes.insert_or_assign(session, std::move(row));
    }
    return commandes;
}

std::optional<Row> en_attente(DatabaseWorker& db) {
    return db.fetch_one("SELECT * FROM commandes_postes WHERE session_id = ? AND date_prise IS NULL ORDER BY id",
                        {presence().session_id()});
}

void prendre(DatabaseWorker& db, const Row& commande) {
    const ActeLibre acte;
    db.execute("UPDATE commandes_postes SET date_prise = " + db.now_expr() + " WHERE id = ?", {commande["id"]});
}

void terminer(DatabaseWorker& db) {
    const ActeLibre acte;
    db.delete_from("commandes_postes", "session_id = ?", {presence().session_id()});
}

std::int64_t purger(DatabaseWorker& db) {
    return postes::purger(db, "commandes_postes");
}

std::vector<std::string> commande_relance(const std::vector<std::string>& arguments) {
    std::vector<std::string> commande = {fichiers::en_texte(chemins::executable())};
    commande.insert(commande.end(), arguments.begin(), arguments.end());
    return commande;
}

}  // namespace commandes
