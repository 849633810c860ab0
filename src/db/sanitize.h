#pragma once
// What forms collect, turned into what the columns hold: a relation left empty becomes null, an amount typed with
// its comma and blanks a number, a flag 0 or 1, an empty date null.

#include "base/row.h"

#include <initializer_list>
#include <string_view>

struct GenresDeColonnes {
    using Noms = std::initializer_list<std::string_view>;
    Noms cles = {};     // keys by id: a number other than 0, or null
    Noms reels = {};    // amounts, rates, quantities: 0 when unreadable
    Noms entiers = {};  // flags and counters: 0 when unreadable
    Noms dates = {};    // texts, or null
};

/// The same columns in the same order, cleaned by their kind. A column of no kind keeps its value, but an SQL word
/// for the present moment is always replaced by that moment.
Row sanitize_row(const Row& data, const GenresDeColonnes& genres = {});
