#pragma once
// What a screen says when a save or a deletion did not go through.

#include "base/row.h"
#include "config/permissions.h"

class wxWindow;
namespace ui {
class StaticText;
}

namespace refus {

/// Why something failed, as its user understands it.
std::string raison(const std::exception& e);
/// The title of the box that says so: what may have been done after all is no failure.
const char* titre(const std::exception& e, const char* echec);

enum Acte { ENREGISTREMENT, SUPPRESSION };

/// Inside a `catch`: shows why, in one box. What is no ordinary refusal is logged too. `libelle` names the record.
void montrer(wxWindow* parent, Acte acte, std::string_view libelle = {});

/// The same where a window has a line for it: what its user can mend stands there, and a server in trouble has its box.
void dire(wxWindow* parent, ui::StaticText& ligne);

/// True when the user at work has the right to create, change or delete a record of `table`; else one box says that he
/// lacks it.
bool exiger_droit(wxWindow* parent, Ressource table, Permission permission, const Row& fiche = {});

}  // namespace refus
