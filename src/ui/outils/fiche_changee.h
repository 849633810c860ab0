#pragma once
// Two stations write the same fields, or the same lines, of a record: the second one is told what the first has written, and says
// whose stand.

#include "db/lignes_lues.h"

class wxWindow;

namespace fiche_changee {

/// True when what was typed here takes the place of `siennes`. `titre` names a column as its sheet does.
bool remplacer(wxWindow* parent, DatabaseWorker& db, const ModelDef& modele, const Row& siennes,
               const std::function<std::string(const std::string& colonne)>& titre);
/// The same of lines: the save that was refused then passes.
bool remplacer(wxWindow* parent, DatabaseWorker& db, const LignesChangees& changees);

/// For a window that writes but lines: `ecrire` does so. False when nothing tells these apart, and those of the other station
/// stay, to be read again.
bool enregistrer(wxWindow* parent, LignesLues& lues, BaseModel& fiche, const std::function<void()>& ecrire);

}  // namespace fiche_changee
