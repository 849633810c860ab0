#include "services/parametres/langues_service.h"

#include "db/acte_libre.h"
#include "modules/societe_model.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

const Journal LOG("langues_service");

/// One stored code; null when it can't be read.
Value lire(DatabaseWorker* db, const char* sql, const Params& params, const char* echec) {
    if (!db) return {};
    try {
        return db->fetch_scalar(sql, params);
    } catch (const std::exception& e) {
        LOG.avertir("%s : %s", {echec, e.what()});
        return {};
    }
}

}  // namespace

namespace langues_service {

std::string langue_impression(DatabaseWorker* db) {
    const Value code =
        lire(db, "SELECT langue_impression FROM options_logiciel ORDER BY id", {}, "Langue d'impression illisible");
    return langues::normaliser_impression(code.texte());
}

std::string appliquer_impression(DatabaseWorker* db) {
    return langues::definir_impression(langue_impression(db));
}

void proposer_impression(DatabaseWorker& db) {
    const ActeLibre acte;  // nobody has logged in yet
    BaseModel options = societe_model::options(db);
    if (const std::string code = langues::normaliser_impression(langues::langue()); code != options.texte("langue_impression"))
        std::ignore = options.mettre("langue_impression", code).save_columns({"langue_impression"});
}

void nommer_le_depart(DatabaseWorker& db) {
    if (!langues::est_traduite()) return;
    constexpr std::pair<const char*, const char*> NOMS[] = {{"categories_comptables", "libelle"},
                                                            {"categories_depenses", "libelle"},
                                                            {"categories_tiers", "libelle"},
                                                            {"clients", "raison_sociale"},
                                                            {"conditions_reglement", "libelle"},
                                                            {"departements", "libelle"},
                                                            {"depots", "libelle"},
                                                            {"fournisseurs", "raison_sociale"},
                                                            {"modes_paiement", "libelle"},
                                                            {"parametres_numerotation", "libelle"},
                                                            {"plan_comptable", "libelle"},
                                                            {"postes", "libelle"},
                                                            {"profils", "libelle"},
                                                            {"profils", "description"},
                                                            {"roles", "libelle"},
                                                            {"roles", "description"},
                                                            {"rubriques_paie", "libelle"},
                                                            {"tarifs", "libelle"},
                                                            {"types_taxes", "libelle"},
                                                            {"unites_mesure", "libelle"},
                                                            {"unites_mesure", "libelle_court"},
                                                            {"unites_mesure", "type_mesure"},
                                                            {"utilisateurs", "nom"}};
    constexpr int NEUVE = 500;  // no list is longer yet
    db.bloc([&] {
        for (const auto& [table, colonne] : NOMS)
            for (const Row& ligne :
                 db.fetch_all("SELECT id, " + std::string(colonne) + " FROM " + table + " ORDER BY id", {}, {NEUVE})) {
                const std::string francais = ligne.texte(colonne), cle = francais + "¦base", nom = tr(cle);
                if (!francais.empty() && nom != francais) db.update(table, {{colonne, nom}}, "id = ?", {ligne["id"]});
            }
    });
}

std::vector<modeles::Choix> choix_impression() {
    std::vector<modeles::Choix> choix;
    for (const auto& code : langues::langues_impression()) choix.push_back({code, langues::libelle(code)});
    return choix;
}

std::optional<std::string> langue_utilisateur(DatabaseWorker* db, std::string_view login) {
    if (login.empty()) return {};
    const Value code = lire(db, "SELECT langue FROM utilisateurs WHERE login = ?", {login}, "Langue de l'utilisateur illisible");
    if (code.est_vide()) return {};
    return langues::normaliser(code.texte());
}

void enregistrer_langue_utilisateur(DatabaseWorker* db, std::string_view login, std::string_view code) {
    const ActeLibre acte;  // everybody reads in his own
    if (db && !login.empty()) db->update("utilisateurs", {{"langue", langues::normaliser(code)}}, "login = ?", {login});
}

bool appliquer_utilisateur(DatabaseWorker* db, std::string_view login) {
    const auto code = langue_utilisateur(db, login);
    if (!code || *code == langues::langue()) return false;
    langues::definir(*code);
    return true;
}

bool appliquer_langues(DatabaseWorker* db, std::string_view login) {
    try {
        appliquer_impression(db);
        return appliquer_utilisateur(db, login);
    } catch (const std::exception& e) {
        LOG.avertir("Langues : %s", {e.what()});
        return false;
    }
}

}  // namespace langues_service
