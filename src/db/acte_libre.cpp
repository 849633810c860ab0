/*
 * Links the acts open on a thread through autour_, innermost first, and in a debug build checks
 * each writing against the innermost one; finir_bloc settles what a block had held back in ecrit_.
 */
#include "db/acte_libre.h"

#include "db/base_model.h"
#include "db/script_sql.h"

#include <utility>

static thread_local ActeLibre* ouvert = nullptr;

ActeLibre::ActeLibre() : ActeLibre(LIBRE) {}

ActeLibre::ActeLibre(Genre genre) : autour_(ouvert), genre_(genre) {
    ouvert = this;
}

ActeLibre::~ActeLibre() {
    ouvert = autour_;
}

void ActeLibre::exiger([[maybe_unused]] std::string_view sql) {
#ifndef NDEBUG
    if (!script_sql::change_des_lignes(sql)) return;
    if (!ouvert) {
        if (modeles::utilisateur_au_travail().est_null()) return;
        throw std::logic_error("Written for a user outside of any act, which asks for his right (services/droits/acte.h): " +
                               std::string(sql));
    }
    if (ouvert->genre_ == LIBRE) return;
    if (ouvert->a_ecrit_) throw std::logic_error("An act writes twice, without a `db.bloc` around both: " + std::string(sql));
    (DatabaseWorker::dans_un_bloc() ? ouvert->ecrit_ : ouvert->a_ecrit_) = true;
#endif
}

void ActeLibre::finir_bloc(bool reussi) {
    // A block that failed kept nothing, so a_ecrit_ goes back to false and the act may write
    // again.
    for (ActeLibre* acte = ouvert; acte; acte = acte->autour_)
        if (std::exchange(acte->ecrit_, false)) acte->a_ecrit_ = reussi;
}
