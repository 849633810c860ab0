#pragma once
// What runs short, how much of it to buy, and from whom: one order a supplier.

class DatabaseWorker;
class wxWindow;

/// True when orders were made.
bool proposer_commandes(wxWindow* parent, DatabaseWorker& db);
