#pragma once
// What somebody types in full comes before what merely contains it: a list sorted by this rank begins with what he meant.

#include <string_view>

/// How well a text names what has this code and this name: 0 by the code, 1 by the name, 2 by a part of them. All are folded
/// (`plier`).
constexpr int rang_nomme(std::string_view cherche, std::string_view code, std::string_view nom) {
    return cherche == code ? 0 : cherche == nom ? 1 : 2;
}
