/*
 * Inserts rows in order inside one `bloc` of the worker and collects their keys; an empty list
 * does nothing.
 */
#include "db/insertion.h"

#include "db/lectures_groupees.h"

std::vector<Value> inserer_lignes(DatabaseWorker& db, std::string_view table, const std::vector<Row>& lignes) {
    if (lignes.empty()) return {};
    const LecturesGroupees ensemble(db);
    return db.bloc([&] {
        std::vector<Value> cles;
        for (const Row& ligne : lignes) cles.push_back(db.insert(table, ligne));
        return cles;
    });
}
