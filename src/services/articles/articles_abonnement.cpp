/*
 * Puts the subscription mark on families of articles or takes it off, and tells why a marked
 * article may not be used elsewhere. definir changes one branch, definir_ensemble makes the marks
 * match a given set, and aligner_famille passes the mark on after a family is saved. All three
 * check with the model first and write through marquer, inside one db.bloc, where a refusal is
 * thrown as ErreurMetier.
 */
#include "services/articles/articles_abonnement.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/droits/acte.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace articles_abonnement {

namespace {

Acte exiger_droit() {
    return Acte("familles_articles", "UPDATE", tr("Vous n'avez pas le droit de modifier les familles d'articles."));
}

// Writes to exactly the families it is given and does not go down the tree: callers pass the whole
// branch. It is a template because the codes come in different containers.
template <typename Codes>
Nombres marquer(DatabaseWorker& db, const Codes& codes, bool abonnement) {
    Nombres nombres{.familles = codes.size()};
    // Read once, so that everything changed in one call bears the same date.
    const Value instant = db.maintenant_serveur();
    const Row sans_suivi = {{"suivi_stock", 0}, {"date_modification", instant}};
    for (const std::string& code : codes) {
        db.update("familles_articles", {{"est_abonnement", abonnement}, {"date_modification", instant}}, "code = ?", {code});
        // Counts the articles of the family in both directions, even when the mark is taken off
        // and their records are not written.
        nombres.articles += db.table("articles").where("famille_code", "=", code).count();
        // Taking the mark off leaves suivi_stock at 0; nothing here turns it on again.
        if (!abonnement) continue;  // each record may then be followed in stock again
        db.update("familles_articles", sans_suivi, "code = ?", {code});
        db.update("articles", sans_suivi, "famille_code = ?", {code});
    }
    return nombres;
}

std::string liste(const std::set<std::string>& codes) {
    return codes.empty() ? "—" : joindre({codes.begin(), codes.end()}, ", ");
}

}  // namespace

// Only builds the query. It finds a row when the article exists and is reserved for subscriptions,
// so an unknown code gives no row and hence no objection.
Question question_reserve(DatabaseWorker& db, std::string_view article_code) {
    return db.table("articles")
        .select("1")
        .where("code", "=", article_code)
        .where_raw("NOT " + articles_model::hors_abonnement())
        .limit(1)
        .question();
}

std::string motif_reserve(DatabaseWorker& db, std::string_view article_code) {
    if (article_code.empty() || !db.fetch_one(question_reserve(db, article_code))) return {};
    return tr("« {code} » est un article d'abonnement : il ne se facture que par un abonnement.", {{"code", article_code}});
}

void exiger_hors_abonnement(DatabaseWorker& db, std::string_view article_code) {
    if (const std::string motif = motif_reserve(db, article_code); !motif.empty()) throw ErreurMetier(motif);
}

// Reads the families in order of label, then lays them out depth first. With A, B below A, and C,
// the result is A at level 0, B at 1, C at 0.
std::vector<Famille> familles(DatabaseWorker& db) {
    std::vector<Famille> lues, rangees;
    for (const Row& f : db.fetch_all("SELECT f.code, f.libelle, f.famille_parente_code, f.est_abonnement,"
                                     " (SELECT COUNT(*) FROM articles a WHERE a.famille_code = f.code) AS nb_articles"
                                     " FROM familles_articles f ORDER BY " +
                                     db.ordre_expr("familles_articles", "f.libelle")))
        lues.push_back({f.texte("code"), f.texte("libelle"), f.texte("famille_parente_code"), f.vrai("est_abonnement"),
                        f.entier("nb_articles")});

    // Marks what is already placed. Without it a loop of parents would recurse for ever, and the
    // last pass would list families twice.
    std::vector<bool> prises(lues.size());
    // A lambda cannot name itself, so it receives itself as `soi`. Going through the whole list
    // for each family keeps sisters in order of label.
    const auto ranger = [&](auto& soi, std::size_t i, int niveau) -> void {
        if (prises[i]) return;
        prises[i] = true;
        rangees.push_back(lues[i]);
        rangees.back().niveau = niveau;
        for (std::size_t j = 0; j < lues.size(); ++j)
            if (lues[j].famille_parente_code == lues[i].code) soi(soi, j, niveau + 1);
    };
    for (std::size_t i = 0; i < lues.size(); ++i)
        if (lues[i].famille_parente_code.empty()) ranger(ranger, i, 0);
    // Also picks up a family whose parent code names no family. Of a loop, the one that comes
    // first by label gets level 0 and the others follow below it.
    for (std::size_t i = 0; i < lues.size(); ++i) ranger(ranger, i, 0);  // parents that form a loop
    return rangees;
}

Nombres definir(DatabaseWorker& db, const std::string& famille_code, bool abonnement) {
    const Acte acte = exiger_droit();
    const Nombres nombres = db.bloc([&] {
        if (const auto motif = articles_model::motif_refus(db, famille_code, abonnement); !motif.empty())
            throw ErreurMetier(motif);
        return marquer(db, articles_model::branche(db, famille_code), abonnement);
    });
    // Reached only when the block has succeeded, so a refused change leaves no such entry in the
    // journal.
    action("Famille %s : %s (%s famille(s), %s article(s))",
           {famille_code, abonnement ? "famille d'abonnement" : "n'est plus d'abonnement", nombres.familles, nombres.articles});
    return nombres;
}

Changements definir_ensemble(DatabaseWorker& db, const std::set<std::string>& codes_voulus) {
    const Acte acte = exiger_droit();
    const Changements changements = db.bloc([&] {
        // The codes asked for, widened to their branches; a family reached twice counts once. An
        // empty request therefore takes the mark off everywhere.
        std::set<std::string> voulus;
        for (const auto& code : codes_voulus)
            for (auto& membre : articles_model::branche(db, code)) voulus.insert(std::move(membre));
        Changements c;
        for (const Famille& famille : familles(db)) {
            const bool voulue = voulus.contains(famille.code);
            // Only differences are written. With A and B marked and B and C wanted, C is added, A
            // is withdrawn and B is left alone.
            if (voulue == famille.est_abonnement) continue;
            (voulue ? c.ajoutees : c.retirees).insert(famille.code);
            // The model is asked about additions only; a withdrawal goes through without a
            // question.
            if (!voulue) continue;
            if (const auto motif = articles_model::motif_refus(db, famille.code, true); !motif.empty())
                throw ErreurMetier(famille.libelle + " — " + motif);
        }
        // Both writes wait until the loop has checked every addition.
        marquer(db, c.ajoutees, true);
        marquer(db, c.retirees, false);
        return c;
    });
    if (!changements.ajoutees.empty() || !changements.retirees.empty())
        action("Familles d'abonnement : +%s, -%s", {liste(changements.ajoutees), liste(changements.retirees)});
    return changements;
}

// False for an unknown family, and for one that neither bears the mark nor lies under a parent
// that does. A family that should take the mark but may not makes it throw.
bool aligner_famille(DatabaseWorker& db, const std::string& famille_code) {
    return db.bloc([&] {
        const auto famille = db.table("familles_articles").where("code", "=", famille_code).first();
        if (!famille) return false;
        if (!famille->vrai("est_abonnement")) {
            if (!articles_model::est_famille_abonnement(db, famille->texte("famille_parente_code"))) return false;
            // The model refused it before; another station may have moved goods since.
            if (const auto motif = articles_model::motif_refus(db, famille_code, true); !motif.empty()) throw ErreurMetier(motif);
        }
        // Runs for a family that was marked already, too, so that what has been put below it since
        // takes the mark as well.
        marquer(db, articles_model::branche(db, famille_code), true);
        return true;
    });
}

}  // namespace articles_abonnement
