#pragma once
// The lines that a phone sends with their essential fields only, completed and priced as at the desk.
//
// A price that is missing is that of the catalogue; one that is sent is taken as it is. A discount beyond what the
// client may get is brought down, and said in the warnings; where he was promised that price, it is refused.

#include "services/documents/prix_document.h"

#include <array>

namespace lignes_recues {

/// Whatever else a line holds is ignored.
inline constexpr std::array CHAMPS = {
    "id",     "article_code", "designation",     "quantite",           "prix_unitaire_ht", "prix_unitaire_ttc",
    "remise", "lot_numero",   "date_expiration", "conditionnement_id", "quantite_base"};

/// The line to write for the received line of this rank, from 0. `stockee` is the row of `lignes_documents` that it
/// rewrites, empty for a new line: what was not sent stays as it was. Throws a RefusDocument; writes nothing.
LigneDocument planifier(DatabaseWorker& db, PrixDocument& prix, std::size_t rang, const Row& recue, const Row& stockee,
                        std::vector<std::string>& avertissements, bool prix_promis = false);

}  // namespace lignes_recues
