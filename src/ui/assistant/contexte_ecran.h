#pragma once
// What the user has before him when he asks the assistant: "combien il me doit" is then about the client whose sheet is open.
// Only the code of a record leaves the screen: the assistant reads it again, with the rights of who asks.

#include "services/assistant/reponse.h"

class wxWindow;

namespace contexte_ecran {

/// Open dialogs come first, the last one opened before the others, then `fenetres`, from the nearest to the user on.
assistant::Ecran lire(std::vector<wxWindow*> fenetres);

}  // namespace contexte_ecran
