#pragma once
// What returns and credit notes give back of an invoice: nobody gets the same thing back twice, nor more than he paid.

#include "services/documents/ligne_document.h"

namespace avoirs {

/// So much of a line of the invoice, in its own unit.
struct Portion {
    std::int64_t ligne_id = 0;
    double quantite = 0;
};
/// These as lines of what gives them back, at the price of then: with the lots and the components that had left, be it with a
/// delivery note. Once something was given back, all of them together are worth no more than what is left.
std::vector<LigneDocument> lignes(DatabaseWorker& db, const Row& facture, const std::vector<Portion>& portions);

/// What to say of a return or a credit note that gives back, with the others of its invoice, more than that was worth; else
/// empty.
std::string excedent(DatabaseWorker& db, const Row& avoir);

/// A draft of the credit note for what was neither returned nor credited yet; gives its number. Refuses when nothing is left, and
/// names what gave it back.
std::string creer(DatabaseWorker& db, const std::string& numero);

}  // namespace avoirs
