/*
 * Defines projects and the shares of payslips they bear, and guards what is attached to them. Code
 * that attaches, detaches or edits goes through `tenir_ouvert`, which holds the project's row and
 * refuses a closed one, then records the move with `tracer_changement`. Deleting a project follows
 * the same path: its pieces are freed and traced one by one before the project goes.
 * `choix_actifs` supplies the projects that a form can offer.
 */
#include "modules/projets_model.h"

#include "db/query_builder.h"
#include "modules/modeles.h"
#include "utils/langues.h"

using namespace modele;

namespace {

/// What was attached stays, without a project; shares of payslips go.
void detacher_tout(BaseModel& projet) {
    DatabaseWorker& db = projet.db();
    // This comes first: it stops the deletion of a closed project before anything is detached, and
    // holds the row so that nobody closes the project meanwhile. The code used below is the one
    // read back from the table.
    const std::string code = projets_model::tenir_ouvert(db, projet.texte("code")).texte("code");
    for (const char* table : {"entetes_documents", "depenses", "reglements", "mouvements_stock"}) {
        // The ids are read before the update, because afterwards nothing tells which pieces
        // belonged to the project and there would be nothing to trace.
        const auto pieces = db.table(table).select("id").where("projet_code", "=", code).get();
        db.update(table, {{"projet_code", nullptr}}, "projet_code = ?", {code});
        for (const Row& piece : pieces) projets_model::tracer_changement(db, table, piece["id"], code, {});
    }
    db.delete_from("projets_bulletins_paie", "projet_code = ?", {code});
}

}  // namespace

// `detacher_tout` runs before a deletion, so a project can be deleted while pieces still refer to
// it, but not once it is closed.
const ModelDef PROJETS = {
    .table = "projets",
    .libelle = "libelle",
    .etiquette{"code", "libelle"},
    .cherche{"code", "libelle", "client_id.raison_sociale"},
    .tri = "code DESC",
    .vue = "(SELECT p.*, c.raison_sociale AS client_nom FROM projets p LEFT JOIN clients c ON c.id = p.client_id)",
    .audit = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(200), obligatoire},
        {"description", "Description", texte_long},
        {"client_id", "Client", cle(CLIENTS)},
        {"responsable_code", "Responsable", reference(EMPLOYES)},
        {"date_debut", "Date de début", date, du_jour},
        {"date_fin_prevue", "Fin prévue", date, pas_avant("date_debut", a_traduire("Antérieure à la date de début."))},
        {"date_fin_reelle", "Fin réelle", date},
        {"budget_depenses", "Budget de dépenses (HT)", nombre, min_valeur(0)},
        {"statut", "Statut", texte(20), defaut("EN_COURS"),
         parmi({{"PREVU", a_traduire("Prévu")},
                {"EN_COURS", a_traduire("En cours")},
                {"SUSPENDU", a_traduire("Suspendu")},
                {"TERMINE", a_traduire("Terminé")},
                {"ANNULE", a_traduire("Annulé")}})},
        {"notes", "Notes internes", texte_long},
        {"createur_login", "Créé par", reference(UTILISATEURS)},
        {"cloture", "Clôturé", drapeau},
        {"date_cloture", "Date de clôture", instant},
        {"cloture_par", "Clôturé par", texte(50)},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
    },
    .avant_suppression = detacher_tout,
};

// The share of a payslip that a project bears.
const ModelDef PROJETS_BULLETINS_PAIE = {
    .table = "projets_bulletins_paie",
    .libelle = "projet_code",
    .colonnes{
        {"projet_code", "Projet", reference(PROJETS), obligatoire},
        {"bulletin_id", "Bulletin", cle(BULLETINS_PAIE), obligatoire},
        {"pourcentage", "Pourcentage", nombre, obligatoire},
        {"unite_temps", "Unité de temps", texte(20), defaut("POURCENT")},
        {"temps_passe", "Temps passé", nombre, nul},
        {"temps_total", "Temps total", nombre, nul},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
    },
};

namespace projets_model {

// The hold lasts as long as the caller's transaction, so call this inside one, before the writes
// that depend on the project.
Row tenir(DatabaseWorker& db, std::string_view code) {
    // A write takes the row before it is read. On SQLite a block holds the whole file.
    db.tenir("projets", "cloture", "code = ?", {code});
    if (auto projet = db.table("projets").where("code", "=", code).first()) return std::move(*projet);
    // Holding a code that matches no row is not what reports it; the read that follows finds
    // nothing and raises the error.
    throw ErreurMetier::introuvable(tr("Le projet « {code} » n'existe pas.", {{"code", code}}));
}

// `cloture` is tested on the row read after the hold was taken. Tested before, the project could
// be closed by someone else between the test and the caller's write.
Row tenir_ouvert(DatabaseWorker& db, std::string_view code) {
    Row projet = tenir(db, code);
    if (projet.vrai("cloture"))
        throw ErreurMetier(
            tr("Le projet {code} est clôturé : il faut le rouvrir pour y rattacher ou en détacher une pièce, ou pour le "
               "modifier.",
               {{"code", code}}));
    return projet;
}

// Does nothing for a table that has no definition or no audit, so callers can pass any table
// without checking first, as `detacher_tout` does with its four.
void tracer_changement(DatabaseWorker& db, std::string_view table, const Value& id, const Value& avant, const Value& apres) {
    const ModelDef* def = modeles::par_table(table);
    if (!def || !def->audit) return;
    const auto json = [](const Value& code) {
        return "{\"projet_code\": " + (code.est_vide() ? "null" : "\"" + code.texte() + "\"") + "}";
    };
    modeles::tracer(db, "UPDATE", table, id, json(avant), json(apres));
}

// `inclure` is an alternative to the whole condition, creator included: the project it names is
// listed even if it is finished, closed or made by somebody else.
std::vector<modeles::Choix> choix_actifs(DatabaseWorker& db, std::string_view inclure, std::string_view createur) {
    std::string ouverts = "statut NOT IN ('TERMINE', 'ANNULE') AND cloture = 0";
    Params params;
    if (!createur.empty()) {
        ouverts += " AND createur_login = ?";
        params.push_back(createur);
    }
    // Parameters have to be added in the order of the question marks: the creator, if there is
    // one, then the code to include.
    params.push_back(inclure);
    std::vector<modeles::Choix> choix;
    for (const auto& p : db.table("projets").where_raw("(" + ouverts + " OR code = ?)", params).order_by("code", "DESC").get())
        choix.push_back({p["code"], p.texte("code") + " — " + p.texte("libelle")});
    return choix;
}

}  // namespace projets_model
