// Where the source shows through: what holds the caret or the selection is shown as it is written, all else as it will look.

#pragma once

#include "diff/TextPosition.h"

#include <optional>

namespace qorv {

struct MarkdownReveal {
    // The table cell that is being edited. Its text reaches to the caret, which may stand behind blanks at its end. One that a
    // short row lacks stands at the end of the line.
    struct Cell {
        int table = 0, row = 0, column = 0;
        Range text;
        bool operator==(const Cell&) const = default;
    };

    std::optional<Range> selection;                // empty for a caret; in the whole text
    std::optional<Cell> cell;

    // An end of the range counts as inside.
    bool shows(const Range& range) const { return selection && range.from <= selection->from && selection->to <= range.to; }
    bool operator==(const MarkdownReveal&) const = default;
};

}  // namespace qorv
