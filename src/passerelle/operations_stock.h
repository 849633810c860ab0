#pragma once
// Goods that come in by hand, which a purchase without supplier or payment is too.

#include "passerelle/sessions.h"

namespace operations {

Json entrer_en_stock(DatabaseWorker& db, const Contexte& contexte, const Json& args);

}  // namespace operations
