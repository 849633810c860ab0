#pragma once
// The articles whose labels one prints, with the prices of the day.

#include "impression/etiquettes_pdf.h"

class DatabaseWorker;

struct PorteeEtiquettes {
    enum Genre { ARTICLE, FAMILLE, TOUS } genre = ARTICLE;
    std::string code = {};  // of the article or the family
};
/// By code, those without a barcode included. Prices with taxes are those of a sale without tariff or discount.
std::vector<ArticleEtiquette> charger_etiquettes(DatabaseWorker& db, const PorteeEtiquettes& portee);

/// The kind of barcode that the company chose: "EAN13", "EAN8", "CODE128".
std::string type_code_barres(DatabaseWorker& db);
