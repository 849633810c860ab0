#pragma once
// The lots that a confirmed line takes, or comes in with, settled with the user before it is written.

#include "services/documents/document_en_cours.h"

class wxWindow;

/// For `ligne`, new or in the place of one of the document's: none where there is nothing to choose, nothing when the user gives
/// up.
std::optional<std::vector<lots_service::PartDeLot>> choisir_les_lots(wxWindow* fenetre, DatabaseWorker& db,
                                                                     DocumentEnCours& piece, const LigneDocument& ligne);
