#pragma once

#include "view/view.h"

namespace qorv {

// A shortcut as a key cap. Takes the notation of the keymap ("⇧⌘K") and shows it in the words of this system.
View KeyCaps(const QString& shortcut, double size);

}  // namespace qorv
