#pragma once
// People who never stop: each does at random what his work allows.

#include <functional>

class DatabaseWorker;

/// Does it again and again, and says a line after each: "fait", "refusé", or what went wrong. Ends with the process.
[[noreturn]] void sans_arret(DatabaseWorker& db, const std::function<void()>& travailler);

/// Saves, changes, validates, transforms and cancels documents and moves stock.
[[noreturn]] void vendre_sans_arret(DatabaseWorker& db, unsigned graine);
/// Opens the first register, sells there, parks, cancels, invoices, pauses and closes.
[[noreturn]] void encaisser_sans_arret(DatabaseWorker& db, unsigned graine);
/// Receives, pays, refunds, moves and cancels money, and closes the register.
[[noreturn]] void payer_sans_arret(DatabaseWorker& db, unsigned graine);
