/*
 * Compares the size of the current MySQL schema, data and indexes together, with the InnoDB buffer
 * pool, and words the result for the user, with a setting to propose when the pool is smaller.
 */
#include "services/donnees/memoire_serveur.h"

#include "db/database_worker.h"
#include "utils/langues.h"

#include <bit>

constexpr std::int64_t MO = 1024 * 1024;

std::string MemoireServeur::dire() const {
    // The base is rounded up and the pool down: one byte of data shows as 1 Mo.
    const std::string etat = tr("Cette base occupe {base} Mo ; le serveur en garde jusqu'à {memoire} Mo en mémoire.",
                                {{"base", (base + MO - 1) / MO}, {"memoire", tampon / MO}});
    if (base <= tampon) return etat;
    // Next power of two above the size in whole Mo: 3000 gives 4096, and exactly 1024 gives 2048.
    const auto voulue = static_cast<std::int64_t>(std::bit_ceil(static_cast<std::uint64_t>(base / MO + 1)));
    return etat + "\n\n" +
           tr("C'est trop peu : des listes et des fiches se font attendre. Si la machine du serveur a assez de mémoire, demandez "
              "à "
              "son administrateur d'écrire dans la configuration, sous [mysqld] :\n\ninnodb_buffer_pool_size = {voulue}M\n\npuis "
              "de redémarrer le serveur.",
              {{"voulue", voulue}});
}

MemoireServeur memoire_serveur::lire(DatabaseWorker& db) {
    return {.base = db.fetch_scalar("SELECT SUM(data_length + index_length) FROM information_schema.tables"
                                    " WHERE table_schema = DATABASE()")
                        .entier(),
            .tampon = db.fetch_scalar("SELECT @@innodb_buffer_pool_size").entier()};
}
