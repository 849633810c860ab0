#pragma once

namespace ui {

/// A window waits for its user's answer: what would change those behind it comes later.
bool une_modale();

}  // namespace ui
