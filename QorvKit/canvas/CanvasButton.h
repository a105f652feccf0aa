// The small buttons that the canvas paints into its text.

#pragma once

#include "git/ConflictBlock.h"

#include <QRectF>

namespace qorv {

struct CanvasButton {
    enum Kind { tick, revert, conflict };
    Kind kind = tick;
    int index = 0;                                 // of the hunk, or of the conflict
    ConflictChoice choice = ConflictChoice::ours;  // only of a conflict's
    QRectF frame = {};

    bool isSameAs(const CanvasButton& other) const { return kind == other.kind && index == other.index && choice == other.choice; }
    // Small targets reach a little beyond what is painted.
    bool isHit(QPointF point) const {
        const double around = kind == conflict ? 2 : 3;
        return frame.adjusted(-around, -around, around, around).contains(point);
    }
};

}  // namespace qorv
