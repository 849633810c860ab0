#pragma once
// Titles that divide a quote or a sales invoice into sections and sub-sections, each with its subtotal. They put lines in
// order and change no amount.
//
// A title opens a group that goes on to the next title of its level, or to a line that closes it. Each change is one block,
// after which the lines are read again. Refusals are ErreurMetier.

#include "services/documents/ligne_document.h"

#include <functional>

namespace sections_documents {

/// Do documents of this type have sections?
bool acceptees(std::string_view type_document);

// Changes of the stored document; lines go by their id -----------------------------------------------------------

/// Adds a title, of level 1 or 2, before a line or at the end; gives its id.
std::int64_t ajouter(DatabaseWorker& db, const std::string& numero, const std::string& titre, int niveau, std::int64_t avant = 0);
void renommer(DatabaseWorker& db, const std::string& numero, std::int64_t id, const std::string& titre);
/// Takes a title away; the lines of its group stay.
void supprimer(DatabaseWorker& db, const std::string& numero, std::int64_t id);
enum class Vers { HAUT, BAS };
/// Moves a title with its group, or an article with its components, by one step. False where there is nowhere to go.
bool deplacer(DatabaseWorker& db, const std::string& numero, std::int64_t id, Vers vers);
/// Moves lines that were just written behind the group of a title, or behind the last ones that were put there; gives the id
/// of the last. In the block that wrote them.
std::int64_t placer_apres_groupe(DatabaseWorker& db, const std::string& numero, const std::vector<std::int64_t>& nouvelles,
                                 std::int64_t titre, std::int64_t apres = 0);

// The document as it is shown and printed ------------------------------------------------------------------------

/// A line, or the subtotal of a group.
struct Entree {
    int index = -1;             // of the line; -1 for a subtotal
    int niveau_sous_total = 0;  // 1 or 2, 0 for a line

    // Of a subtotal.
    std::string titre = {}, titre_parent = {};
    int index_titre = -1, index_fin = -1;  // the lines that open and close the group
    double montant = 0;
};
std::vector<Entree> avec_sous_totaux(
    const std::vector<LigneDocument>& lignes,
    const std::function<double(const LigneDocument&)>& montant = &LigneDocument::montant_avant_pied);

}  // namespace sections_documents
