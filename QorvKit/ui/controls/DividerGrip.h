// The thin lines between panels, and what dragging them changes. A line takes 1 point; its neighbours lend it 4 more on each
// side to be caught by.

#pragma once

#include "view/view.h"

#include <optional>

namespace qorv {

enum class ResizeAxis { columns, rows };           // a line between panels side by side, or one above the other
Cursor resizeCursor(ResizeAxis);

struct LengthRange {
    double least = 0, most = 0;
    bool operator==(const LengthRange&) const = default;
};

struct DividerGrip : Component {
    ResizeAxis axis;
    QColor color;
    // Points to the right or down since the press, at each step; nothing when it ends, also after a press without a move.
    std::function<void(std::optional<double>)> onDrag;
    Action onDoubleClick = {};
    State<bool> hovering = false, dragging = false;

    View body();
};

// The length that a step of a drag gives a panel: `shown` when the drag began, with the points since then. Those count backwards
// where the panel lies to the right of the line or below it. Nothing when the drag ends.
std::optional<double> draggedLength(State<std::optional<double>>& start, double shown, std::optional<double> moved,
                                    double way = 1);

// At the right edge of the panel whose width it changes.
struct ResizeHandle : Component {
    Binding<double> width;
    LengthRange range;
    QColor color;
    Action onDoubleClick = {};
    State<std::optional<double>> startWidth = {};

    View body();
};

// At the top edge of the panel whose height it changes.
struct HorizontalResizeHandle : Component {
    Binding<double> height;
    LengthRange range;
    Action onDoubleClick = {};
    State<std::optional<double>> startHeight = {};

    View body();
};

}  // namespace qorv
