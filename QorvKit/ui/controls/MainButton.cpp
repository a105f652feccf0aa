#include "ui/controls/MainButton.h"

#include "themes/ChromeColors.h"

namespace qorv {

// Faded, the accent still looks as if it could be pressed on a dark ground.
MainButtonColors mainButtonColors(bool isPossible) {
    auto& c = chrome();
    return isPossible ? MainButtonColors{c.onAccent, c.accent} : MainButtonColors{c.textTertiary, faded(c.textPrimary, 0.08)};
}

}  // namespace qorv
