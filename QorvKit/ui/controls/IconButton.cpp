/*
 * Picks the colours of a symbol button by its state and leaves the action to `PlainButton`. Being
 * lit outweighs hovering.
 */
#include "ui/controls/IconButton.h"

#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View IconButton::body() {
    auto& c = chrome();
    // An `isOn` without a value does not equal true, so `isActive` alone decides then.
    const bool isLit = isActive || isOn == true;
    QColor ink = !isEnabled ? faded(c.textTertiary, 0.6) : isLit ? c.accent : c.textSecondary;
    QColor ground = isLit ? c.selection : isEnabled && hovering ? c.hover : QColor(Qt::transparent);
    View face = Symbol(symbol, pt(size), Medium).color(ink).frame({len(26), len(24)}).background(ground, 6);
    return PlainButton{.label = face, .name = help, .isEnabled = isEnabled, .isOn = isOn, .action = action}
        .onHover(hovering).toolTip(help);
}

}  // namespace qorv
