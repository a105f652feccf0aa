/*
 * Gives group and project lines their common look and click handling, and the arrow that opens or
 * closes them.
 */
#include "ui/sidebar/SidebarLine.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View SidebarLine(Views parts, bool isSelected, State<bool>& hovering, Action select) {
    auto& c = chrome();
    // Selection goes before hovering, so a selected line keeps its colour under the pointer.
    QColor ground = isSelected ? c.selection : hovering ? c.hover : QColor(Qt::transparent);
    return HStack({.spacing = 9}, std::move(parts)).padding(8, 0).expand(Align::Left).background(ground, 8)
        .onHover(hovering).onClick(std::move(select)).selected(isSelected);
}

View Disclosure(bool isOpen, Action toggle) {
    QString help = isOpen ? say("Collapse", "折叠") : say("Expand", "展开");
    // One symbol serves both states: turned by 90 degrees, the arrow points down.
    View chevron = Symbol("chevron.right", pt(9), Semibold).color(chrome().textTertiary).rotated(isOpen ? 90 : 0);
    return PlainButton{.label = chevron.expand(), .name = help, .action = std::move(toggle)}
        .frame({.width = len(12)}).toolTip(help).expanded(isOpen);
}

}  // namespace qorv
