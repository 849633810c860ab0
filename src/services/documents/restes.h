#pragma once
// What is left of a document to deliver, to bill, to give back, to credit.
//
// Binta orders ten bags. Four leave with a delivery note; an invoice bills these four and moves nothing, since they have left.
// The other six leave with their own invoice. She brings one of them back, on a return, and is granted a discount on another, on
// a credit note. Each of these lines names the one that it comes from, `ligne_origine_id`:
//
//     a line of a quote or an order   ←  of its notes and its invoices
//     a line of an invoice            ←  of its returns and its credit notes
//
// So goods leave once, are billed once and come back once, in whatever order and by whatever door: who asks what is left adds up
// what was taken, and guesses nothing. An order keeps the sums on its lines, where the stock sees what it still reserves or
// awaits.

#include "db/database_worker.h"

#include <set>

namespace restes {

/// What a line of another document took, in the unit of the line that it comes from.
struct Prise {
    std::string numero, type_document;
    std::int64_t ligne_id = 0;
    double quantite = 0;
    double livree = 0;  // and moved itself: none on an invoice of what a note has delivered
};

/// An ordinary line of a document, neither a title nor a component, and what came from it.
struct Ligne {
    Row ligne;                       // of `lignes_documents`
    std::vector<Prise> prises = {};  // the oldest first

    double quantite() const { return ligne.reel("quantite_commandee"); }
    double livree() const;
    double facturee() const;
    double a_livrer() const;
    double a_facturer() const;          // what was delivered beyond the order is owed too
    double livree_a_facturer() const;   // by a note that no invoice has billed yet
    double a_rendre() const;            // goods that did not come back
    double a_crediter() const;          // neither came back nor was credited
};

std::vector<Ligne> lire(DatabaseWorker& db, const Value& numero);
/// What it asks, for `DatabaseWorker::prevoir`.
std::vector<Question> questions(const Value& numero);

/// Before this schema, documents named the one that they come from, and their lines did not.
inline constexpr const char* VERSION = "0.47";
/// Links those lines that can only come from one, or from any of several that cost the same.
void rattacher_anciennes(DatabaseWorker& db);

}  // namespace restes
