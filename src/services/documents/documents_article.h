#pragma once
// The documents on which an article stands, and what it was sold and bought for.

#include "db/database_worker.h"

#include <array>

namespace documents_article {

struct Domaine {
    const char* libelle;
    std::vector<std::string> types;
};
/// Sales, purchases, stock.
extern const std::vector<Domaine> DOMAINES;

struct Filtre {
    std::string article;
    std::vector<std::string> types;  // of documents
};
/// The lines of the article, each with the `type_document`, `numero`, `date_document`, `statut` and `tiers_nom` of its
/// document, the latest first.
std::vector<Row> lignes(DatabaseWorker& db, const Filtre& filtre, const Page& page = {});
/// Their number as `nombre`, and the sums of the quantities and of `total_ligne_ht`.
Row totaux(DatabaseWorker& db, const Filtre& filtre);

struct Cumuls {
    double ventes_ht = 0, qte_vendue = 0, achats_ht = 0, qte_achetee = 0;
    double marge_ht = 0;  // the sales less what these goods cost now
};
/// Invoices and tickets less returns and credit notes, in base units, up to `jour` (`YYYY-MM-DD`): since the first one, in its
/// year, in its month. The same as in the reports (`services/documents/documents_comptes.h`).
std::array<Cumuls, 3> cumuls(DatabaseWorker& db, std::string_view article, const std::string& jour);

}  // namespace documents_article
