#pragma once
// Documents that a phone sends whole, with their essential fields only: completed, priced, checked against the stock and
// written in one block, or not at all.

#include "services/documents/documents_service.h"

#include <array>

namespace documents_recus {

/// Whatever else a header holds is ignored.
inline constexpr std::array CHAMPS = {"tiers_code",     "date_document",      "date_echeance",
                                      "depot_code",     "reference_externe",  "objet",
                                      "notes_internes", "mode_paiement_code", "taux_remise_global"};

struct Recu {
    std::string type_document = {};  // of a new document
    std::string numero = {};         // of the one to modify, whose party and depot stay
    Row entete = {};                 // of `CHAMPS`; what is missing stays, or takes the desk's default
    /// Of `lignes_recues::CHAMPS`. They take the place of the stored ones: a line with its `id` changes it, one that is not
    /// sent goes. Nothing leaves them all as they are.
    std::optional<std::vector<Row>> lignes = {};
    bool prix_promis = false;  // the client was told these prices: a discount that goes too far is refused, not brought down
    bool valider = false;
    Accord accord = {};           // what the user insists on
    std::string session_id = {};  // the presence that asks, this program's own when empty
};
struct Enregistre {
    documents_service::Document document;
    std::vector<std::string> avertissements;  // what was not done quite as asked
};
/// Throws a RefusDocument. Outside any block, since it takes numbers.
Enregistre enregistrer(DatabaseWorker& db, const Recu& recu);

}  // namespace documents_recus
