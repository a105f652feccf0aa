/*
 * Turns a command for a table cell into a step, that is, a change of the source with the selection
 * to follow it; the document itself is left as it is. Insertions and the removal of a column are
 * worked out by MarkdownTables and only converted here, while removing a row and aligning a column
 * are built from the line ranges. An empty result means that there is nothing to do.
 */
#include "markdown/editor/TableCommands.h"

#include "markdown/MarkdownTables.h"
#include "markdown/editor/TableCells.h"

#include <algorithm>

namespace qorv {

namespace {

// Hands an empty edit on as an empty step, so a refusal by MarkdownTables reaches the caller of
// tableStep.
std::optional<MarkdownStep> stepOf(const std::optional<MarkdownTables::Edit>& edit) {
    if (!edit) return {};
    return MarkdownStep{{{edit->range, edit->replacement}}, {edit->caret, edit->caret}};
}

// The line goes with the line feed in front of it; the caret goes to the cell above.
std::optional<MarkdownStep> withoutRow(const MarkdownDocument& document, const MarkdownReveal::Cell& cell) {
    // Any other row has the header and the delimiter before it, so there is a line feed in front
    // of it to remove.
    if (cell.row == 0) return {};
    const auto& table = document.tables[size_t(cell.table)];
    const Range line = document.lines[size_t(lineOfTableRow(document, cell.table, cell.row))].range;
    // The row above can be shorter: from column 3, a row of two cells takes the caret behind its
    // last one. That place lies before the removed range, so it needs no shift.
    const auto above = document.cells(table, cell.row - 1);
    const int caret = above.empty() ? document.lines[size_t(table.lines.from)].range.from
                                    : above[std::min(size_t(cell.column), above.size() - 1)].to;
    return MarkdownStep{{{{line.from - 1, line.to}, {}}}, {caret, caret}};
}

// The part of the delimiter line below a column.
std::optional<Range> delimiterOf(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell) {
    // Each run of dashes and colons counts as one column, and all else is skipped: in "| :-- | --:
    // |", column 1 is "--:".
    const auto& line = document.lines[size_t(document.tables[size_t(cell.table)].lines.from) + 1];
    const auto isMark = [&](int at) { return text[at] == u'-' || text[at] == u':'; };
    int at = line.contentStart;
    for (int column = 0;; ++column) {
        while (at < line.range.to && !isMark(at)) ++at;
        const int start = at;
        while (at < line.range.to && isMark(at)) ++at;
        // An empty run means that the line ended before the column was reached. This is also what
        // ends the loop.
        if (start == at) return {};
        if (column == cell.column) return Range{start, at};
    }
}

// The column keeps its width wherever it has room for the colons.
std::optional<MarkdownStep> aligned(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell,
                                    const Range& selection, TableCommand command) {
    const auto delimiter = delimiterOf(document, text, cell);
    if (!delimiter) return {};
    const QString left = command == TableCommand::alignRight ? QString() : u":"_qs;
    const QString right = command == TableCommand::alignLeft ? QString() : u":"_qs;
    // Five signs aligned right become "----:". Two signs centred become ":-:", one wider than
    // before, because at least one dash has to stay.
    const QString dashes(std::max(1, delimiter->length() - int(left.size() + right.size())), u'-');
    const std::vector<MarkdownStep::Piece> pieces{{*delimiter, left + dashes + right}};
    return MarkdownStep{pieces, {placeAfter(pieces, selection.from), placeAfter(pieces, selection.to)}};
}

}  // namespace

std::optional<MarkdownStep> tableStep(const MarkdownDocument& document, const QString& text, const MarkdownReveal::Cell& cell,
                                      const Range& selection, TableCommand command) {
    const auto [table, row, column, range] = cell;
    switch (command) {
        case TableCommand::insertRowAbove:
            // insertRow adds below the row it is given, so a row above row 3 is asked for as one
            // below row 2.
            return row == 0 ? std::nullopt : stepOf(MarkdownTables::insertRow(text, document, table, row - 1, column));
        case TableCommand::insertRowBelow: return stepOf(MarkdownTables::insertRow(text, document, table, row, column));
        case TableCommand::insertColumnLeft:
            return stepOf(MarkdownTables::insertColumn(text, document, table, row, column, Side::left));
        case TableCommand::insertColumnRight:
            return stepOf(MarkdownTables::insertColumn(text, document, table, row, column, Side::right));
        case TableCommand::deleteColumn: return stepOf(MarkdownTables::deleteColumn(text, document, table, row, column));
        case TableCommand::deleteRow: return withoutRow(document, cell);
        // Takes the three alignments. A new command needs a case of its own, or it would centre
        // the column.
        default: return aligned(document, text, cell, selection, command);
    }
}

}  // namespace qorv
