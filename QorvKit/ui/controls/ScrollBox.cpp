/*
 * Puts content into a scroll view of limited height. The same scroller tells body() whether
 * anything overflows and is moved by handleKey(). Focus shows as an accent border.
 */
#include "ui/controls/ScrollBox.h"

#include "themes/ChromeColors.h"
#include "view/focus.h"

namespace qorv {

using namespace view;

View ScrollBox::body() {
    auto& c = chrome();
    KeyCatcher keys{
        .name = {},
        .onKey = [this](const InputEvent& event) { return handleKey(event); },
        .onFocusChange = [this](bool has) { hasKeyboard = has; },
    };
    // Content that fits gets no key catcher, and so no stop for Tab.
    bool scrolls = scroller.contentLength() > scroller.visibleLength();
    return Scroll(content, {.hugsContent = true, .most = most, .bars = Bars::Always, .scroller = scroller})
        .background(c.chip, 9).clip(9)
        .border(hasKeyboard ? faded(c.accent, 0.7) : QColor(Qt::transparent), 1.5, 9)
        .background(scrolls ? View(keys) : nothing).list(name)
        .onAppear([this] { if (beginsAtEnd) scroller.scrollTo(scroller.contentLength()); });
}

bool ScrollBox::handleKey(const InputEvent& event) {
    // A page is the whole visible height, with no line carried over from the last.
    double page = scroller.visibleLength(), line = len(31);
    // The keys handled here count as used even when the box is already at its end.
    switch (event.key) {
        case Key::Up: scroller.scrollBy(-line); return true;
        case Key::Down: scroller.scrollBy(line); return true;
        case Key::PageUp: scroller.scrollBy(-page); return true;
        case Key::PageDown: scroller.scrollBy(page); return true;
        case Key::Home: scroller.scrollTo(0); return true;
        case Key::End: scroller.scrollTo(scroller.contentLength()); return true;
        default: return false;
    }
}

}  // namespace qorv
