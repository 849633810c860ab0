#pragma once
// All documents of a client or of a supplier, by type, state and day, with their totals and a printed list. Opened by the
// "Interroger" button of its sheet.

#include "modules/tiers_model.h"

class wxWindow;

/// `libelle` names the party in the title.
void interroger_tiers(wxWindow* parent, DatabaseWorker& db, tiers_model::Type type, const Value& tiers, std::string_view libelle);
