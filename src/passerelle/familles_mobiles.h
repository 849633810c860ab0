#pragma once
// Families of articles, as phones and the lots that they send make them: from a name alone.

#include "db/database_worker.h"
#include "passerelle/json.h"

namespace familles_mobiles {

/// The name, put in order. Refuses one that is empty, too long, or taken by another family than `sauf`.
std::string verifier_nom(DatabaseWorker& db, std::string_view libelle, std::string_view sauf = {});
/// The code, derived from the name unless given, is made free. Gives the row.
Row creer(DatabaseWorker& db, const std::string& libelle, const std::string& code = {});
/// Changes these columns, and gives the row.
Row modifier(DatabaseWorker& db, const std::string& code, const Row& change);

/// The code that a name proposes: "Épicerie fine" gives EPICERIEFINE, and what has no letter FAM.
std::string code_depuis_nom(std::string_view libelle, std::size_t longueur = 12);
/// `voulu`, or with a number behind it when a record of the table has it.
std::string code_libre(DatabaseWorker& db, std::string_view table, const std::string& voulu);

/// The photo that "jpeg" holds, as a file; nothing when it is empty. Refuses what is no JPEG, or weighs over 8 MB.
std::optional<std::string> lire_photo(const Json& args);

}  // namespace familles_mobiles
