#pragma once
// The articles whose labels one prints, with the prices of the day.

#include "impression/etiquettes_pdf.h"

class DatabaseWorker;

struct PorteeEtiquettes {
    enum Genre { ARTICLE, FAMILLE, TOUS } genre = ARTICLE;
    std::string code = {};  // of the article or the family
};
/// By code, those without a barcode included. Prices are those that the till asks of anybody, but for promotions, which end
/// before the label is changed.
std::vector<ArticleEtiquette> charger_etiquettes(DatabaseWorker& db, const PorteeEtiquettes& portee);

/// The kind of barcode that the company chose: "EAN13", "EAN8", "CODE128".
std::string type_code_barres(DatabaseWorker& db);
