// What keys, the pointer and pasted texts send to the program in a terminal.

#pragma once

#include "platform/input/input.h"
#include "terminal/Emulator.h"

namespace qorv {

// Empty for what sends nothing.
QByteArray codeOf(const InputEvent& press, const Modes&, bool onAlternate);

struct PointerEvent {
    enum Kind { Press, Release, Move } kind = Press;
    enum Button { Left = 0, Middle = 1, Right = 2, None = 3, WheelUp = 64, WheelDown = 65 } button = Left;
    int row = 0, column = 0;
    Mods mods = {};
};
QByteArray codeOf(const PointerEvent&, const Modes&);                    // empty when the program did not ask for it

// As if typed. The terminal device takes control characters for keys, whatever the program does with the rest, so only tabs
// and line ends stay.
QByteArray typed(const QString&);
QByteArray pasted(const QString&, const Modes&);                         // marked as such for programs that want to know

}  // namespace qorv
