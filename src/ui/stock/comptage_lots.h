#pragma once
// The stock of an article that is followed by lot is held lot by lot: each is counted by itself.

#include "db/database_worker.h"

class wxWindow;

/// True when it changed the stock.
bool compter_lots(wxWindow* parent, DatabaseWorker& db, const std::string& depot_code, const std::string& article_code);
