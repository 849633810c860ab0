#pragma once
// Price categories with what they price, and the campaigns of the day.

#include "db/database_worker.h"

namespace tarification_model {

/// The price categories in use, the company's default first.
std::vector<Row> types_actifs(DatabaseWorker& db);
/// The prices of a category, each with the `designation` of its article.
std::vector<Row> articles_du_tarif(DatabaseWorker& db, std::string_view tarif);
/// The prices of an article in the categories in use, each with `libelle_tarif` and `est_defaut`, the default first.
std::vector<Row> tarifs_de_l_article(DatabaseWorker& db, std::string_view article);
/// The clients listed under a category, each with its `raison_sociale`.
std::vector<Row> clients_du_tarif(DatabaseWorker& db, std::string_view tarif);

std::int64_t promotions_en_cours(DatabaseWorker& db);

}  // namespace tarification_model
