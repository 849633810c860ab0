#pragma once
// Articles, clients and suppliers by their essential fields, as phones write them. Whatever else a record holds stays, or starts
// as at the desk: the code that the options propose, the settings of the family.

#include "db/database_worker.h"
#include "passerelle/json.h"

namespace fiches_mobiles {

struct Genre {
    const char* table;
    std::vector<const char*> champs;
};
extern const std::vector<Genre> GENRES;
/// Nothing for another table.
const Genre* genre(std::string_view table);

/// Creates a record, or changes the one of this code, and gives it as it is stored. What the body holds beside the fields is
/// dropped; a refusal names them.
Row enregistrer(DatabaseWorker& db, std::string_view table, const Json& corps, const std::string& code = {});

/// Two names that people take for one: case and blanks aside.
std::string cle_nom(std::string_view nom);

}  // namespace fiches_mobiles
