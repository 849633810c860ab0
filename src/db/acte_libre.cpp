#include "db/acte_libre.h"

#include "db/base_model.h"
#include "db/script_sql.h"

static thread_local int ouverts = 0;

ActeLibre::ActeLibre() {
    ++ouverts;
}

ActeLibre::~ActeLibre() {
    --ouverts;
}

void ActeLibre::exiger([[maybe_unused]] std::string_view sql) {
#ifndef NDEBUG
    if (ouverts > 0 || !script_sql::change_des_lignes(sql) || modeles::utilisateur_au_travail().est_null()) return;
    throw std::logic_error("Written for a user outside of any act: " + std::string(sql));
#endif
}
