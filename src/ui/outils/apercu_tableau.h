#pragma once
// What lists and reports do with a table to print. `exporter_tableur` writes the same one as a spreadsheet, and
// `TbListCtrl::montrer` shows it.

#include "base/tableau.h"

#include <functional>

class DatabaseWorker;
class wxWindow;

/// Makes its PDF, with the company of the base at its head, and shows it. Throws when it can't be made.
void apercu_tableau(wxWindow* parent, DatabaseWorker& db, const Tableau& tableau);
/// The same for a table that is long to read: `remplir` does it beside the window, on a connection of its own, and gives false
/// when there is nothing to print. False when nothing was printed, or when the user gave up.
bool apercu_tableau(wxWindow* parent, DatabaseWorker& db, const std::function<bool(DatabaseWorker& db, Tableau&)>& remplir);
