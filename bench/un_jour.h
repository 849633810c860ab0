#pragma once
// What a station does beside its first day on a base that was made for measures.

#include "base/fichiers.h"
#include "migrations/schema.h"
#include "modules/dettes.h"
#include "services/caisse/rapport_caisse.h"
#include "services/donnees/journal_sqlite.h"
#include "services/postes/statistiques.h"
#include "services/stock/liste_mouvements.h"

inline void passer_un_jour(DatabaseWorker& db, const std::string& base) {
    appliquer_schema(db);
    const auto continuer = [] { return true; };
    dettes::additionner_rendus(db, continuer);
    rapport_caisse::numeroter_les_anciennes(db, continuer);
    statistiques::tenir(db);
    liste_mouvements::preparer(db);
    journal_sqlite::retenir(fichiers::en_chemin(base));
}
