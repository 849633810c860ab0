#pragma once

#include <string>

class DatabaseWorker;
class wxWindow;

/// Opens the window that posts the pieces of a period, over these days. True when it wrote something.
bool generer_ecritures(wxWindow* parent, DatabaseWorker& db, const std::string& debut, const std::string& fin);
