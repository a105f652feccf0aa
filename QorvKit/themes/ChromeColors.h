// The colours of everything around the code: `chrome().textPrimary`.

#pragma once

#include <QColor>
#include <QList>

namespace qorv {

struct ThemeColors;

struct ChromeColors {
    ChromeColors() = default;
    explicit ChromeColors(const ThemeColors&);

    QColor window, sidebar, panel, elevated, border, hairline;
    QColor textPrimary, textSecondary, textTertiary;
    QColor accent, onAccent, hover, pressed, selection, chip, warning;
    QColor added, removed, modified, deleted, renamed, untracked, conflicted, ignored;
    QList<QColor> lanes;                           // eight, of the commit graph
    bool operator==(const ChromeColors&) const = default;
};

// Those of the active theme and appearance. A view that reads them while it is built is built anew when either changes, so
// take the colours out and never keep the reference for a handler.
const ChromeColors& chrome();

bool darkAppearance();                             // read like `chrome()`

}  // namespace qorv
