/*
 * Converts the packed colours of one appearance into those used around the code, and gives views
 * access to the set in effect. The constructor only copies from the given table; ThemeLibrary
 * builds a new set when the theme or the appearance changes, and `chrome()` hands out that one.
 */
#include "themes/ChromeColors.h"

#include "platform/drawing/shapes.h"
#include "themes/ThemeLibrary.h"
#include "themes/ThemeSpec.h"

namespace qorv {

ChromeColors::ChromeColors(const ThemeColors& colors) {
    const auto of = [&](ThemeSlot slot) { return colorFromRgba(colors[slot]); };
    window = of(ThemeSlot::window);
    sidebar = of(ThemeSlot::sidebar);
    panel = of(ThemeSlot::panel);
    elevated = of(ThemeSlot::elevated);
    border = of(ThemeSlot::border);
    hairline = of(ThemeSlot::hairline);
    textPrimary = of(ThemeSlot::text);
    textSecondary = of(ThemeSlot::textSecondary);
    textTertiary = of(ThemeSlot::textTertiary);
    accent = of(ThemeSlot::accent);
    onAccent = of(ThemeSlot::onAccent);
    hover = of(ThemeSlot::hover);
    pressed = of(ThemeSlot::pressed);
    selection = of(ThemeSlot::selection);
    chip = of(ThemeSlot::chip);
    warning = of(ThemeSlot::warning);
    added = of(ThemeSlot::gitAdded);
    removed = of(ThemeSlot::gitRemoved);
    modified = of(ThemeSlot::gitModified);
    deleted = of(ThemeSlot::gitDeleted);
    renamed = of(ThemeSlot::gitRenamed);
    untracked = of(ThemeSlot::gitUntracked);
    conflicted = of(ThemeSlot::gitConflicted);
    ignored = of(ThemeSlot::gitIgnored);
    // The eight lane slots must stay next to each other in the enum, since the loop counts through
    // them.
    for (int lane = int(ThemeSlot::lane1); lane <= int(ThemeSlot::lane8); lane++) lanes << of(ThemeSlot(lane));
}

// Reads with `*` and not `peek()`, so that the view being built is noted as a reader.
const ChromeColors& chrome() { return *ThemeLibrary::shared().chrome; }
bool darkAppearance() { return ThemeLibrary::shared().dark; }

}  // namespace qorv
