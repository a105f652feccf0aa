/*
 * Builds the face of a tab from title and count, and wraps it in a PlainButton that reports
 * hovering back for the ground.
 */
#include "ui/controls/TabButton.h"

#include "platform/input/keys.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View TabButton::body() {
    auto& c = chrome();
    View number = Text(QString::number(count.value_or(0))).font(pt(10.5), Semibold, Design::Rounded)
        .color(isSelected ? c.accent : c.textTertiary);
    // An unknown count and 0 look the same, as neither is above 0. Being selected is asked before
    // hovering, so a selected tab keeps its ground under the pointer.
    View face = HStack({.spacing = 5}, {
        Text(title).font(pt(12), isSelected ? Semibold : Medium).color(isSelected ? c.textPrimary : c.textSecondary),
        count.value_or(0) > 0 ? number : nothing,
    }).lines(1).rigid().padding(9, 4).background(isSelected ? c.chip : hovering ? c.hover : QColor(Qt::transparent), 6);
    return PlainButton{.label = face, .name = title, .action = action}
        .onHover(hovering).selected(isSelected).toolTip(shortcut.isEmpty() ? title : title + " (" + shownKeys(shortcut) + ')');
}

}  // namespace qorv
