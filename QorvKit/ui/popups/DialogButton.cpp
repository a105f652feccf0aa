/*
 * Draws a dialog's button, with its title and keys on a rounded ground, and leaves the pressing to
 * PlainButton, whose hover report sets the `hovering` that body() reads to choose the ground.
 */
#include "ui/popups/DialogButton.h"

#include "themes/ChromeColors.h"
#include "ui/controls/MainButton.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View DialogButton::body() {
    auto& c = chrome();
    bool plain = style == Style::plain;
    // Being disabled is asked before the style, so a disabled button has the same colours whether
    // it is plain, primary or destructive.
    auto [ink, ground] = !isEnabled || style == Style::primary ? mainButtonColors(isEnabled)
                                                       : plain ? MainButtonColors{c.textPrimary, c.chip}
                                                               : MainButtonColors{Qt::white, QColor(0xD9, 0x45, 0x3C)};
    if (hovering && isEnabled) ground = plain ? faded(c.textPrimary, 0.14) : faded(ground, 0.85);

    View face = HStack({.spacing = 7}, {
        Text(title).font(pt(12.5), Semibold),
        Text(keys).font(pt(10.5), Medium, Design::Rounded).opacity(0.6),
    }).color(ink).lines(1)
        .padding(14, 0).limits({.minWidth = len(84)}).frame({.height = len(30)})
        .background(ground, 8);
    return PlainButton{.label = face, .name = title, .shape = 8, .isEnabled = isEnabled, .action = action,
                       .takesDoubleAsOne = true}
        .onHover(hovering);
}

}  // namespace qorv
