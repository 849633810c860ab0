#pragma once
// The codes proposed for new records: references and barcodes of articles, codes of clients, suppliers and employees.
// Nothing is reserved: when another station takes the code first, the save says so.

#include "db/database_worker.h"

namespace generateur_codes {

/// "ART-000042", or after the root that the family gives its articles.
std::string generer_reference_article(DatabaseWorker& db, std::string_view famille_code = {});
/// "EAN13", "EAN8" or "CODE128", as the options say unless told. Throws an ErreurMetier when the root leaves no number.
std::string generer_code_barre(DatabaseWorker& db, std::string_view famille_code = {}, std::string_view type_code = {});

/// Who begins has no codes of his own yet: all of them are proposed from now on, barcodes apart.
void proposer_les_codes(DatabaseWorker& db);

enum class Entite { CLIENT, FOURNISSEUR, EMPLOYE };
/// The options ask for a proposal.
bool generation_auto_active(DatabaseWorker& db, Entite entite);
std::string generer_code_tiers(DatabaseWorker& db, Entite entite);

/// For a row of a short list, from its label: "Frais de mission" gives FRAISDEMISSI on 12, then FRAISDEMI2. At least
/// `minimum` characters, filled with X.
std::string generer_code_liste(DatabaseWorker& db, std::string_view table, std::string_view libelle, std::size_t longueur,
                               std::size_t minimum);

}  // namespace generateur_codes
