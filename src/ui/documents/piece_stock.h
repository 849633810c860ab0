#pragma once
// What a confirmed line does to the stock, settled with the user before it is written: shortages he may accept, the
// components of a composed article, and the lots that serve it.

#include "services/documents/document_saisie_service.h"
#include "services/documents/ecriture_documents.h"

class wxWindow;

/// The documents that a line belongs to.
struct ContextePiece {
    std::string type_document;
    std::optional<bool> suit_le_stock = {};  // of a stored one: `effet_stock::piece_suit_le_stock`
};

/// The lines to write for `ligne`, which may replace one of `lignes`; nothing when the user gives up or may not go on.
std::optional<ecriture_documents::LigneComplete> regler_le_stock(wxWindow* fenetre, DatabaseWorker& db, PrixDocument& prix,
                                                                 const ContextePiece& piece, const LigneDocument& ligne,
                                                                 const std::vector<LigneDocument>& lignes);
