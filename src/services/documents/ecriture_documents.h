#pragma once
// The writing of a document: its header, its lines with their taxes, its totals. Everything that changes a document is
// made of these, in one block:
//
//     db.bloc([&] {
//         const Row entete = regles_documents::tenir_pour_modifier(db, numero);
//         ecriture_documents::ecrire_ligne(db, entete, ligne);
//         ecriture_documents::recalculer_totaux(db, entete);
//     });
//
// Triggers of the schema move the stock as the lines change.

#include "services/documents/ligne_document.h"
#include "services/documents/refus_document.h"
#include "services/stock/lots_service.h"

namespace ecriture_documents {

/// Writes the header of a new document and gives its row. What the type and the record of the party decide fills what `donnees`
/// leaves out. Without a `numero` it reserves one, which no block allows. A document is not final before it has its lines: see
/// `fin_document.h`.
Row creer_entete(DatabaseWorker& db, const std::string& type_document, const Row& donnees, const std::string& numero = {});
/// Refuses a frozen document. Its number, type, side and effect on stock never change, and it is neither validated nor
/// cancelled so: `documents_service` does both, with all that goes with them.
void modifier_entete(DatabaseWorker& db, std::int64_t id, const Row& donnees, const Accord& accord = {});
/// For who gives a document another number all the same, in his block: its lines follow by themselves, and their stock movements,
/// which are known by a name that begins with it, do so here.
void suivre_numero(DatabaseWorker& db, const std::string& ancien, const std::string& nouveau);

// Lines. `entete` is the row of their document, which says what they do to the stock; the rights were checked ------

/// Inserts the line, or rewrites the one that has its id; gives its id. On an order, what was delivered and invoiced stays.
std::int64_t ecrire_ligne(DatabaseWorker& db, const Row& entete, const LigneDocument& ligne);

/// Inserts these lines together, with their taxes: ordinary ones, each at its position.
void ajouter_lignes(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& lignes);

/// The prices and taxes of a stored line, nothing that moves stock.
void ecrire_montants(DatabaseWorker& db, const LigneDocument& ligne);
/// Takes a line away, with the components of a composed article. Refuses one of a quote or an order that was delivered, even in
/// part.
void supprimer_ligne(DatabaseWorker& db, const Row& entete, std::int64_t id);
/// These alone, for who writes them anew.
void supprimer_composants(DatabaseWorker& db, std::int64_t id);
/// Numbers these rows from 1 as they stand, and writes those whose number changes.
void numeroter(DatabaseWorker& db, const std::vector<Row>& lignes);
/// Holds the stock of all its articles until the end of the block, for who changes many of its lines.
void retenir_stock(DatabaseWorker& db, const Row& entete);
/// Takes the document out of the stock and leaves its lines to be read: an order awaits nothing more, goods come back.
void liberer_stock(DatabaseWorker& db, const Row& entete);

/// Lines in their order: their places and what they come to.
std::vector<Row> lignes_stockees(DatabaseWorker& db, const Value& numero);
Question question_lignes(const Value& numero);
/// `entete` was read in this block. Brings the totals of the header up to date with the stored lines, and the average cost with
/// what changed. `pied` is a new footer discount.
void recalculer_totaux(DatabaseWorker& db, const Row& entete, std::optional<double> pied = {}, const Accord& accord = {});
/// The same for who knows what its lines come to; `sans_avoir`: and that no credit note names it.
void ecrire_totaux(DatabaseWorker& db, const Row& entete, const TotauxDocument& totaux, std::optional<double> pied,
                   const Accord& accord = {}, bool sans_avoir = false);

}  // namespace ecriture_documents
