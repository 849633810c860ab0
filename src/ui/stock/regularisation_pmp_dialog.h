#pragma once
// Stock whose average cost can't be true, found and put right.

class DatabaseWorker;
class wxWindow;

/// True when something was.
bool regulariser_pmp(wxWindow* parent, DatabaseWorker& db);
