#pragma once
// A shop after five years: 100,000 documents and 360,000 tickets, in a file that grew day by day. What one reads together lies
// far apart there, which a disk that turns feels.

#include <filesystem>

namespace base_vieillie {

/// Made in a minute or two when it is not there yet, and kept beside the base that it comes from.
std::filesystem::path chemin();

}  // namespace base_vieillie
