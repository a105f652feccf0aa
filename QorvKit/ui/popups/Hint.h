#pragma once

#include "view/view.h"

namespace qorv {

// What a key does, at the foot of a popup. Takes the notation of the keymap.
View Hint(const QString& keys, const QString& text);
View hintsFoot(Views hints, const QString& tip = {});      // the whole foot, with a line over it; the tip stands at its right end

}  // namespace qorv
