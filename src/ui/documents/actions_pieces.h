#pragma once
// What one does with a whole document, from its own window as from a list: each asks what it has to, and says why it can't be
// done.

#include "db/database_worker.h"

class wxWindow;

/// A document that another gave.
struct PieceCreee {
    std::string type_document, numero;
};

/// Asks what a quote or an order turns into.
std::optional<PieceCreee> transformer_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero);
/// A new draft with the same lines.
std::optional<PieceCreee> dupliquer_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero);
/// A credit note for what nothing gave back yet.
std::optional<PieceCreee> creer_avoir(wxWindow* parent, DatabaseWorker& db, const std::string& numero);

/// True once it is done.
bool deduire_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero);
bool annuler_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero);
bool supprimer_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero);
