// The small buttons that the canvas paints into its text.

#pragma once

#include "git/conflicts/ConflictBlock.h"

#include "platform/text/numbers.h"

#include <QRectF>

#include <algorithm>

namespace qorv {

QString titleOf(ConflictChoice choice);            // of a conflict's button; the other kinds are symbols

struct CanvasButton {
    enum Kind { tick, revert, conflict };
    Kind kind = tick;
    int index = 0;                                 // of the hunk, or of the conflict
    ConflictChoice choice = ConflictChoice::ours;  // only of a conflict's
    QRectF frame = {};

    // Ticks and revert buttons are squares with this side.
    static double side(Kind kind, double lineHeight) {
        return kind == tick ? std::clamp(rounded(lineHeight - 4), 12.0, 15.0) : std::clamp(rounded(lineHeight - 2), 13.0, 18.0);
    }
    bool isSameAs(const CanvasButton& other) const {
        return kind == other.kind && index == other.index && choice == other.choice;
    }
    // Small targets reach a little beyond what is painted.
    bool isHit(QPointF point) const {
        const double around = kind == conflict ? 2 : 3;
        return frame.adjusted(-around, -around, around, around).contains(point);
    }
};

}  // namespace qorv
