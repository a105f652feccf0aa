/*
 * Turns a label into a button for mouse and keyboard. Presses and focus changes are kept in state,
 * from which body() draws the pressed ground and the ring. Clicks and keys end in the same
 * `action`.
 */
#include "ui/controls/PlainButton.h"

#include "themes/ChromeColors.h"
#include "view/focus.h"

namespace qorv {

using namespace view;

View PlainButton::body() {
    KeyCatcher keys{
        .name = {},
        .onKey = [this](const InputEvent& event) {
            if ((event.key != Key::Space && event.key != Key::Return) || event.mods) return false;
            // A held key acts once; its repeats are used up without effect.
            if (!event.repeat) action();
            return true;
        },
        .onFocusChange = [this](bool has) {
            hasKeyboard = has;
            if (onFocusChange) onFocusChange(has);
        },
        .home = isHome ? Home::Spare : Home::None,
        .isMessage = isMessage,
    };
    // The ring lies 2 outside the button, so a radius of 6 becomes 8 to keep the corners parallel.
    const Shape around = shape.kind == Shape::Rounded ? Shape(shape.radius + 2) : shape;
    View ring = Stroke(chrome().accent, 2, around).padding(-2).clickThrough();
    const auto once = [this](Click click) { if (click.count == 1) action(); };
    View button = takesDoubleAsOne && action ? label.onClick(once) : label.onClick(action);
    if (!name.isEmpty()) button = std::move(button).label(name);       // an empty one would keep it from being told
    if (isOn) button = std::move(button).checked(*isOn);
    // There is no key catcher while disabled, without an action or under a KeyOwner, so the
    // keyboard cannot stop here then.
    return std::move(button).disabled(!isEnabled)
        .background(isPressed ? chrome().pressed : QColor(Qt::transparent), shape)
        .background(isEnabled && action && !owner ? View(keys) : nothing)
        .overlay(hasKeyboard ? ring : nothing)
        .onPress([this](bool now) { isPressed = now && action; });
}

}  // namespace qorv
