#include "db/insertion.h"

#include "db/pilote.h"

#include <utility>

void inserer_lignes(DatabaseWorker& db, std::string_view table, const std::vector<Row>& lignes) {
    db.bloc([&] {
        std::string sql;
        std::vector<Params> ensemble;
        for (const Row& ligne : lignes) {
            std::string sien = Pilote::insertion(table, ligne);
            if (sien != sql && !ensemble.empty()) db.execute_many(sql, std::exchange(ensemble, {}));
            sql = std::move(sien);
            ensemble.push_back(ligne.valeurs());
        }
        if (!ensemble.empty()) db.execute_many(sql, ensemble);
    });
}
