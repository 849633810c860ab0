#pragma once
// What is left of a document to deliver, to bill, to give back, to credit.
//
// Binta orders ten bags. Four leave with a delivery note; an invoice bills these four and moves nothing, since they have left.
// The other six leave with their own invoice. She brings one of them back, on a return, and is granted a discount on another, on
// a credit note. Each of these lines names the one that it comes from, `ligne_origine_id`:
//
//     a line of a quote or an order       ←  of its notes and its invoices
//     a line of a note that has no order  ←  of its invoices
//     a line of an invoice                ←  of its returns and its credit notes, and of the notes that were written after it:
//                                            its goods had moved with the invoice, and do not with them
//
// So goods leave once, are billed once and come back once, in whatever order and by whatever door: who asks what is left adds up
// what was taken, and guesses nothing. An order keeps the sums on its lines, where the stock sees what it still reserves or
// awaits; a note, in its header, whether all that it has moved is billed: lists and questions find those that are not.

#include "db/database_worker.h"

#include <set>

namespace restes {

/// Whether lines of the second type come from those of the first.
bool donne(std::string_view type, std::string_view suite);

/// What a line of another document took, in the unit of the line that it comes from.
struct Prise {
    std::string numero, type_document;
    std::int64_t ligne_id = 0;
    double quantite = 0;
    double livree = 0;    // and moved itself: none on an invoice of what a note has delivered
    double prix = 0;      // of one unit, after discounts
    double unites = 1;    // in one unit of the line that took it
    Value facturee = {};  // of a receipt note: what one of its own units cost by its invoice
};

/// An ordinary line of a document, neither a title nor a component, and what came from it.
struct Ligne {
    Row ligne;                         // of `lignes_documents`, with `marchandise`: its article has a stock, or is a kit
    std::vector<Row> composants = {};  // the lines below a kit
    std::vector<Prise> prises = {};    // the oldest first; what a note has delivered itself begins them

    double quantite() const { return ligne.reel("quantite_commandee"); }
    double livree() const;
    double facturee() const;
    double a_livrer() const;           // of an invoice: what it has moved and no note names
    double a_facturer() const;         // what was delivered beyond the order is owed too
    double livree_a_facturer() const;  // by a note that no invoice has billed yet
    double a_rendre() const;           // goods that did not come back
    double a_crediter() const;         // neither came back nor was credited
};

/// So much would come back of a line of an invoice that has less to give back.
[[noreturn]] void refuser_rendu(const Row& ligne, double possible, double rendu);

/// Goods that this invoice bills have left or come in with the note that somebody changes.
[[noreturn]] void refuser_facturee(const Value& designation, const std::string& facture);

/// This note names goods of the document that somebody changes or takes away.
[[noreturn]] void refuser_suivie(const Value& numero, const std::string& bon);

std::vector<Ligne> lire(DatabaseWorker& db, const Value& numero);
/// What it asks, for `DatabaseWorker::prevoir`.
std::vector<Question> questions(const Value& numero);

// What a quote, an order or a note turns into --------------------------------------------------------------------------

/// What the next document takes of a line.
struct Part {
    std::int64_t ligne_id = 0;
    double quantite = 0;
    bool livree = false;  // a note has delivered it

    friend bool operator==(const Part&, const Part&) = default;
};
struct Suite {
    enum Quoi {
        TOUT,    // nothing was taken yet
        LIVREE,  // what notes have delivered and nobody has invoiced
        RESTE,   // what is left
        ENCORE,  // nothing is left: all of it a second time
    } quoi = TOUT;
    std::vector<Part> parts = {};
    std::vector<std::string> par = {};  // the documents that took or delivered something
    double pris = 0;                    // by them, of all lines together

    /// Nobody took anything since.
    bool tient(const Suite& depuis) const { return par == depuis.par && pris == depuis.pris; }
};
/// Of this type. What was delivered is invoiced by itself before the rest is, unless all is wanted `ensemble`.
Suite suite(DatabaseWorker& db, const Value& numero, std::string_view type_cible, bool ensemble = false);

// Writing what comes from other documents ----------------------------------------------------------------------
//
//     db.bloc([&] {
//         restes::tenir(db, origines);
//         … lines that come from them change …
//         restes::suivre(db, origines, numero);
//     });

/// The documents that lines of this one come from.
std::set<std::string> origines(DatabaseWorker& db, const Value& numero);
/// Nobody else takes of them until the end of the block.
void tenir(DatabaseWorker& db, const std::set<std::string>& documents);
struct Livree {
    double quantite = 0;   // by notes and invoices
    bool arretee = false;  // its document was cancelled, or is an order that was put away
};
/// What was delivered of each of these lines; those that are gone have none.
std::map<std::int64_t, Livree> livrees(DatabaseWorker& db, const std::set<std::int64_t>& lignes);
/// What `par` takes of them has changed. Refuses an invoice whose goods no note has delivered any more, and what would come back
/// twice. An order then reserves or awaits what is left of it, and is open as long as something is to be invoiced.
void suivre(DatabaseWorker& db, const std::set<std::string>& documents, std::string_view par);

/// Bases of former versions do not know which of their notes are billed.
void rattraper_bons(DatabaseWorker& db);

/// What the orders of these lines hold in a depot for whom they were made: it is there for them.
using Reservees = std::map<std::pair<std::string, std::string>, double>;  // by article and depot, in base units
Reservees reservees(DatabaseWorker& db, const std::set<std::int64_t>& lignes);

/// Before this schema, documents named the one that they come from, and their lines did not.
inline constexpr const char* VERSION = "0.47";
/// Links those lines that can only come from one, or from any of several that cost the same.
void rattacher_anciennes(DatabaseWorker& db);

}  // namespace restes
