#include "ui/popups/DialogButton.h"

#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View DialogButton::body() {
    auto& c = chrome();
    bool plain = style == Style::plain;
    QColor ink = plain ? c.textPrimary : style == Style::primary ? c.onAccent : QColor(Qt::white);
    QColor ground = plain ? c.chip : style == Style::primary ? c.accent : QColor(0xD9, 0x45, 0x3C);
    if (hovering) ground = plain ? faded(c.textPrimary, 0.14) : faded(ground, 0.85);

    View face = HStack({.spacing = 7}, {
        Text(title).font(pt(12.5), Semibold),
        Text(keys).font(pt(10.5), Medium, Design::Rounded).opacity(0.6),
    }).color(ink).lines(1)
        .padding(14, 0).limits({.minWidth = len(84)}).frame({.height = len(30)})
        .background(ground, 8);
    return PlainButton{.label = face, .name = title, .shape = 8, .isEnabled = isEnabled, .action = action,
                       .takesDoubleAsOne = true}
        .onHover(hovering).opacity(isEnabled ? 1 : 0.45);
}

}  // namespace qorv
