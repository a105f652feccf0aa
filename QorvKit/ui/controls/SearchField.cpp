/*
 * Sets up a text field that turns arrow, page and Tab keys into callbacks for the list below.
 */
#include "ui/controls/SearchField.h"

#include "ui/controls/TextField.h"

namespace qorv {

View SearchField::body() {
    // The arrow and page keys count as used even without `onMove`.
    auto move = [this](int step) {
        if (onMove) onMove(step);
        return true;
    };
    return TextField{
        .text = text,
        .placeholder = placeholder,
        .font = font,
        .focusToken = focusToken,
        .onSubmit = onSubmit,
        .onCancel = onCancel,
        .onKey = [this, move](const InputEvent& event) {
            switch (event.key) {
                case Key::Up: return move(-1);
                case Key::Down: return move(1);
                case Key::PageUp: return move(-10);
                case Key::PageDown: return move(10);
                case Key::Tab:
                    // Tab is used up only when `onTab` is set; with Shift it goes backwards.
                    if (onTab) onTab(event.mods.testFlag(Mod::Shift));
                    return bool(onTab);
                default: return false;
            }
        },
    };
}

}  // namespace qorv
