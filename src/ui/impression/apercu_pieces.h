#pragma once
// Documents, receipts and payslips on screen, from where they are printed or saved. What is shown is what the base holds: save
// first.
//
//     apercu_piece(this, db, PiecePdf::RECU, numero);

#include "impression/pieces_pdf.h"

class wxWindow;

/// Returns once the user has closed the preview. A box says why there is none.
void apercu_piece(wxWindow* parent, DatabaseWorker& db, PiecePdf genre, const std::string& numero);
