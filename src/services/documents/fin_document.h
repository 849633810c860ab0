#pragma once
// When a document becomes final, and what it still owes from then on. Validation, payments, subscriptions, the till and
// transformations all end here, in the block that wrote the document:
//
//     db.bloc([&] {
//         …;
//         fin_document::finir(db, numero);
//     });
//
// Nothing else writes `VALIDE`, `PARTIEL`, `REGLE` or `date_validation`, nor `montant_regle` and `montant_restant` once the
// header exists.
//
// A rule on documents is one line of `REGLES` (fin_document.cpp): it says what stands against a change. Whatever writes
// documents meets it without asking, in the block that writes: when one begins to be owed, comes to more, or becomes final. What
// it refuses is undone whole; the caller asks his user and writes again with his `Accord`.

#include "services/documents/refus_document.h"
#include "services/stock/lots_service.h"

namespace fin_document {

/// What a document becomes. A rule looks at what concerns it, and has nothing to say where that is empty.
struct Changement {
    Row entete;              // with what it now comes to and owes
    bool final = false;      // it is, or becomes so
    bool compte = false;     // what was a draft is owed from now on
    bool augmente = true;    // more is owed on it than before
    Besoins sorties = {};    // goods about to leave the stock, beyond those that have left
    Besoins reservees = {};  // by the orders that these goods deliver
};
/// Refuses with a RefusDocument what the rules forbid. `finir` and `suivre` ask it about what is owed; who writes lines, about
/// their goods before he writes them. How far a price may go below the catalogue's is known by a `PrixDocument`.
void exiger(DatabaseWorker& db, const Changement& changement, const Accord& accord = {});

/// Sales on credit are forbidden: a document of this type stays a draft until it is paid.
bool se_paie_comptant(DatabaseWorker& db, std::string_view type_document);
/// The status that a new document of this type begins with.
std::string statut_initial(DatabaseWorker& db, std::string_view type_document);

/// Makes the document final, or refuses with a RefusDocument. One that is final already stays so.
void finir(DatabaseWorker& db, std::string_view numero, const Accord& accord = {});

/// What was a draft counts from now on, or is owed by somebody else, or no longer paid at once: its rules are asked anew.
void compter(DatabaseWorker& db, std::string_view numero, const Accord& accord = {});

/// So much more was paid on it; less, when it is negative. A payment makes the document final; where sales on credit are
/// forbidden, the one that leaves nothing due.
void payer(DatabaseWorker& db, std::string_view numero, double montant);

/// Its total, its state or its origin changed: brings up to date what it owes, with the invoice that it names or the credit notes
/// that name it, and the status of those that are final. Rules are asked when it comes to more.
void suivre(DatabaseWorker& db, std::string_view numero, const Accord& accord = {});
/// The same for who holds it and has its row: `changes` are columns that he changes, written with what follows from them.
/// `sans_avoir`: he knows that no credit note names it.
void suivre(DatabaseWorker& db, const Row& entete, const Row& changes, const Accord& accord = {}, bool sans_avoir = false);

/// What documents owe in a base that an older version wrote, or whose money has other coins now: credit notes that lowered no
/// invoice, and what no coin can pay.
void rattraper(DatabaseWorker& db);

}  // namespace fin_document
