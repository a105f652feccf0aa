#include "app/Gestures.h"

#include "store/AppStore.h"
#include "store/CommandKeys.h"

namespace qorv {

constexpr double longestTap = 0.3, longestPair = 0.45;                   // seconds, from press to release and between releases

Gestures::Gestures(std::function<AppStore*(Window*)> storeOf)
    : storeOf(std::move(storeOf)),
      monitor(InputEvent::MouseDown | InputEvent::KeyDown | InputEvent::Modifiers, [this](auto& event) { return hear(event); }) {}

bool Gestures::hear(const InputEvent& event) {
    AppStore* store = storeOf(event.window);
    // Who writes with an input method switches it by Shift, also in the middle of a sentence.
    if (isDoubleShift(event)) {
        const auto command = store && !hasComposed() ? CommandKeys::commandForKeys(*store, *parseShortcut("⇧⇧")) : std::nullopt;
        if (command && command->enabled) command->run();
        return false;
    }
    bool closes = event.type == InputEvent::KeyDown && event.key == Key::Escape && store && store->popup.peek();
    if (closes) store->closePopup(true);
    return closes;
}

// Anything between the two taps, another modifier included, begins anew.
bool Gestures::isDoubleShift(const InputEvent& event) {
    const auto down = std::exchange(shiftDownAt, {});
    const auto before = std::exchange(lastShiftTap, {});
    if (event.type != InputEvent::Modifiers || event.key != Key::Shift) return false;
    if (event.mods == Mod::Shift) {
        shiftDownAt = event.time;
        lastShiftTap = before;
    } else if (!event.mods && down && event.time - *down < longestTap) {
        if (before && event.time - *before < longestPair) return true;
        lastShiftTap = event.time;
    }
    return false;
}

}  // namespace qorv
