#pragma once
// A program that the system ends, as for a wrong pointer, has no time left for the log: its last line is written here, with the
// way that led there. `addr2line` reads the addresses, beside the program as it was built.

#include <filesystem>

namespace arrets_brutaux {

/// From now on, into this file.
void noter_dans(const std::filesystem::path& journal);

}  // namespace arrets_brutaux
