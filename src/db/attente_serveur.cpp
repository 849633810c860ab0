/*
 * Refuses before locking, since a recursive mutex would let the same thread in.
 */
#include "db/attente_serveur.h"

#include "db/database_worker.h"
#include "utils/langues.h"

void attente_serveur::Verrou::lock() {
    if (en_cours) throw ErreurBase(ErreurBase::CONNEXION, tr("Le serveur tarde à répondre…"));
    std::recursive_mutex::lock();
}
