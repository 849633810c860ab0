#pragma once
// Which kinds of document (`modules/types_documents.h`) the company works with.

#include "modules/types_documents.h"

#include <map>

namespace types_visibles {

/// Those that menus offer, by code: none while invoicing is switched off.
std::vector<types_documents::TypeDocument> offerts(DatabaseWorker& db);

/// The drafts and the orders under way of a type: hidden, they would hold goods that nobody sees.
std::int64_t documents_en_attente(DatabaseWorker& db, std::string_view code);
/// Takes them out of the lists and their goods out of the stock, for good; gives their number. What was sold or bought stays as
/// it is.
std::int64_t archiver_en_attente(DatabaseWorker& db, std::string_view code);

/// Shows and hides types for everybody who works on the base, by code, all or nothing. What waits in a type that is hidden is
/// archived. Administrators alone may.
void definir(DatabaseWorker& db, const std::map<std::string, bool>& types);

}  // namespace types_visibles
