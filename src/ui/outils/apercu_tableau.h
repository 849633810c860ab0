#pragma once
// How lists and reports show what they print. The program connects it to the printing layer; until then they say that
// printing is not available.

#include "impression/tableau_imprime.h"

#include <functional>

class DatabaseWorker;
class wxWindow;

/// Makes the PDF and shows it; throws when it can't be made.
using ApercuTableau = std::function<void(wxWindow* parent, DatabaseWorker& db, const TableauImprime& tableau)>;
inline ApercuTableau& apercu_tableau() {
    static ApercuTableau fonction;
    return fonction;
}
