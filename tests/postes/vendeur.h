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
/// Sells at the first register for so many seconds, and now and then at the desk, where it is paid in cash. Says a line after
/// each: "ticket 35" or "facture 120" with its milliseconds, "refus …" with the reason.
void servir(DatabaseWorker& db, unsigned graine, int secondes);
