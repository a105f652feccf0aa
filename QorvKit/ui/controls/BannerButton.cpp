/*
 * Draws a title on a rounded ground that reacts to the pointer, and leaves clicks to PlainButton.
 */
#include "ui/controls/BannerButton.h"

#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View BannerButton::body() {
    if (!action) return nothing;
    auto& c = chrome();
    // Hovering makes the accent ground fainter, from 1 to 0.85, but the plain one stronger, from
    // 0.09 to 0.16.
    QColor ground = prominent ? faded(c.accent, hovering ? 0.85 : 1) : faded(c.textPrimary, hovering ? 0.16 : 0.09);
    View face = Text(title).font(pt(11), Semibold).lines(1).color(prominent ? c.onAccent : c.textPrimary)
        .padding(9, 0).frame({.height = len(22)}).background(ground, 6).rigid();
    return PlainButton{.label = face, .isEnabled = isEnabled, .action = action, .takesDoubleAsOne = true}
        .onHover(hovering).toolTip(help);
}

}  // namespace qorv
