// What a window can show above its regions, one at a time.

#pragma once

namespace qorv {

enum class Popup { quickOpen, findInPath, goToLine, outline, keymap, settings, gitGraph, dialog };

}  // namespace qorv
