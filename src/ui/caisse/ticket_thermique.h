#pragma once
// What a thermal printer is sent. It knows some two hundred letters: a line with others, as an Arabic or Chinese name, is drawn
// and sent as a picture.

#include "impression/escpos.h"

namespace ticket_thermique {

/// On the interface thread, as all that draws.
std::string composer(const Rouleau& rouleau, const escpos::Papier& papier);

}  // namespace ticket_thermique
