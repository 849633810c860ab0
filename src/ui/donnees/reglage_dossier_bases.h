#pragma once

#include "services/donnees/firebird_dossier_bases.h"

class wxWindow;

/// Asks before it makes `dossier` the databases folder of this station's Firebird server, which cuts every connection to
/// it, and says what became of it. `db` is the open base, connected again when that server serves it. True once it is set.
bool regler_dossier_bases(wxWindow* parent, const std::string& dossier, const firebird_dossier_bases::EtatServeur& etat,
                          DatabaseWorker* db = nullptr);
