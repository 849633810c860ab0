#pragma once
// A MySQL or MariaDB server reads from its disk what its memory doesn't hold. With that of a new installation, a base that has
// grown becomes slow.

#include <cstdint>
#include <string>

class DatabaseWorker;

struct MemoireServeur {
    std::int64_t base = 0, tampon = 0;  // bytes: of the tables, and of what the server keeps of them

    /// Ready to show: both, and what the administrator of the server should change, if anything.
    std::string dire() const;
};

namespace memoire_serveur {

MemoireServeur lire(DatabaseWorker& db);

}  // namespace memoire_serveur
