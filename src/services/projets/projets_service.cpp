/*
 * Changes what projects hold and whether they are closed, and lists those that a user may choose.
 * Changes of attachment go through `exiger_rattachement`, which holds the project, refuses a
 * closed one and checks the right before anything is written. Pieces that carry a project code are
 * moved by `deplacer`, while payslips, which several projects may share, are left to
 * `parts_bulletins`. Checks and writes stand in the same block, so that the state checked is the
 * one that is changed.
 */
#include "services/projets/projets_service.h"

#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/projets_model.h"
#include "services/documents/regles_documents.h"
#include "services/droits/acte.h"
#include "services/projets/parts_bulletins.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "services/stock/mouvements_service.h"
#include "utils/langues.h"

namespace projets_service {

namespace {

/// Closes an open project, or opens a closed one; another one stays as it is.
void basculer(DatabaseWorker& db, const std::string& code, bool clos) {
    db.bloc([&] {
        Row projet = projets_model::tenir(db, code);
        const Acte acte(peut_cloturer_projet(projet), tr("Vous n'avez pas le droit de clôturer ou de rouvrir ce projet."));
        // Comes after the right is checked, so who may not is refused even when nothing would
        // change. Closing twice keeps the first date and the first login.
        if (projet.vrai("cloture") == clos) return;
        const std::string login = rbac().current_login();
        BaseModel fiche(db, PROJETS,
                        projet.mettre({{"cloture", clos},
                                       {"date_cloture", clos ? Value(db.maintenant_serveur()) : Value()},
                                       {"cloture_par", clos && !login.empty() ? Value(login) : Value()}}));
        if (!fiche.save_columns({"cloture", "date_cloture", "cloture_par"})) throw fiche.erreur();
    });
}

/// Moves the pieces whose project is still `avant`.
std::int64_t deplacer(DatabaseWorker& db, Categorie categorie, const std::vector<std::int64_t>& ids, const Value& avant,
                      const Value& apres) {
    // A null `avant` attaches and a null `apres` detaches; exactly one of them is null in the
    // calls below, and the other names the project to hold.
    const std::string_view table = pieces_projet::table(categorie);
    const auto changees = db.bloc([&] {
        const Acte acte = exiger_rattachement(db, (avant.est_null() ? apres : avant).vue());
        std::vector<std::int64_t> changees;
        for (const std::int64_t id : ids) {
            // The condition checks the old project again at the moment of writing: a piece that
            // another station took matches no row and is not counted. An id given twice counts
            // once, since the first update already moved it.
            const bool ecrite =
                avant.est_null()
                    ? db.update(table, {{"projet_code", apres}}, "id = ? AND COALESCE(projet_code, '') = ''", {id}) > 0
                    : db.update(table, {{"projet_code", apres}}, "id = ? AND projet_code = ?", {id, avant}) > 0;
            if (ecrite) changees.push_back(id);
        }
        return changees;
    });
    // Traced after the block and for the written ones only; when the block throws, nothing is
    // traced.
    for (const std::int64_t id : changees) projets_model::tracer_changement(db, table, id, avant, apres);
    return std::ssize(changees);
}

}  // namespace

std::vector<modeles::Choix> choix_projets(DatabaseWorker& db, std::string_view inclure) {
    // Comes first, so even `inclure` is not offered while the module is closed.
    if (!modules_optionnels::motif_module_ferme(db, Module::PROJETS).empty()) return {};
    if (peut_lister_projets())
        return projets_model::choix_actifs(db, inclure, projets_limites_au_createur() ? rbac().current_login() : "");
    // Who may not list projects still sees the one already chosen, by its label, and no other. An
    // unknown code gives an empty list.
    const auto actuel = inclure.empty() ? std::nullopt : modeles::par_code(db, PROJETS, inclure);
    if (!actuel) return {};
    return {{inclure, actuel->display_label()}};
}

Acte exiger_rattachement(DatabaseWorker& db, std::string_view code) {
    // The state comes before the right, so a closed project is refused even to those who may
    // attach. Call it inside a block, and keep the result while writing, as `deplacer` does.
    const Row projet = projets_model::tenir_ouvert(db, code);
    return Acte(peut_rattacher_projet(projet), tr("Vous n'avez pas le droit de rattacher une pièce à ce projet."));
}

void rattacher_document(DatabaseWorker& db, const std::string& numero, const std::string& projet_code) {
    db.bloc([&] {
        // The document is held before its project is read, so `avant` can't change until the block
        // ends.
        const Row entete = regles_documents::tenir(db, numero);
        const std::string avant = entete.texte("projet_code");
        // The same project again asks for nothing, not even that it be open.
        if (avant == projet_code) return;
        // Both ends must agree: moving from one project to another checks two of them, attaching a
        // free document or detaching one checks a single project.
        for (const std::string& code : {avant, projet_code})
            if (!code.empty()) std::ignore = exiger_rattachement(db, code);
        const ActeLibre acte;  // both projects let him
        BaseModel fiche(db, ENTETES_DOCUMENTS,
                        {{"id", entete["id"]}, {"projet_code", projet_code.empty() ? Value() : Value(projet_code)}});
        if (!fiche.save_columns({"projet_code"})) throw fiche.erreur();
    });
}

std::int64_t rattacher(DatabaseWorker& db, Categorie categorie, const std::vector<std::int64_t>& ids, const std::string& projet) {
    // Without a `Saisie`, the default asks for 100 percent of each payslip.
    if (categorie == Categorie::BULLETINS) return std::ssize(parts_bulletins::rattacher(db, projet, ids));
    return deplacer(db, categorie, ids, {}, projet);
}

std::int64_t detacher(DatabaseWorker& db, Categorie categorie, const std::vector<std::int64_t>& ids, const std::string& projet) {
    if (categorie == Categorie::BULLETINS) return parts_bulletins::detacher(db, projet, ids);
    return deplacer(db, categorie, ids, projet, {});
}

std::vector<std::string> sortir_du_stock(DatabaseWorker& db, const std::string& projet, const Sortie& sortie) {
    // Refuses a closed project or a missing right before `creer_sortie` is called.
    db.bloc([&] { const Acte acte = exiger_rattachement(db, projet); });
    return mouvements_service::creer_sortie(
        db,
        {.article_code = sortie.article_code,
         .depot_code = sortie.depot_code,
         .quantite = sortie.quantite,
         .projet_code = projet,
         .prix_unitaire = sortie.prix_unitaire},
        {.motif = sortie.motif.empty() ? tr("Sortie pour le projet {code}", {{"code", projet}}) : sortie.motif,
         .operateur_code = rbac().user().texte("employe_code")});
}

bool enregistrer(BaseModel& projet, const std::vector<std::string>& colonnes, const fiches::Parts& parts) {
    DatabaseWorker& db = projet.db();
    // For a sheet that exists, the check and the save share one block, so the project can't be
    // closed between them.
    if (!projet.est_nouveau())
        return db.bloc([&] {
            // Another station may have closed it. That one is gone is told by the save.
            if (modeles::par_cle(db, PROJETS, projet.cle())) projets_model::tenir_ouvert(db, projet.texte("code"));
            return fiches::enregistrer_colonnes(projet, colonnes, parts);
        });
    const Acte acte(PROJETS.table, "CREATE");
    // The code "0" only fills the field while the other values are validated; a refused sheet thus
    // takes no number, and the real code replaces it below.
    if (!projet.mettre("code", "0").validate()) return false;  // before a number is spent
    projet.mettre("code", numerotation::suivant(db, "PROJET"));
    return fiches::enregistrer(projet, parts);
}

void cloturer(DatabaseWorker& db, const std::string& projet) {
    basculer(db, projet, true);
}

void rouvrir(DatabaseWorker& db, const std::string& projet) {
    basculer(db, projet, false);
}

}  // namespace projets_service
