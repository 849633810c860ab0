#pragma once
// The cash registers: a tab of the parameters, and the same list in a window of its own.

class DatabaseWorker;
class wxWindow;

void gerer_les_caisses(wxWindow* parent, DatabaseWorker& db);
