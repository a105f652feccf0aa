// The changed regions of two texts, and how both texts stand side by side or below each other because of them.

#pragma once

#include "diff/TextPosition.h"

#include <QList>

namespace qorv {

// A count of 0 marks a pure insertion or deletion; the start is then the line before which the missing ones would stand.
struct Hunk {
    int leftStart = 0, leftCount = 0, rightStart = 0, rightCount = 0;
    // The words that differ: the ranges of each changed line, or no list at all where words were not compared.
    QList<QList<Range>> leftInline = {}, rightInline = {};

    int leftEnd() const { return leftStart + leftCount; }
    int rightEnd() const { return rightStart + rightCount; }
    Range lines(Side side) const { return side == Side::left ? Range{leftStart, leftEnd()} : Range{rightStart, rightEnd()}; }
    bool operator==(const Hunk&) const = default;
};

// A run of lines that is unchanged (hunk -1) or one hunk. It takes as many virtual rows as its taller side has lines.
struct Segment {
    int virtualStart = 0, leftStart = 0, leftCount = 0, rightStart = 0, rightCount = 0, hunk = -1;
    int height() const { return leftCount > rightCount ? leftCount : rightCount; }
    bool operator==(const Segment&) const = default;
};

// One row of the display in a single column; -1 where it shows no line of a side or belongs to no hunk.
struct UnifiedRow {
    enum class Kind : unsigned char { context, removed, added };
    Kind kind = Kind::context;
    int left = -1, right = -1, hunk = -1;
    bool operator==(const UnifiedRow&) const = default;
};

}  // namespace qorv

Q_DECLARE_TYPEINFO(qorv::Hunk, Q_RELOCATABLE_TYPE);
