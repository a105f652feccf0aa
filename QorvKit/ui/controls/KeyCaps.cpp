/*
 * Draws the keys of a shortcut on a small rounded ground, and nothing for an empty shortcut.
 */
#include "ui/controls/KeyCaps.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View KeyCaps(const QString& shortcut, double size) {
    if (shortcut.isEmpty()) return nothing;
    return Text(shownKeys(shortcut)).font(pt(size), Medium, Design::Rounded).color(chrome().textSecondary).lines(1)
        .padding(5, 1.5).background(chrome().chip, 4);
}

}  // namespace qorv
