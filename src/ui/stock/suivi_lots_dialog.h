#pragma once
// What there is of each lot and when it expires, for the articles followed by lot: one of them, or all.

#include <string>

class DatabaseWorker;
class wxWindow;

/// An article that is not followed by lot counts as none.
void suivre_lots(wxWindow* parent, DatabaseWorker& db, const std::string& article_code = {});
