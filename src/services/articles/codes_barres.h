#pragma once
// Gives many articles a barcode at once.

#include "db/database_worker.h"

namespace codes_barres {

enum class Portee { SANS_CODE, TOUS, ARTICLE, FAMILLE };
/// The `id`, `code` and `famille_code` of the articles concerned; `code` names the article or the family.
std::vector<Row> cibles(DatabaseWorker& db, Portee portee, std::string_view code = {});

struct Bilan {
    std::int64_t attribues = 0;
    std::vector<std::string> echecs = {};  // "code : why"
};
/// Each article is written by itself, so that one that fails stops no other. Needs the right to change articles. `avancer` is
/// told each article before its turn.
Bilan attribuer(DatabaseWorker& db, const std::vector<Row>& cibles,
                const std::function<void(std::size_t position, const std::string& code)>& avancer = {});

}  // namespace codes_barres
