/*
 * Draws a number in a capsule; selection changes the colours of text and ground together, so that
 * they keep matching.
 */
#include "ui/controls/CountBadge.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View CountBadge(int count, bool isSelected) {
    auto& c = chrome();
    return Text(QString::number(count)).font(pt(10.5), Semibold, Design::Rounded).color(isSelected ? c.onAccent : c.textSecondary)
        .rigid().padding(6, 1.5).background(isSelected ? c.accent : c.chip, Shape::Capsule);
}

}  // namespace qorv
