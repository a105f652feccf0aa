// What `input` and `window` share: the filter that sees every event once, and the way of a key press. No feature needs this.

#pragma once

#include "platform/input/input.h"

class QKeyEvent;

namespace qorv {

void startInput();                                 // idempotent; nothing is seen before
void compositionEnded();                           // by us: the input method does not always tell

// The order after the monitors: what the focused view claims, the window's commands, then the views, by Qt's own delivery.
// True: a command took the key.
bool dispatchKey(const InputEvent&, const QKeyEvent& press);

}  // namespace qorv
