// Selected text of a terminal. Its rows are counted from the oldest line ever, so it stays with its text while that scrolls.

#pragma once

#include "terminal/Screen.h"

#include <optional>

namespace qorv {

struct TerminalSelection {
    enum class Unit { Character, Word, Line };

    CellPosition anchor, head;
    bool isBlock = false;                          // the same columns of each row
    bool operator==(const TerminalSelection&) const = default;

    // From the unit at one place to the unit at another, whichever comes first.
    static TerminalSelection between(const Screen&, CellPosition anchor, CellPosition head, Unit);

    struct Columns { int from = 0, to = 0; };
    std::optional<Columns> columnsIn(qint64 row, int width) const;       // what is selected there; `to` is exclusive
    QString text(const Screen&) const;             // rows that were only wrapped are joined
    bool isUnchangedSince(quint64 time, const Screen&) const;
    bool isEmpty() const { return anchor == head; }
};

}  // namespace qorv
