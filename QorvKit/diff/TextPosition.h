// Places in shown and edited text. Lines and rows count from 0, columns are UTF-16 units, ranges leave their end out.

#pragma once

#include <compare>

namespace qorv {

struct Range {
    int from = 0, to = 0;
    int length() const { return to - from; }
    bool isEmpty() const { return to <= from; }
    bool contains(int value) const { return from <= value && value < to; }
    bool overlaps(const Range& other) const { return from < other.to && other.from < to && !isEmpty() && !other.isEmpty(); }
    bool operator==(const Range&) const = default;
};

enum class Side { left, right };

// A place in the lines of one text.
struct LinePosition {
    int line = 0, column = 0;
    auto operator<=>(const LinePosition&) const = default;
};

// A place in what a canvas shows. Its rows are lines wherever a single text is meant, as in an EditorSession;
// where both sides of a difference stand in one column, they are not.
struct TextPosition {
    int row = 0, column = 0;
    auto operator<=>(const TextPosition&) const = default;
};

struct TextSelection {
    Side pane = Side::right;
    TextPosition anchor, head;
    bool operator==(const TextSelection&) const = default;
};

struct SearchMatch {
    Side side = Side::right;
    int line = 0;
    Range range;
    bool operator==(const SearchMatch&) const = default;
};

}  // namespace qorv
