#include "services/articles/familles_service.h"

#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/droits/rbac.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace familles_service {

Nombres a_aligner_pos(DatabaseWorker& db, const std::string& famille_code, bool disponible) {
    Nombres nombres;
    for (const std::string& code : articles_model::branche(db, famille_code)) {
        const auto autres = [&](const char* table, const char* colonne) {
            return db.table(table).where(colonne, "=", code).where("disponible_pos", "=", !disponible).count();
        };
        nombres.articles += autres("articles", "famille_code");
        if (code != famille_code) nombres.familles += autres("familles_articles", "code");
    }
    return nombres;
}

Nombres repercuter_disponible_pos(DatabaseWorker& db, const std::string& famille_code, bool disponible) {
    rbac().exiger("articles", "UPDATE", tr("Vous n'avez pas le droit de modifier les articles."));
    const Nombres nombres = db.bloc([&] {
        const Nombres avant = a_aligner_pos(db, famille_code, disponible);
        for (const std::string& code : articles_model::branche(db, famille_code)) {
            db.update("articles", {{"disponible_pos", disponible}}, "famille_code = ? AND disponible_pos <> ?",
                      {code, disponible});
            if (code != famille_code) db.update("familles_articles", {{"disponible_pos", disponible}}, "code = ?", {code});
        }
        return avant;
    });
    action("Disponible au point de vente = %s recopié sur %s article(s) et %s sous-famille(s) de la famille %s",
           {disponible, nombres.articles, nombres.familles, famille_code});
    return nombres;
}

}  // namespace familles_service
