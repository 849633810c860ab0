/*
 * Passes the settings of an article family down to what depends on it: a new article takes values
 * from its family's row, and a change of point-of-sale availability or of selling below zero is
 * copied onto existing rows. Each of these two copies has a counting function, which the writing
 * function calls before its updates and within the same `bloc`. The numbers returned are therefore
 * those from before the change, and they also go into the journal line written after the bloc.
 */
#include "services/articles/familles_service.h"

#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/droits/acte.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace familles_service {

Row heritage(DatabaseWorker& db, std::string_view famille_code) {
    const auto famille = db.table("familles_articles").where("code", "=", famille_code).first();
    // An empty code or an unknown family gives an empty row, not an error.
    if (famille_code.empty() || !famille) return {};
    Row valeurs;
    // Flags are copied as they stand, since false is an answer too; the columns below are copied
    // when the family fills them in.
    for (const char* drapeau : {"suivi_stock", "vendre_en_negatif", "disponible_pos"})
        valeurs.mettre(drapeau, (*famille)[drapeau]);
    // The column of the article comes first, then that of the family: a `taux_marge_defaut` of 25
    // becomes a `taux_marge` of 25.
    for (const auto& [colonne, de_la_famille] : {std::pair{"methode_valorisation", "methode_valorisation"},
                                                 {"taux_marge", "taux_marge_defaut"},
                                                 {"unite_vente_code", "unite_vente_defaut_code"},
                                                 {"unite_achat_code", "unite_achat_defaut_code"},
                                                 {"compte_vente", "compte_vente"},
                                                 {"compte_achat", "compte_achat"},
                                                 {"compte_stock", "compte_stock"},
                                                 {"categorie_comptable_achat_code", "categorie_comptable_achat_code"},
                                                 {"categorie_comptable_vente_code", "categorie_comptable_vente_code"}})
        if (!famille->est_vide(de_la_famille)) valeurs.mettre(colonne, (*famille)[de_la_famille]);
    return valeurs;
}

Nombres a_aligner_pos(DatabaseWorker& db, const std::string& famille_code, bool disponible) {
    Nombres nombres;
    // The branch may hold the family itself, whose own articles count while it does not count as a
    // sub-family. With a branch A, B, C asked for A, the articles of the three are looked at, but
    // only B and C as families.
    for (const std::string& code : articles_model::branche(db, famille_code)) {
        const auto autres = [&](const char* table, const char* colonne) {
            return db.table(table).where(colonne, "=", code).where("disponible_pos", "=", !disponible).count();
        };
        nombres.articles += autres("articles", "famille_code");
        if (code != famille_code) nombres.familles += autres("familles_articles", "code");
    }
    return nombres;
}

static Acte exiger_droit() {
    return Acte("articles", "UPDATE", tr("Vous n'avez pas le droit de modifier les articles."));
}

Nombres repercuter_disponible_pos(DatabaseWorker& db, const std::string& famille_code, bool disponible) {
    const Acte acte = exiger_droit();
    const Nombres nombres = db.bloc([&] {
        // Counted first: once the updates have run, no article would differ and the number would
        // be 0.
        const Nombres avant = a_aligner_pos(db, famille_code, disponible);
        const Row change = {{"disponible_pos", disponible}, {"date_modification", db.maintenant_serveur()}};
        for (const std::string& code : articles_model::branche(db, famille_code)) {
            // Articles that already agree are passed over, so their `date_modification` stays as
            // it was.
            db.update("articles", change, "famille_code = ? AND disponible_pos <> ?", {code, disponible});
            if (code != famille_code) db.update("familles_articles", change, "code = ?", {code});
        }
        return avant;
    });
    action("Disponible au point de vente = %s recopié sur %s article(s) et %s sous-famille(s) de la famille %s",
           {disponible, nombres.articles, nombres.familles, famille_code});
    return nombres;
}

// Shared by the count and the update, so that both speak of the same rows. Articles managed by
// lots are left out, which the condition for families does not ask.
static constexpr const char *AUTREMENT = "vendre_en_negatif <> ?",
                            *AUTREMENT_SANS_LOTS = "vendre_en_negatif <> ? AND gere_lots = 0";

Nombres a_aligner_negatif(DatabaseWorker& db, bool permise) {
    return {.articles = db.table("articles").where_raw(AUTREMENT_SANS_LOTS, {permise}).count(),
            .familles = db.table("familles_articles").where_raw(AUTREMENT, {permise}).count()};
}

Nombres repercuter_vente_negative(DatabaseWorker& db, bool permise) {
    const Acte acte = exiger_droit();
    const Nombres nombres = db.bloc([&] {
        const Nombres avant = a_aligner_negatif(db, permise);
        const Row change = {{"vendre_en_negatif", permise}, {"date_modification", db.maintenant_serveur()}};
        db.update("articles", change, AUTREMENT_SANS_LOTS, {permise});
        db.update("familles_articles", change, AUTREMENT, {permise});
        return avant;
    });
    action("Vente en stock négatif = %s recopiée sur %s article(s) et %s famille(s)",
           {permise, nombres.articles, nombres.familles});
    return nombres;
}

}  // namespace familles_service
