/*
 * Finds the way between places in the Markdown source and the rows and cells of its tables, and
 * keeps the pipes of a row in order when a cell is edited. A selection leads to its line, table
 * and row, and then to the first column whose room holds it. The edit helpers take the cell found
 * this way and look up the same room again. Nothing is stored between calls, so document, text and
 * cell have to belong to the same state of the source.
 */
#include "markdown/editor/TableCells.h"

#include "markdown/MarkdownMarkers.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkdownLayout.h"
#include "platform/text/text.h"
#include "platform/text/widths.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;

bool isBlank(QChar c) { return c == u' ' || c == u'\t'; }

}  // namespace

std::optional<int> tableOfLine(const MarkdownDocument& document, int index) {
    const auto& line = document.lines[size_t(index)];
    const bool isTable = line.kind == Kind::tableHeader || line.kind == Kind::tableDelimiter || line.kind == Kind::tableRow;
    return isTable ? std::optional(line.index) : std::nullopt;
}

int tableRowOfLine(const MarkdownDocument& document, int line) {
    const auto& table = document.tables[size_t(document.lines[size_t(line)].index)];
    return std::max(0, line - table.lines.from - 1);
}

int lineOfTableRow(const MarkdownDocument& document, int table, int row) {
    return document.tables[size_t(table)].lines.from + (row == 0 ? 0 : row + 1);
}

Range linesBetween(const MarkdownLayout& layout, double top, double bottom) {
    const auto linesAt = [&](double y) {
        const int line = layout.stack().lineAt(y);
        // A figure on show counts as a whole, with all lines of its construct.
        if (layout.styler().showsFigure(line, layout.reveal())) return *layout.styler().construct(line);
        const auto table = layout.tableAt(line);
        if (!table) return Range{layout.stack().firstLine(line), layout.stack().endLine(line)};
        // The table is asked for a height counted from its own corner, and the row it names is
        // turned back into a source line.
        const int row = lineOfTableRow(layout.document(), table->index, table->table->at({0, y - table->corner.y()}).row);
        return Range{row, row + 1};
    };
    return {linesAt(top).from, linesAt(bottom).to};
}

Range roomOfCell(const MarkdownDocument& document, QStringView text, int table, int row, int column) {
    const auto& line = document.lines[size_t(lineOfTableRow(document, table, row))];
    // The column has to exist in this very row, which can hold fewer cells than others.
    Range room = document.cells(document.tables[size_t(table)], row)[size_t(column)];
    while (room.from > line.contentStart && isBlank(text[room.from - 1])) --room.from;
    while (room.to < line.range.to && isBlank(text[room.to])) ++room.to;
    return room;
}

QString pipesOfEmptied(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell, const Range& gone) {
    const auto& line = document.lines[size_t(lineOfTableRow(document, cell.table, cell.row))];
    const Range room = roomOfCell(document, text, cell.table, cell.row, cell.column);
    const auto isLeft = [&](int from, int to) { return from < to && !trimBlanks(text.sliced(from, to - from)).isEmpty(); };
    if (isLeft(room.from, gone.from) || isLeft(gone.to, room.to)) return {};
    // In "a | b", emptying "a" gives one pipe, since its room begins where the content does. The
    // only cell of a row without pipes gets two.
    return QString(room.from == line.contentStart, u'|') + QString(room.to == line.range.to, u'|');
}

bool isLinedUp(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell) {
    const int header = document.tables[size_t(cell.table)].lines.from, own = lineOfTableRow(document, cell.table, cell.row);
    const auto widthIn = [&](int index) {
        const auto& line = document.lines[size_t(index)];
        int column = 0, width = -1;
        markers::eachCell(text.utf16(), line.contentStart, line.range.to, [&](Range each) {
            // A cell that runs to the end of the line has no pipe to line up, so its width stays
            // -1, as for a missing column. The check for a width of at least 0 keeps two such
            // cells from counting as equal.
            const bool isClosed = each.to < line.range.to;
            if (column++ == cell.column && isClosed) width = columnsOf(text.sliced(each.from, each.length()));
        });
        return width;
    };
    const int width = widthIn(own);
    return width >= 0 && width == widthIn(own == header ? header + 1 : header);
}

MarkdownStep linedUp(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell, MarkdownStep step) {
    auto& [range, words] = step.pieces.front();
    const int pipe = roomOfCell(document, text, cell.table, cell.row, cell.column).to;
    const int wider = columnsOf(words) - columnsOf(text.sliced(range.from, range.length()));
    if (wider == 0) return step;
    const QString behind = text.sliced(range.to, pipe - range.to).toString();
    QString rest = words + behind + QString(std::max(0, -wider), u' ');
    const int blanks = int(behind.size() - withoutEndBlanks(behind).size());
    // Blanks in front of the pipe make up for the growth, but one of them stays. With three blanks
    // and two columns more, two are chopped and the pipe keeps its place; with four more, two go
    // as well and the pipe moves by two. Where the text shrinks, nothing is chopped, as the blanks
    // added above fill the gap.
    rest.chop(std::clamp(blanks - 1, 0, std::max(0, wider)));
    range.to = pipe;
    words = rest;
    return step;
}

int offEscapedPipe(QStringView text, int offset, bool isForward) {
    if (offset >= text.size() || text[offset] != u'|') return offset;
    int backslashes = 0;
    while (backslashes < offset && text[offset - backslashes - 1] == u'\\') ++backslashes;
    // An odd number of backslashes escapes the pipe: in "a\|b", place 2 becomes 3 forward and 1
    // backward. Behind two backslashes the pipe is a real one and the place stays.
    return backslashes % 2 == 0 ? offset : isForward ? offset + 1 : offset - 1;
}

std::optional<MarkdownReveal::Cell> cellHolding(const MarkdownDocument& document, QStringView text, const Range& selection) {
    const int index = document.lineIndex(selection.from);
    const auto table = tableOfLine(document, index);
    const auto& line = document.lines[size_t(index)];
    if (!table || selection.to > line.range.to || line.kind == Kind::tableDelimiter) return {};
    const int row = tableRowOfLine(document, index);
    const auto& shown = document.tables[size_t(*table)];
    const auto cells = document.cells(shown, row);
    // In front of the row, as after cutting others, is the start of its first cell.
    const bool isInFront = selection.isEmpty() && !cells.empty() && selection.from == line.range.from;
    if (isInFront) return MarkdownReveal::Cell{*table, row, 0, cells.front()};
    for (int column = 0; column < int(std::min(cells.size(), size_t(shown.columns))); ++column) {
        const Range room = roomOfCell(document, text, *table, row, column);
        if (selection.from < room.from || selection.to > room.to) continue;
        const Range own = cells[size_t(column)];
        // If the cell's own range is 2 to 4 and the caret stands at 6, among the blanks behind it,
        // the result is 2 to 6.
        return MarkdownReveal::Cell{*table, row, column, {std::min(own.from, selection.from), std::max(own.to, selection.to)}};
    }
    return {};
}

}  // namespace qorv
