#pragma once
// Buying in one unit and selling in another. Stock, costs and the prices of an article's record are in its base unit;
// a document line is in the unit of its packaging, and keeps the number of base units in one: its coefficient.

#include "db/database_worker.h"
#include "modules/documents_model.h"

namespace conditionnements_service {

/// The packaging that stands for the base unit itself, once chosen; null means that none was.
inline constexpr std::int64_t UNITE_DE_BASE = 0;
/// The unit that the article is bought in, chosen again after another; it is stored as null.
inline constexpr std::int64_t UNITE_D_ACHAT = -1;

/// A packaging as it applies to an article on one side: the article's own terms first.
struct Conditionnement {
    std::int64_t id = 0;
    std::string code, libelle;
    double contenu = 1;             // base units in one
    bool contenu_variable = false;  // a roll, a bar: measured when it comes in
    double prix_propre = 0;         // without taxes, of one packaging; 0 when it has none
    std::string code_barre = {};
    bool propre_a_l_article = false;

    /// The price that stands for the unit price of a line, whatever the record says; 0 when there is none.
    double prix_impose() const { return contenu_variable ? 0 : prix_propre; }
};
/// In use or not. Nothing for an id that names none.
std::optional<Conditionnement> lire(DatabaseWorker& db, std::string_view article_code, std::int64_t id, Sens sens);

/// An article in one of its packagings.
struct Colis {
    std::string article_code;
    std::int64_t id = 0;
};
/// What this barcode names: an article's own packaging, or one that a single article comes in.
std::optional<Colis> par_code_barre(DatabaseWorker& db, std::string_view code_barre, Sens sens);

/// Of a line without packaging: the purchase unit of the article's record, or 1 on a sale.
double coefficient_par_defaut(DatabaseWorker& db, std::string_view article_code, Sens sens);
/// The name of a purchase unit that holds so many base units: "Carton de 12".
std::string libelle_unite_achat(std::string_view unite, double coefficient);
/// What a stored line is counted in; empty for the base unit. Its row was read with these columns of the line `l`.
extern const char* const COLONNES_LIBELLE;
std::string libelle_de_ligne(const Row& ligne);

}  // namespace conditionnements_service
