// Small pictures of the regions of a window, as a layout places them.

#pragma once

#include "settings/WindowLayout.h"
#include "view/view.h"

namespace qorv {

inline const QSet<WindowLayout::Region> allRegions{WindowLayout::regions.begin(), WindowLayout::regions.end()};

QString presetTitle(WindowLayout::Preset);

// Where the regions stand in a picture of that size, with a gap between neighbours.
WindowLayout::Frames floorPlanRects(WindowLayout::Preset, const QSet<WindowLayout::Region>& drawn, QSizeF size, double gap);

// In one colour, for buttons: the `solid` regions are filled, the others outlined.
struct FloorPlanIcon : Component {
    WindowLayout::Preset preset;
    QSet<WindowLayout::Region> solid;
    QSet<WindowLayout::Region> drawn = allRegions;
    std::optional<WindowLayout::Region> focus = {};       // the others are paler
    QColor color;

    View body();
};

// Each region in a shade of its own.
View FloorPlanPicture(WindowLayout::Preset);

}  // namespace qorv
