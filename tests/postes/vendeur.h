#pragma once
// A seller who never stops: he saves, changes, validates, transforms and cancels documents and moves stock, at random.

class DatabaseWorker;

/// Says a line after each: "fait", "refusé", or what went wrong. Ends with the process.
[[noreturn]] void vendre_sans_arret(DatabaseWorker& db, unsigned graine);
