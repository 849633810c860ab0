/*
 * Makes sure that a default register exists, marking a row already in caisses rather than creating
 * one, and gives nothing back when there was nothing to do or the save failed.
 */
#include "services/caisse/caisse_defaut.h"

#include "db/acte_libre.h"
#include "modules/modeles.h"
#include "services/societe/modules_optionnels.h"
#include "utils/langues.h"

std::optional<BaseModel> assurer_caisse_defaut(DatabaseWorker& db) {
    const ActeLibre acte;
    const auto modules = modules_optionnels::modules_ouverts(db);
    if (!modules.contains(Module::CAISSE) && !modules.contains(Module::POS)) return {};
    if (modeles::par_defaut(db, CAISSES)) return {};

    // Active registers come first, then the lowest id: with 1 inactive and 2 active, 2 is marked.
    // An inactive one still counts, so none is created beside it.
    const auto premiere = db.fetch_one("SELECT id FROM caisses ORDER BY est_actif DESC, id");
    const auto depot = premiere ? std::nullopt : modeles::par_defaut(db, DEPOTS);
    BaseModel caisse =
        premiere
            ? modeles::par_cle(db, CAISSES, (*premiere)["id"]).value()
            : BaseModel(
                  db, CAISSES,
                  {{"code", "CAI-01"}, {"libelle", tr("Caisse principale")}, {"depot_code", depot ? (*depot)["code"] : Value()}});
    if (!caisse.mettre("est_par_defaut", 1).save()) return {};
    return caisse;
}
