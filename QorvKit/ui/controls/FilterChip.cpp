/*
 * Draws a symbol, a text shortened in its middle and a close button on a capsule, which is painted
 * before the width expands and so stays as narrow as its content.
 */
#include "ui/controls/FilterChip.h"

#include "themes/ChromeColors.h"
#include "ui/controls/CloseButton.h"

namespace qorv {

using namespace view;

View FilterChip::body() {
    auto& c = chrome();
    return HStack({.spacing = 5}, {
        Symbol(symbol, pt(9.5), Semibold),
        Text(text).font(pt(11.5), Medium).lines(1).elide(Qt::ElideMiddle),
        CloseButton{.help = clearHelp, .size = 8, .padding = 3, .action = onClear},
    }).color(c.accent).padding(8, 3).background(c.selection, Shape::Capsule).toolTip(help)
        .expandWidth(Align::Left).padding({.left = 10, .top = 4, .right = 10});
}

}  // namespace qorv
