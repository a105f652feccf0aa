// Two gestures that hold in every window, wherever the keyboard is: Shift pressed twice in a row runs the command with these
// keys, and Escape closes what lies above the window.

#pragma once

#include "platform/input/input.h"

#include <optional>

namespace qorv {

class AppStore;

class Gestures {
   public:
    explicit Gestures(std::function<AppStore*(Window*)> storeOf);

   private:
    bool hear(const InputEvent&);                  // true: the event goes no further
    bool isDoubleShift(const InputEvent&);

    std::function<AppStore*(Window*)> storeOf;
    std::optional<double> shiftDownAt, lastShiftTap;
    EventMonitor monitor;
};

}  // namespace qorv
