/*
 * Turns an answered question into one row of the history table, lets the user rate that row later,
 * and deletes old rows. The id that `enregistrer` returns is what `noter` needs to find the row
 * again, together with the same user. The first recording on a base also runs the purge, so no
 * separate schedule is needed here. A failure while recording ends in the log and an empty result,
 * whereas `noter` and `purger` let theirs reach the caller.
 */
#include "services/assistant/historique.h"

#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/sans_attendre.h"
#include "services/droits/rbac.h"
#include "utils/journal.h"

#include <mutex>
#include <nlohmann/json.hpp>

namespace assistant::historique {
namespace {

constexpr std::size_t PARAMETRES_MAX = 2000;

// Fields left empty or at their default are omitted: no "mesure" key means CA, and a question
// without details gives `{}`.
nlohmann::json en_json(const Demande& d) {
    auto json = nlohmann::json::object();
    const auto ecrire = [&](const char* nom, const auto& valeur) {
        if (valeur) json[nom] = *valeur;
    };
    if (!d.champ.empty()) json["champ"] = d.champ;
    if (d.periode) json["debut"] = d.periode->debut, json["fin"] = d.periode->fin;
    ecrire("n", d.n);
    ecrire("depuis_jours", d.depuis_jours);
    ecrire("horizon_jours", d.horizon_jours);
    if (d.mesure != indicateurs::Tri::CA) json["mesure"] = d.mesure == indicateurs::Tri::QTE ? "QTE" : "MARGE";
    if (d.cumul) json["cumul"] = true;
    if (d.en_stock) json["en_stock"] = true;
    if (!d.colonnes.empty()) json["colonnes"] = d.colonnes;
    for (const Entite& e : d.noms) json["noms"].push_back(e.code);
    if (!d.numero.empty()) json["numero"] = d.numero;
    return json;
}

Value utilisateur() {
    return rbac().user_id() ? Value(rbac().user_id()) : Value();
}

/// Once for each base and run of the program.
void purger_une_fois(DatabaseWorker& db) {
    // The lock covers only the set, so nobody waits for a purge. The base is marked before its
    // purge starts: a second thread finds it there and returns at once.
    static std::mutex verrou;
    static std::set<std::string> faites;
    {
        const std::lock_guard tenu(verrou);
        if (!faites.insert(db.conn_params().texte("host") + "/" + db.conn_params().texte("database")).second) return;
    }
    purger(db);
}

}  // namespace

const char* niveau(const Reponse& reponse) {
    return reponse.semantique ? "N1" : "N0";
}

const char* nom(Statut statut) {
    static constexpr const char* NOMS[] = {"ok", "clarification", "refus", "erreur", "absent", "indisponible"};
    // The value of the enum is the index, so the names must stay in the order of `Statut`.
    return NOMS[static_cast<int>(statut)];
}

std::optional<std::int64_t> enregistrer(DatabaseWorker& db, std::string_view question, const Reponse& reponse,
                                        std::chrono::milliseconds duree) {
    const ActeLibre acte;
    // Inside an open transaction the row would be rolled back with it.
    if (db.in_transaction()) return {};
    try {
        const SansAttendre vite(db);
        purger_une_fois(db);
        const std::string parametres = en_json(reponse.contexte.derniere.value_or(Demande())).dump();
        return db
            .insert("assistant_historique",
                    {{"utilisateur_id", utilisateur()},
                     {"pose_le", db.maintenant_serveur()},
                     {"question", premiers_caracteres(question, 1000)},
                     {"langue", "fr"},
                     {"intention", reponse.intention.empty() ? Value() : Value(premiers_caracteres(reponse.intention, 40))},
                     {"parametres_json", nb_caracteres(parametres) > PARAMETRES_MAX ? Value() : Value(parametres)},
                     {"confiance", reponse.confiance ? Value(*reponse.confiance) : Value()},
                     {"niveau", niveau(reponse)},
                     {"statut", nom(reponse.statut)},
                     {"duree_ms", duree.count()}})
            .entier();
    } catch (const std::exception& e) {
        static const Journal LOG("services.assistant");
        LOG.avertir("Nilo : historique non écrit (%s)", {typeid(e).name()});
        return {};
    }
}

bool noter(DatabaseWorker& db, std::int64_t id, Avis avis) {
    const ActeLibre acte;
    const Value qui = utilisateur();
    // In SQL `= NULL` matches no row, hence the other condition, with one parameter less.
    const std::string le_sien = qui.est_null() ? "utilisateur_id IS NULL" : "utilisateur_id = ?";
    return db.update("assistant_historique", {{"retour", avis == SANS_AVIS ? Value() : Value(static_cast<int>(avis))}},
                     "id = ? AND " + le_sien, qui.est_null() ? Params{id} : Params{id, qui}) > 0;
}

std::int64_t purger(DatabaseWorker& db, int jours) {
    const ActeLibre acte;
    const std::string maintenant = db.maintenant_serveur();
    // Only the date moves, the time of day is kept: with 90 days, 2025-04-01 08:30:00 gives
    // 2025-01-01 08:30:00.
    const std::string limite = Date::lire(maintenant).value().plus_jours(-jours).texte() + maintenant.substr(10);
    return db.delete_from("assistant_historique", "pose_le < ?", {limite});
}

}  // namespace assistant::historique
