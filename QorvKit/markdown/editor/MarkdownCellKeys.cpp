// What keys do in the cells of a table.

#include "markdown/MarkdownMarkers.h"
#include "markdown/MarkdownTables.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkdownTextView.h"
#include "markdown/editor/TableCells.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = EditorSession::Kind;

}  // namespace

// A column that the table has but this row doesn't is left to enterUnwritten. Any other column
// outside of the row is clamped to its nearest cell, and a row without cells leaves the caret
// where it is.
void MarkdownTextView::enterCell(int table, int row, int column, bool atEnd) {
    const auto cells = page.document().cells(page.document().tables[size_t(table)], row);
    if (column >= int(cells.size()) && column < page.document().tables[size_t(table)].columns)
        return enterUnwritten(table, row, column);
    if (cells.empty()) return;
    const Range cell = cells[size_t(std::clamp(column, 0, int(cells.size()) - 1))];
    moveCaret(positionOf(atEnd ? cell.to : cell.from), false);
}

// Markdown rows may have fewer cells than the table has columns. The text stays as it is here: the
// caret goes to the end of the row, and moment.unwritten notes which cell is meant until
// writeCells puts it into the text. It is set before updateReveal runs, so that what shows is
// worked out with it.
void MarkdownTextView::enterUnwritten(int table, int row, int column) {
    const auto& document = page.document();
    const int end = document.lines[size_t(lineOfTableRow(document, table, row))].range.to;
    moveCaret(positionOf(end), false);
    moment.unwritten = MarkdownReveal::Cell{table, row, column, {end, end}};
    updateReveal();
    restCaret();
    revealCaret();
}

void MarkdownTextView::writeCells() {
    // Must be called only while there is an unwritten cell. The exchange clears it, so its pipes
    // are written once.
    const auto [table, row, column, place] = *std::exchange(moment.unwritten, {});
    const auto& document = page.document();
    const auto cells = document.cells(document.tables[size_t(table)], row);
    const int end = cells.empty() ? document.lines[size_t(lineOfTableRow(document, table, row))].contentStart : cells.back().to;
    const bool isClosed = QStringView(page.text()).sliced(end, place.to - end).contains(u'|');
    // A row without a pipe behind its last cell gets one first, then each cell up to the wanted
    // one gets two blanks and a pipe. For column 2, "| a |" becomes "| a |  |  |" and "a | b"
    // becomes "a | b |  |".
    const QString pipes = (isClosed ? QString() : u" |"_qs) + u"  |"_qs.repeated(column + 1 - int(cells.size()));
    // Blanks at the end of the row are replaced along with it. Two characters before the end of
    // the pipes is between the two blanks of the new cell.
    const int from = markers::beforeBlanks(QStringView(page.text()).utf16(), end, place.to), caret = from + int(pipes.size()) - 2;
    apply({{{{from, place.to}, pipes}}, {caret, caret}}, Kind::typing);
}

// Behind the last pipe of a row one works on its last cell.
bool MarkdownTextView::enterCellBefore(int caret) {
    const auto& document = page.document();
    const int line = document.lineIndex(caret);
    const auto table = tableOfLine(document, line);
    if (!table || caret != document.lines[size_t(line)].range.to) return false;
    if (document.lines[size_t(line)].kind == MarkdownDocument::Kind::tableDelimiter) return false;
    const int row = tableRowOfLine(document, line), columns = document.tables[size_t(*table)].columns;
    const auto cells = document.cells(document.tables[size_t(*table)], row);
    // A row with more cells than the table has columns is left alone, as its last cell belongs to
    // no column.
    if (cells.empty() || int(cells.size()) > columns) return false;
    enterCell(*table, row, int(cells.size()) - 1, true);
    // Whether the move really ended in a cell, so that the caller knows if it can go on with the
    // keys of a cell.
    return openCell().has_value();
}

// Down in the last row of a text that ends with a table, and up in the first of one that begins with it.
bool MarkdownTextView::leaveTableRow(int direction) {
    const int line = editorSelection()->head.row;
    const auto table = page.tableAt(line);
    if (!table) return false;
    const Range rows = page.document().tables[size_t(table->index)].lines;
    // The header may be hidden; then row 1 is the first one that the caret can leave upwards.
    const int firstRow = table->table->isShown(0) ? 0 : 1, lastRow = table->table->rowCount() - 1;
    const bool isLastRow = tableRowOfLine(page.document(), line) == (direction > 0 ? lastRow : firstRow);
    const bool isAtEdge = direction > 0 ? rows.to == page.lineCount() : rows.from == 0;
    const auto spot = page.spot(place(editorSelection()->head));
    // A cell may wrap into several rows on the screen, and only from the outermost of them does
    // the caret leave the table.
    const int row = spot.block->rowOf({spot.position, moment.atRowEnd});
    if (!isLastRow || !isAtEdge || row != (direction > 0 ? int(spot.block->rows().size()) - 1 : 0)) return false;
    // No line is added to the text. The caret is only noted as being beside the table, and what
    // shows is worked out again.
    moment.besideTable = direction > 0 ? Beside::below : Beside::above;
    updateReveal();
    contentChanged();
    restCaret();
    revealCaret();
    return true;
}

// To the next cell or the one before, in the rows around it where there is none. False: the table has no further one.
bool MarkdownTextView::stepCell(int direction, bool atStart) {
    const auto cell = *openCell();
    const auto& document = page.document();
    const auto table = page.tableAt(document.tables[size_t(cell.table)].lines.from);
    if (!table) return false;
    int row = cell.row, column = cell.column + direction;
    const int columns = document.tables[size_t(cell.table)].columns;
    // Column 3 of a table with three columns becomes column 0 of the next row, and -1 becomes
    // column 2 of the row before. A hidden row is passed over: the column is still outside, so the
    // loop goes on. Nothing has moved yet when it gives up.
    while (column < 0 || column >= columns) {
        row += direction;
        if (row < 0 || row >= table->table->rowCount()) return false;
        if (!table->table->isShown(row)) continue;
        column = direction > 0 ? 0 : columns - 1;
    }
    enterCell(cell.table, row, column, !atStart);
    return true;
}

bool MarkdownTextView::cellBelow() {
    const auto cell = *openCell();
    const auto& document = page.document();
    const auto& table = document.tables[size_t(cell.table)];
    if (cell.row + 1 < table.rows()) return enterCell(cell.table, cell.row + 1, cell.column, true), true;
    // Only from row 2 on does an empty last row end the table; in the rows before it another row
    // is inserted. A row without any cells counts as empty as well.
    if (cell.row < 2 || !std::ranges::all_of(document.cells(table, cell.row), &Range::isEmpty)) {
        // Who writes "a | b" goes on with the first cell; a leading pipe would lead there.
        const auto& own = document.lines[size_t(lineOfTableRow(document, cell.table, cell.row))];
        // Has to be read before the command runs, since `own` refers to the document as it was
        // before the change.
        const bool isBare = page.text()[own.contentStart] != u'|';
        run(TableCommand::insertRowBelow);
        if (isBare) enterCell(cell.table, cell.row + 1, 0, true);
        return true;
    }
    // An empty row at the end becomes the text behind the table, as an empty item ends a list.
    const auto& line = document.lines[size_t(table.lines.to) - 1];
    const QString start = page.text().sliced(line.range.from, line.contentStart - line.range.from);
    // The row leaves an empty line that closes the table, and the text goes on in the line below
    // with the same marks. An empty row behind "> " becomes ">", a break and "> ".
    const int bare = line.range.from + int(withoutEndBlanks(start).size());
    return apply(MarkdownStep::replacing({bare, line.range.to}, u'\n' + start)), true;
}

void MarkdownTextView::deleteInCell(Range gone, Kind kind) {
    // Has to be kept before the edit, after which there may be no open cell to ask.
    const int column = openCell()->column;
    const QString& text = page.text();
    // Moves the ends out of an escaped pipe: if only the backslash of "\|" went, the pipe left
    // behind would split the cell in two.
    gone = {offEscapedPipe(text, gone.from, false), offEscapedPipe(text, gone.to, true)};
    if (gone.isEmpty()) return;
    replaceText({positionOf(gone.from), positionOf(gone.to), {}}, kind);
    const int line = editorSelection()->head.row;
    const auto table = tableOfLine(page.document(), line);                     // what is left may be no row any more
    // The line is still in the table but the caret is in no cell, so it is put back into the same
    // column, or the nearest that the row offers.
    if (!openCell() && table) enterCell(*table, tableRowOfLine(page.document(), line), column, true);
}

// A step over a word ends with the cell; a selection goes on from there.
std::optional<bool> MarkdownTextView::stepInCell(Edit command, bool extend) {
    auto target = stepOverWord(command);
    // Without a target the command isn't a step over a word, and the caller has to handle it.
    if (!target) return {};
    const TextPosition head = editorSelection()->head;
    const TextPosition from = positionOf(openCell()->text.from), to = positionOf(openCell()->text.to);
    const bool isAtEdge = head == (command == Edit::MoveWordRight ? to : from);
    // A plain step is held within the cell. An extending one stops at the edge first, and goes
    // beyond it only when the head already stands there.
    if (!extend || !isAtEdge) target = std::clamp(*target, from, to);
    moveCaret(settled(*target, head), extend);
    return true;
}

// Before the caret goes on to another cell: its text may have pushed the pipes out of line.
void MarkdownTextView::finishCell() {
    const auto cell = *openCell();
    std::vector<MarkdownStep::Piece> pieces;
    for (const auto& edit : MarkdownTables::widenColumn(page.text(), page.document(), cell.table, cell.row, cell.column))
        pieces.push_back({edit.range, edit.replacement});
    // With the pipes still in line there is nothing to write, and no edit is made.
    if (pieces.empty()) return;
    // Widening may insert blanks in front of the caret, so its place is carried over into the new
    // text before the edit is applied.
    const int caret = placeAfter(pieces, page.offset(place(editorSelection()->head)));
    apply({pieces, {caret, caret}});
}

std::optional<bool> MarkdownTextView::cellCommand(Edit command, bool extend) {
    // Has to come before the cell and the caret are read, because it may change the text and with
    // it all offsets.
    if (command == Edit::InsertTab || command == Edit::InsertBacktab || command == Edit::InsertNewline) finishCell();
    const auto cell = *openCell();
    const auto [anchor, head] = *editorSelection();
    const int caret = page.offset(place(head));
    const bool isCaret = anchor == head;
    // Blanks between a pipe and the text of the cell count as its edge. With a selection both are
    // false, so the delete keys below remove what is selected.
    const bool isAtStart = isCaret && caret <= cell.text.from, isAtEnd = isCaret && caret >= cell.text.to;
    const auto deleteBeside = [&](bool isForward, Deletion::Reach reach) {
        const auto reached = (isForward ? Deletion::behind : Deletion::before)(page.document(), page.text(), caret, reach);
        const Range gone = isCaret ? reached : offsets({anchor, head});
        // Cutting the range to the cell's text keeps the pipes: a word deletion or a selection
        // that reaches into the next cell takes only this cell's part.
        const Range inside{std::max(gone.from, cell.text.from), std::min(gone.to, cell.text.to)};
        return deleteInCell(inside, isCaret ? Kind::deleting : Kind::other), true;
    };
    switch (command) {
        case Edit::InsertTab:
            if (stepCell(1, false)) return true;
            // Tab in the last cell adds a row. The caret goes to the first column beforehand, so
            // that the command starts from there and not from the last column.
            enterCell(cell.table, cell.row, 0, true);
            return run(TableCommand::insertRowBelow), true;
        // In the first cell there is nowhere to go, but the key still counts as handled.
        case Edit::InsertBacktab: return stepCell(-1, false) || true;
        case Edit::InsertNewline:
        case Edit::InsertLineBreak: return cellBelow();
        case Edit::MoveLeft:
        case Edit::MoveWordLeft:
            if (extend || !isAtStart) return stepInCell(command, extend);
            // First the end of the cell before, then the place above a table that begins the text,
            // and otherwise the line above.
            if (!stepCell(-1, false) && !leaveTableRow(-1)) moveVertically(-1, false);
            return true;
        case Edit::MoveRight:
        case Edit::MoveWordRight:
            if (extend || !isAtEnd) return stepInCell(command, extend);
            if (!stepCell(1, true) && !leaveTableRow(1)) {
                // A goal of 0 makes the caret arrive at the left of the line below, as moving on
                // to the right should. It is reset so that later vertical moves don't keep to it.
                goalX = 0;
                moveVertically(1, false);
                goalX.reset();
            }
            return true;
        // At the edge the key is taken without deleting anything, so that a cell is never joined
        // with its neighbour.
        case Edit::DeleteBackward: return isAtStart || deleteBeside(false, Deletion::Reach::letter);
        case Edit::DeleteForward: return isAtEnd || deleteBeside(true, Deletion::Reach::letter);
        case Edit::DeleteWordBackward: return isAtStart || deleteBeside(false, Deletion::Reach::word);
        case Edit::DeleteWordForward: return isAtEnd || deleteBeside(true, Deletion::Reach::word);
        case Edit::DeleteLine: return run(TableCommand::deleteRow), true;
        // Empty means not handled here, which is different from false.
        default: return {};
    }
}

}  // namespace qorv
