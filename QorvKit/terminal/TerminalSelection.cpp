/*
 * Turns two places in a terminal's text into a selection, and a selection into columns and text.
 * Both places are first widened to the chosen unit, a word or a wrapped line, and the outer edges
 * become anchor and head. Places carry a row's lasting number, while the screen is read by rows
 * where history is negative, so the code converts between the two throughout. The head may lie
 * before the anchor, so the reading methods sort them first.
 */
#include "terminal/TerminalSelection.h"

#include "platform/text/text.h"
#include "terminal/TerminalLinks.h"

#include <algorithm>

namespace qorv {

namespace {

using Columns = TerminalSelection::Columns;

struct Places { CellPosition from, to; };

// Paths are one word, also before the colon of a line number.
bool isInWord(const Screen& screen, const Cell& cell) {
    // The second half of a wide character has no text of its own and must not cut the word.
    if (cell.text & Cell::Tail) return true;
    QString text = screen.text(cell);
    if (text.isEmpty()) return false;
    char32_t first = scalars(text).front();
    // Qt orders its categories with punctuation and symbols after letters, marks and numbers, so
    // the comparison leaves those out. The colon is missing from the list: of main.cpp:12 a double
    // click takes main.cpp.
    return first > 127 ? !isWhite(first) && category(first) < QChar::Punctuation_Connector
                       : std::isalnum(int(first)) || strchr("_-./~+@%#=?&", int(first));
}

Places wordAt(const Screen& screen, CellPosition at) {
    // A place may lie behind the last column, where there is no cell to look at.
    const int width = screen.columns(), row = screen.rowOf(at.row), column = std::clamp(at.column, 0, width - 1);
    if (auto link = TerminalLinks::find(screen, row, column)) {
        auto &first = link->spans.first(), &last = link->spans.last();
        return {{screen.number(first.row), first.column}, {screen.number(last.row), last.column + last.count}};
    }
    struct Step { int row, column; } from{row, column}, to = from;
    bool inWord = isInWord(screen, screen.row(row).at(column));
    if (!inWord) {
        bool isWide = screen.row(row).at(column).text & Cell::Wide;
        return {{at.row, column}, {at.row, column + 1 + isWide}};
    }
    for (Step next = from;; from = next) {
        next = from.column > 0 ? Step{from.row, from.column - 1} : Step{from.row - 1, width - 1};
        // Going left past column 0 leads to the end of the row above, but only if that row wraps
        // into this one. The history's limit is tested first, before the row is read.
        if (next.row < -screen.history() || (next.row != from.row && !screen.row(next.row).wraps)) break;
        if (!isInWord(screen, screen.row(next.row).at(next.column))) break;
    }
    for (Step next = to;; to = next) {
        next = to.column < width - 1 ? Step{to.row, to.column + 1} : Step{to.row + 1, 0};
        // Going right it is the row being left whose wrapping counts.
        if (next.row >= screen.rows() || (next.row != to.row && !screen.row(to.row).wraps)) break;
        if (!isInWord(screen, screen.row(next.row).at(next.column))) break;
    }
    return {{screen.number(from.row), from.column}, {screen.number(to.row), to.column + 1}};
}

Places lineAt(const Screen& screen, CellPosition at) {
    int first = screen.rowOf(at.row), last = first;
    while (first > -screen.history() && screen.row(first - 1).wraps) first--;
    while (last < screen.rows() - 1 && screen.row(last).wraps) last++;
    return {{screen.number(first), 0}, {screen.number(last), screen.columns()}};
}

}  // namespace

TerminalSelection TerminalSelection::between(const Screen& screen, CellPosition anchor, CellPosition head, Unit unit) {
    auto around = [&](CellPosition place) -> Places {
        // Rows may have dropped out of the history since the anchor was set; the oldest one left
        // takes their place.
        place.row = std::clamp(place.row, screen.number(-screen.history()), screen.number(screen.rows() - 1));
        if (unit == Unit::Character) return {place, place};
        return unit == Unit::Word ? wordAt(screen, place) : lineAt(screen, place);
    };
    Places a = around(anchor), h = around(head);
    // Both units stay whole in either direction. From a word at 10 to 14 back to one at 2 to 5,
    // the anchor becomes 14 and the head 2.
    return head < anchor ? TerminalSelection{a.to, h.from} : TerminalSelection{a.from, h.to};
}

std::optional<Columns> TerminalSelection::columnsIn(qint64 row, int width) const {
    auto [from, to] = std::minmax(anchor, head);
    if (row < from.row || row > to.row || isEmpty()) return {};
    // From row 1, column 8 to row 3, column 2 this gives 8 to the width, the whole of row 2, then
    // 0 to 2. As a block it is 2 to 8 in all three.
    Columns columns{row == from.row ? from.column : 0, row == to.row ? to.column : width};
    if (isBlock) columns = {std::min(anchor.column, head.column), std::max(anchor.column, head.column)};
    if (columns.from >= columns.to) return {};
    return columns;
}

QString TerminalSelection::text(const Screen& screen) const {
    auto [from, to] = std::minmax(anchor, head);
    int first = std::max(screen.rowOf(from.row), -screen.history()), last = std::min(screen.rowOf(to.row), screen.rows() - 1);
    QString all;
    for (int y = first; y <= last; y++) {
        const Row& row = screen.row(y);
        auto columns = columnsIn(screen.number(y), screen.columns()).value_or(Columns());
        // A row may hold fewer cells than the screen is wide. Unwritten cells at the end are
        // dropped, those between written ones become spaces.
        int end = std::min(columns.to, int(row.cells.size()));
        while (end > columns.from && row.cells[end - 1].text == 0) end--;    // never written
        for (int column = columns.from; column < end; column++) {
            const Cell& cell = row.cells[column];
            if (!(cell.text & Cell::Tail)) all += cell.text == 0 ? QStringLiteral(" ") : screen.text(cell);
        }
        // A wrapped row runs on without a line break, except in a block, where each row stands
        // alone.
        if (y < last && (isBlock || !row.wraps)) all += '\n';
    }
    return all;
}

bool TerminalSelection::isUnchangedSince(quint64 time, const Screen& screen) const {
    auto [from, to] = std::minmax(anchor, head);
    // Text that has partly left the history counts as changed.
    if (screen.rowOf(from.row) < -screen.history()) return false;
    for (int y = screen.rowOf(from.row); y <= std::min(screen.rowOf(to.row), screen.rows() - 1); y++) {
        if (screen.row(y).changed > time) return false;
    }
    return true;
}

}  // namespace qorv
