#pragma once
// What the toolkit says by itself, as when a file is chosen that doesn't exist: in the language of the program, as all the rest.

namespace ui {

/// Once the language is known.
void traduire_wx();

}  // namespace ui
