#pragma once
// Arabic as the PDF writer needs it: it draws one shape after the other, from left to right, and joins none.

#include <string>
#include <string_view>

/// The shapes of one line in the order in which they stand from left to right. Other texts stay as they are.
std::u32string lettres_jointes(std::u32string_view ligne);
