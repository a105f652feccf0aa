/*
 * Shows the title of a menu's checked entry on a chip and, when pressed, pops the menu up from the
 * frame that the chip last reported into `place`.
 */
#include "ui/controls/MenuPicker.h"

#include "platform/text/language.h"
#include "platform/windows/window.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

#include <algorithm>

namespace qorv {

using namespace view;

View MenuPicker::body() {
    auto& c = chrome();
    // The first checked entry counts; if none is checked, the chip and the spoken name have an
    // empty title.
    const auto chosen = std::ranges::find(menu, true, &MenuItem::checked);
    const QString shown = chosen == menu.end() ? QString() : chosen->title;
    View face = HStack({.spacing = 7}, {
        Text(shown).font(pt(12)).color(c.textPrimary).lines(1).elide(Qt::ElideMiddle),
        Symbol("chevron.down", pt(9), Semibold).color(c.textSecondary),
    }).padding(9, 0).frame({.height = len(23)}).background(hovering ? faded(c.textPrimary, 0.14) : c.chip, 6);
    return PlainButton{.label = face, .name = name + say(": ", "：") + shown, .action = [this] { open(); }}
        .onHover(hovering).onFrame([this](QRectF frame) { *place = frame; });
}

void MenuPicker::open() const {
    // Without a key window the press does nothing.
    if (auto* window = keyWindow()) popUp(menu, window->content(), place->bottomLeft() + QPointF(0, 4));
}

}  // namespace qorv
