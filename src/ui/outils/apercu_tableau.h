#pragma once
// What lists and reports do with a table to print.

#include "impression/tableau_imprime.h"

class DatabaseWorker;
class wxWindow;

/// Makes its PDF, with the company of the base at its head, and shows it. Throws when it can't be made.
void apercu_tableau(wxWindow* parent, DatabaseWorker& db, const TableauImprime& tableau);
