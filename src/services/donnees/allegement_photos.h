#pragma once
// Photos that articles had before new ones were made light (`images/photos.h`): they are made light too, each under its name as
// long as its format stays.

#include "db/database_worker.h"

namespace allegement_photos {

struct Inventaire {
    std::size_t citees = 0, presentes = 0;
    std::uintmax_t octets = 0;  // of those that are there
};
/// Reads no picture.
Inventaire inventaire(DatabaseWorker& db);

struct Bilan {
    std::size_t examinees = 0, allegees = 0, inchangees = 0, absentes = 0, echecs = 0;
    std::uintmax_t avant = 0, apres = 0;  // bytes of those examined
    bool interrompu = false;
};
/// Told before each photo how many are done; false ends the work there.
using Progression = std::function<bool(std::size_t faites, std::size_t total)>;
/// Refused to who may not change articles. A photo that fails stays as it was, and the others go on.
Bilan alleger(DatabaseWorker& db, const Progression& progression = {});

}  // namespace allegement_photos
