#pragma once
// How the lines of a `DocumentEnCours` become those that are stored: what moves the stock is held, tried against the rules, split
// over its lots and, for composed articles, over components. In the block that holds the document.

#include "services/documents/ligne_document.h"
#include "services/documents/refus_document.h"
#include "services/documents/reprises.h"
#include "services/stock/lots_service.h"

namespace ecriture_lignes {

/// The line over these lots, one line a lot; what they come to makes what it comes to, to the cent. The first keeps its place.
std::vector<LigneDocument> sur_lots(const LigneDocument& ligne, const std::vector<lots_service::PartDeLot>& lots);

/// Stored, they would say the same.
bool identiques(const LigneDocument& a, const LigneDocument& b);

struct Demande {
    const Row& entete;                    // of the document, held
    std::vector<LigneDocument> stockees;  // its lines, as they were last read
    std::vector<LigneDocument> voulues;   // and as they are to be, in their order
    double pied = 0;                      // the footer discount
    const Accord& accord;                 // what the user insists on
    reprises::Places vacantes = {};       // left by lines that went before
    bool nouvelle = false;                // the document was made in this block
};
struct Ecrites {
    std::vector<LigneDocument> lignes;  // new ones may be known by their number alone, until they are read again
    reprises::Places vacantes;
    std::vector<std::string> avertissements = {};
};
/// What writing new lines will ask, once their goods are held: for `DatabaseWorker::prevoir`.
std::vector<Question> questions(const Value& numero, const std::vector<LigneDocument>& voulues);
/// Refuses what the rules forbid already, before a number is spent. Outside any block, where nothing is held.
void exiger(DatabaseWorker& db, Demande demande);
/// Writes the differences and brings the totals up to date. Refuses what another station has changed meanwhile.
Ecrites ecrire(DatabaseWorker& db, Demande demande);

}  // namespace ecriture_lignes
