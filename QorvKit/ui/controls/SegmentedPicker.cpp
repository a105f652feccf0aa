/*
 * Draws titles as segments on one chip and reports choices by click or arrow key. A choice only
 * calls `onPick`: `selected` is the owner's and has to come back changed. Hover and focus are the
 * only state kept here.
 */
#include "ui/controls/SegmentedPicker.h"

#include "themes/ChromeColors.h"
#include "view/access.h"
#include "view/focus.h"

namespace qorv {

using namespace view;

View SegmentedPicker::body() {
    auto& c = chrome();
    KeyCatcher keys{
        .name = {},
        .onKey = [this](const InputEvent& event) { return handleKey(event); },
        .onFocusChange = [this](bool has) { hasKeyboard = has; },
    };
    Views segments;
    for (int i = 0; i < titles.size(); i++) segments.push_back(segment(i));
    // The ring's radius of 8.5 is the chip's 6.5 plus the 2 by which it lies outside.
    return partsOf(HStack({.spacing = 1}, segments), name).padding(1.5).background(c.chip, 6.5).background(keys)
        .overlay(hasKeyboard ? Stroke(c.accent, 2, 8.5).padding(-2).clickThrough() : nothing).list(name);
}

View SegmentedPicker::segment(int index) {
    auto& c = chrome();
    const bool holds = index == selected;
    // On a dark card its own colour would look like a hole.
    const bool isDark = darkAppearance();
    const QColor ground = isDark ? faded(c.textPrimary, 0.18) : c.elevated;
    // When the pointer crosses to a neighbour, that one's enter may come before this one's leave,
    // so a leave clears `hovered` only if it still names this segment.
    return Text(titles[index]).font(pt(size), holds ? Semibold : Regular).color(holds ? c.textPrimary : c.textSecondary).lines(1)
        .padding(9, 0).frame({.height = len(19)})
        .background(holds ? ground : hovered == index ? c.hover : QColor(Qt::transparent), 5)
        .border(holds && !isDark ? c.border : QColor(Qt::transparent), 1, 5)
        .onClick([this, index] { onPick(index); }).label(titles[index]).selected(holds)
        .onHover([this, index](bool on) { if (on || hovered == index) hovered = on ? index : -1; });
}

bool SegmentedPicker::handleKey(const InputEvent& event) {
    if ((event.key != Key::Left && event.key != Key::Right) || event.mods) return false;
    const int next = selected + (event.key == Key::Left ? -1 : 1);
    // At the last of three, Right gives 3 and picks nothing, but the key still counts as used.
    if (next >= 0 && next < titles.size()) onPick(next);
    return true;
}

}  // namespace qorv
