#pragma once
// What a screen says when a save or a deletion did not go through.

#include <string_view>

class wxWindow;

namespace refus {

enum Acte { ENREGISTREMENT, SUPPRESSION };

/// Inside a `catch`: shows why, in one box. What is no ordinary refusal is logged too. `libelle` names the record.
void montrer(wxWindow* parent, Acte acte, std::string_view libelle = {});

/// True when the user at work has the right to do this; else one box says that he lacks it.
/// `permission` is CREATE, UPDATE or DELETE.
bool exiger_droit(wxWindow* parent, std::string_view ressource, std::string_view permission, std::string_view proprietaire = {});

}  // namespace refus
