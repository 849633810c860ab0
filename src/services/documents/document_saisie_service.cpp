/*
 * Supplies the entry window with what surrounds a document: the parties it can be made out to, the
 * choices of its header with their defaults, and the questions to put to the database about a
 * typed article. Parties are read through `lire_parmi`, which gives clients and suppliers the same
 * shape. `charger_choix` loads its lists one by one, so that a failed read leaves the others
 * usable. `questions` and `stock_disponible` share `question_stock`, so both ask for the stock in
 * the same words.
 */
#include "services/documents/document_saisie_service.h"

#include "base/textes.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/paie_model.h"
#include "modules/societe_model.h"
#include "modules/tiers_model.h"
#include "services/articles/articles_abonnement.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/fin_document.h"
#include "services/droits/rbac.h"
#include "services/stock/depots.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

static const Journal LOG("documents.saisie");

namespace document_saisie_service {

namespace {

/// What older companies call those of passage.
const std::vector<std::string> ANONYMES[2] = {
    {"Clients Divers", "Clients comptoir", "Clients Cash", "Clients Comptant", "Clients locaux"},
    {"Fournisseurs divers", "Fournisseurs Cash", "Fournisseurs Comptant", "Fournisseurs locaux"},
};

// `suite` goes into the SQL as it stands after WHERE, so it may end with an ORDER BY; what varies
// belongs in `valeurs`, in the order of its placeholders. The size is compared after a row is
// added: with `au_plus` at 1, the first row makes 1 < 1 false and ends the reading.
std::vector<Tiers> lire_parmi(DatabaseWorker& db, Sens sens, const std::string& suite, const Params& valeurs,
                              std::size_t au_plus = std::string::npos) {
    // For suppliers both columns are the constant 0, so that one row reader serves both tables.
    const std::string depuis = sens == Sens::VENTE ? "est_exonere, taux_remise_global FROM clients"
                                                   : "0 AS est_exonere, 0 AS taux_remise_global FROM fournisseurs";
    std::vector<Tiers> tiers;
    db.parcourir("SELECT id, code, raison_sociale, mode_paiement_code, " + depuis + " WHERE " + suite, valeurs,
                 [&](const Row& row) {
                     tiers.push_back({.id = row.entier("id"),
                                      .code = row.texte("code"),
                                      .nom = row.texte("raison_sociale"),
                                      .mode_paiement_code = row.texte("mode_paiement_code"),
                                      .exonere = row.vrai("est_exonere"),
                                      .remise_globale = row.reel("taux_remise_global")});
                     return tiers.size() < au_plus;
                 });
    return tiers;
}

std::string par_nom(DatabaseWorker& db, Sens sens) {
    return db.ordre_expr(sens == Sens::VENTE ? "clients" : "fournisseurs", "raison_sociale");
}

}  // namespace

// No test on `est_actif`, since a stored document may name a party that is no longer in use. An
// unknown id gives a party with that id and empty texts, not an error.
Tiers lire_tiers(DatabaseWorker& db, Sens sens, std::int64_t id) {
    const auto tiers = lire_parmi(db, sens, "id = ?", {id});
    return tiers.empty() ? Tiers{.id = id, .code = {}, .nom = {}, .mode_paiement_code = {}} : tiers.front();
}

// Tries three things in turn among the active parties: the code of passage, then the older names
// in the order of `ANONYMES`, then the first by name. Nothing comes back only when no party is
// active.
std::optional<Tiers> tiers_habituel(DatabaseWorker& db, Sens sens) {
    // False is index 0, the clients, and true index 1, the suppliers: both tables must keep that
    // order.
    const std::string& code = tiers_model::DE_PASSAGE[sens == Sens::ACHAT];
    const auto& noms = ANONYMES[sens == Sens::ACHAT];
    // The code comes first, as its placeholder stands before those of the names.
    Params valeurs = {code};
    valeurs.insert(valeurs.end(), noms.begin(), noms.end());
    // One query brings all candidates, and the choice among them is made below; the sort by id
    // only settles which of two namesakes wins, the older id.
    const auto connus = lire_parmi(
        db, sens, "est_actif = 1 AND (code = ? OR " + par_nom(db, sens) + " IN (" + marques(noms.size()) + ")) ORDER BY id",
        valeurs);
    if (const auto t = std::ranges::find(connus, code, &Tiers::code); t != connus.end()) return *t;
    // The rank in the list decides, not the id: with "Clients Cash" as id 3 and "Clients Divers"
    // as id 9, the second is taken, because its name is listed first.
    for (const auto& nom : noms)
        if (const auto t = std::ranges::find(connus, nom, &Tiers::nom); t != connus.end()) return *t;
    const auto premier = lire_parmi(db, sens, "est_actif = 1 ORDER BY " + par_nom(db, sens) + ", id", {}, 1);
    return premier.empty() ? std::nullopt : std::optional(premier.front());
}

// The id after the name keeps namesakes in a fixed order, the same as in the last resort of
// `tiers_habituel`.
std::vector<Tiers> lister_tiers(DatabaseWorker& db, Sens sens) {
    return lire_parmi(db, sens, "est_actif = 1 ORDER BY " + par_nom(db, sens) + ", id", {});
}

Choix charger_choix(DatabaseWorker& db, std::string_view type_document, Sens sens) {
    const bool vente = sens == Sens::VENTE;
    Choix choix;
    // Set before any reading, so that the window still has statuses when the table can't be read
    // or holds neither of the two.
    choix.statuts = {{"BROUILLON", tr("Brouillon")}, {"SAISI", tr("Saisi")}};
    // Whatever a step assigned before it threw stays in `choix`: if the filter of depots fails,
    // `depots` is filled and `depots_de_vente` stays empty. That is why lists are assigned before
    // the defaults that go with them.
    const auto charger = [](const char* quoi, const auto& lecture) {
        try {
            lecture();
        } catch (const std::exception& e) {
            LOG.avertir("Chargement %s : %s", {quoi, e.what()});
        }
    };
    // A condition that is passed replaces the default one entirely, so a caller who still wants
    // active rows alone must repeat `est_actif = 1`, as the accounting categories do.
    const auto actifs = [&](const ModelDef& def, const std::string& condition = "est_actif = 1", const Params& valeurs = {}) {
        return modeles::choix_parmi(db, def, condition, {}, valeurs);
    };
    charger("type", [&] {
        // An unknown type gives an empty row instead of an exception, and the default status is
        // still asked for.
        const Row type = db.table("types_documents").where("code", "=", type_document).first().value_or(Row());
        choix.statut_defaut = fin_document::statut_initial(db, type_document);
        choix.accepte_reglement = type.vrai("accept_payment");
    });
    charger("statuts", [&] {
        auto statuts = actifs(STATUTS_DOCUMENTS, "code IN ('BROUILLON', 'SAISI')");
        if (!statuts.empty()) choix.statuts = std::move(statuts);
    });
    charger("modes_paiement", [&] {
        choix.modes_paiement = actifs(MODES_PAIEMENT);
        choix.mode_paiement_defaut =
            societe_model::mode_paiement(db, {.type = nom_sens(sens), .tiers_type = vente ? "CLIENT" : "FOURNISSEUR"});
    });
    charger("conditions_reglement", [&] { choix.conditions_reglement = actifs(CONDITIONS_REGLEMENT); });
    charger("categories_comptables", [&] {
        choix.categories_comptables =
            actifs(CATEGORIES_COMPTABLES, "est_actif = 1 AND type_operation IN ('LES_DEUX', ?)", {nom_sens(sens)});
    });
    charger("depots", [&] {
        choix.depots = actifs(DEPOTS);
        // Cut from the list just loaded, so this line must follow the one that fills `depots`.
        choix.depots_de_vente = filtrer_depots(db, choix.depots, "VENTE");
        choix.depot_defaut = depots::habituel(db);
    });
    if (vente)
        charger("employes", [&] {
            // The empty choice is put in front only after the employees were read: a failure
            // leaves the list empty, not with nobody as its one entry.
            choix.commerciaux = paie_model::choix_employes(db, {.actifs = true, .profil = paie_model::PROFIL_COMMERCIAL});
            choix.commerciaux.insert(choix.commerciaux.begin(), {"", a_traduire("(aucun)")});
            // The login must belong to an active employee with the sales profile, the same two
            // conditions as for the list.
            choix.commercial_defaut =
                db.fetch_scalar(
                      "SELECT e.code FROM employes e JOIN employes_profils p ON p.employe_code = e.code WHERE"
                      " e.utilisateur_login = ? AND e.est_actif = 1 AND p.profil_code = ?",
                      {rbac().current_login(), paie_model::PROFIL_COMMERCIAL})
                    .texte();
        });
    charger("conditionnements", [&] { choix.conditionnements = actifs(CONDITIONNEMENTS); });
    return choix;
}

// An empty depot means the stock of all depots, which another view holds without a depot column to
// filter on.
static Question question_stock(std::string_view article_code, std::string_view depot_code) {
    if (depot_code.empty()) return {"SELECT stock_disponible FROM view_stock_articles WHERE code_article = ?", {article_code}};
    return {"SELECT stock_disponible FROM view_stock_par_depot WHERE code_article = ? AND code_depot = ?",
            {article_code, depot_code}};
}

std::vector<Question> questions(DatabaseWorker& db, const PrixDocument& prix, std::string_view article,
                                std::string_view depot_code) {
    // Trimmed once here, so that all the questions carry the same code; `stock_disponible` takes
    // its code as given and needs it already trimmed to ask the same thing.
    const std::string code(rogner(article));
    auto questions = PrixDocument::questions(db, prix.sens(), prix.client().code, code);
    // The temporary vector lives until the loop ends, so its elements can be moved out.
    for (Question& question :
         std::vector{recherche_articles::question_cherche(code), question_stock(code, depot_code),
                     articles_abonnement::question_reserve(db, code), articles_composes_service::question_compose(db, code)})
        questions.push_back(std::move(question));
    return questions;
}

double stock_disponible(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code) {
    return db.fetch_one(question_stock(article_code, depot_code)).value_or(Row()).reel("stock_disponible");
}

}  // namespace document_saisie_service
