#pragma once
// The parameters of a list: "… IN (" + marques(codes.size()) + ")" asks for "?, ?, ?".

#include "base/textes.h"

#include <string>
#include <vector>

inline std::string marques(std::size_t combien) {
    return joindre(std::vector<std::string>(combien, "?"), ", ");
}
