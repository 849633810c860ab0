#pragma once
// What returns and credit notes have left of the document that they name: nobody gives the same thing back twice.

#include "services/documents/ligne_document.h"

namespace avoirs {

/// A line of the document, and the quantity of it that is left.
struct Portion {
    Row ligne;
    double quantite = 0;
};
/// Its ordinary lines, those of goods already returned taken off. `types`: in SQL, what gives back.
/// `bouge`: only those that moved goods themselves, or only the others.
std::vector<Portion> restantes(DatabaseWorker& db, std::string_view numero, const std::string& types,
                               std::optional<bool> bouge = {});

/// These as lines of what gives them back, with the components of kits, at the price of then.
std::vector<LigneDocument> lignes(DatabaseWorker& db, const Row& document, const std::vector<Portion>& portions);

/// What to say of a return or a credit note that gives back, with the others of its invoice, more than that was worth; else
/// empty.
std::string excedent(DatabaseWorker& db, const Row& avoir);

/// A draft of the credit note for what was neither returned nor credited yet; gives its number. Refuses when nothing is left, and
/// names what gave it back.
std::string creer(DatabaseWorker& db, const std::string& numero);

}  // namespace avoirs
