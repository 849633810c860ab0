#pragma once
// Texts that other programs wrote: Notepad and spreadsheets each have their own ways.

#include <string>

namespace encodage {

/// As UTF-8, without the mark that may stand before it. UTF-16 has one; what else is no UTF-8 comes from a French Windows.
std::string en_utf8(std::string octets);

}  // namespace encodage
