#pragma once
// The cash register that payments and tickets use when nobody names one.

#include "db/base_model.h"

/// While cash or point of sale is switched on, makes sure that there is one: marks the first register, or creates
/// "CAI-01". A register that the company designated stays. Gives what was created or marked.
std::optional<BaseModel> assurer_caisse_defaut(DatabaseWorker& db);
