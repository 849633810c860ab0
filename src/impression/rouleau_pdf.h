#pragma once
// A roll on one page, 80 mm wide and as tall as what it says: the printer cuts there. Black on white, for thermal heads.

#include "impression/rouleau.h"

#include <filesystem>

namespace rouleau_pdf {

/// Replaces the file. Throws ErreurMetier when it can't be written.
void ecrire(const std::filesystem::path& chemin, const Rouleau& rouleau, std::string_view titre);

}  // namespace rouleau_pdf
