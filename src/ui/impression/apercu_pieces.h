#pragma once
// Documents, receipts and payslips on screen, from where they are printed or saved; and straight into a file. What is shown
// is what the base holds: save first.
//
//     apercu_piece(this, db, PiecePdf::RECU, numero);

#include "impression/pieces_pdf.h"

#include <optional>

class wxWindow;

/// Returns once the user has closed the preview. A box says why there is none.
void apercu_piece(wxWindow* parent, DatabaseWorker& db, PiecePdf genre, const std::string& numero);

/// Writes it where the user says. Gives the file; nothing when he gave up, or after a box that says what failed.
std::optional<std::filesystem::path> exporter_piece(wxWindow* parent, DatabaseWorker& db, PiecePdf genre,
                                                    const std::string& numero);
