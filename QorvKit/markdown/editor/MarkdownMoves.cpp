// Where the caret goes in the live view, and what a selection takes along: never what is not shown.

#include "editing/CaretSteps.h"
#include "markdown/MarkdownTables.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkdownView.h"
#include "markdown/editor/TableCells.h"

#include <algorithm>

namespace qorv {

using LineKind = MarkdownDocument::Kind;

// ---------------------------------------------------------------------------------------------------- By rows

std::optional<TextPosition> MarkdownTextView::rowsAway(TextPosition from, int rows, double x) {
    constexpr double beyond = 0.5;
    LinePosition at = place(from);
    bool isBehindRow = moment.atRowEnd;
    for (int left = std::abs(rows); left > 0; --left) {
        const bool isDown = rows > 0;
        page.layOutAround(at.line, rowHeight());
        const auto spot = page.spot(at);
        const auto& all = spot.block->rows();
        const int row = spot.block->rowOf({spot.position, isBehindRow}), next = isDown ? row + 1 : row - 1;
        const auto table = page.tableAt(at.line);
        double y = 0;
        if (next >= 0 && next < int(all.size())) {
            y = spot.corner.y() + all[size_t(next)].top + all[size_t(next)].height / 2;
        } else if (table) {
            int tableRow = tableRowOfLine(page.document(), at.line) + (isDown ? 1 : -1);
            if (tableRow == 0 && !table->table->isShown(0)) tableRow = -1;
            const int header = page.document().tables[size_t(table->index)].lines.from;
            const double top = page.stack().top(header);
            if (tableRow >= 0 && tableRow < table->table->rowCount()) {
                const QRectF rect = table->table->rowRect(tableRow).translated(table->corner);
                y = isDown ? rect.top() + 1 : rect.bottom() - 1;
            } else {
                y = isDown ? top + page.stack().block(header).height() + beyond : top - beyond;
            }
        } else {
            const double top = page.stack().top(at.line);
            y = isDown ? top + page.stack().block(at.line).height() + beyond : top - beyond;
        }
        if (y < 0) return wordsOf(0);
        if (y >= page.stack().height()) return CaretSteps::endOfText(lines());
        const auto hit = page.at({x, y});
        at = hit.at;
        isBehindRow = hit.atRowEnd;
        const TextPosition settledAt = settled({at.line, at.column}, from);
        at = place(settledAt);
    }
    if (rows == 0) at = page.at({x, page.caret(at, isBehindRow).center().y()}).at;
    const TextPosition reached{at.line, at.column};
    return reached;
}

// The caret keeps its height, and two lines stay in sight.
void MarkdownTextView::movePage(int direction, bool extending) {
    const double step = direction * std::max(height() - 2 * rowHeight(), rowHeight());
    page.layOutAround(editorSelection()->head.row, 2 * height());
    const QRectF caret = caretInColumn();
    const double x = goalX ? *goalX : caret.left(), y = caret.center().y() + step;
    pane.scrollBy({0, step});
    const auto hit = page.at({x, std::clamp(y, 0.0, page.stack().height() - 1)});
    const TextPosition head = editorSelection()->head;
    TextPosition reached = y < 0 ? wordsOf(0) : settled({hit.at.line, hit.at.column}, head);
    // A drawing as high as the view belongs to the line that the caret is in: nobody would come past it.
    const bool isStuck = y >= 0 && y < page.stack().height() && (direction > 0 ? reached <= head : head <= reached);
    if (isStuck) reached = rowsAway(head, direction, x).value_or(reached);
    moveCaret(reached, extending);
    goalX = x;
}

// To the ends of the row that is shown, not of the whole line.
std::optional<bool> MarkdownTextView::moveInRow(bool toEnd, bool extend) {
    const LinePosition head = place(editorSelection()->head);
    const auto spot = page.spot(head);
    const int row = spot.block->rowOf({spot.position, moment.atRowEnd});
    const TextPlace reached = toEnd ? spot.block->rowEnd(row) : spot.block->rowStart(row);
    const LinePosition to = openCell() ? LinePosition{head.line, head.column - spot.position + reached.position}
                                       : page.stack().fromBlock(head.line, reached.position);
    const TextPosition end{to.line, to.column};
    moveCaret(toEnd || openCell() ? end : std::max(end, wordsOf(to.line)), extend);
    moment.atRowEnd = reached.atRowEnd;
    restCaret();
    return true;
}

// ---------------------------------------------------------------------------------------------------- By letters and words

// A selection of whole lines ends in front of the marks of the next one. From there steps go on as from its first letter, or back
// to the line above.
std::optional<TextPosition> MarkdownTextView::stepOverMarks(Edit command) const {
    const auto [anchor, head] = *editorSelection();
    const auto& document = page.document();
    const bool isAhead = command == Edit::MoveRight || command == Edit::MoveWordRight;
    const bool isInTable = tableOfLine(document, head.row).has_value();
    if (anchor.row == head.row || (!isInTable && !isAtStart(document, page.text(), page.offset(place(head))))) return {};
    const TextPosition lineStart{head.row, 0}, lineEnd = CaretSteps::lineEnd(lines(), head);
    if (isInTable && isAhead) return anchor < head && head < lineEnd ? lineEnd : CaretSteps::after(lines(), lineEnd);
    if (!isAhead) return isInTable && lineStart < head ? lineStart : CaretSteps::before(lines(), lineStart);
    const TextPosition letter = positionOf(firstLetter(document, page.text(), head.row));
    return command == Edit::MoveRight ? CaretSteps::after(lines(), letter) : CaretSteps::wordAfter(lines(), letter);
}

// Over the word that the same step would delete: marks between the letters are no words.
std::optional<TextPosition> MarkdownTextView::stepOverWord(Edit command) const {
    const bool isAhead = command == Edit::MoveWordRight;
    if (!isAhead && command != Edit::MoveWordLeft) return {};
    const TextPosition head = editorSelection()->head;
    const int caret = page.offset(place(head));
    const Range word =
        (isAhead ? Deletion::behind : Deletion::before)(page.document(), page.text(), caret, Deletion::Reach::word);
    const TextPosition reached = positionOf(isAhead ? word.to : word.from);
    return reached.row == head.row && reached != head ? std::optional(reached) : std::nullopt;
}

// ---------------------------------------------------------------------------------------------------- Selecting

// The marks of a heading do not show in a selection of several lines; one that comes back into the heading leaves them out.
TextEditor::Selected MarkdownTextView::grown(const Selected& wanted) const {
    const auto before = selected();
    int anchor = page.offset(place(wanted.anchor));
    const int head = page.offset(place(wanted.head));
    const bool comesBack = before && gesture == Gesture::none && before->anchor.row != before->head.row &&
                           wanted.anchor.row == wanted.head.row;
    if (comesBack && isAtStart(page.document(), page.text(), anchor))
        anchor = firstLetter(page.document(), page.text(), wanted.anchor.row);
    const SelectionEnds ends = wholeLines(page.document(), page.text(), {anchor, head});
    return withWholeFigures({positionOf(ends.anchor), positionOf(ends.head)});
}

// A selection that goes on outside of a drawing has all of its source, or what is moved or deleted would leave half a block.
TextEditor::Selected MarkdownTextView::withWholeFigures(Selected selection) const {
    const auto before = selected();
    const auto edge = [&](TextPosition end, TextPosition other) {
        if (!page.styler().showsFigure(end.row, {})) return end;
        const Range figure = *page.styler().construct(end.row);
        const TextPosition start{figure.from, 0}, finish = CaretSteps::lineEnd(lines(), {figure.to - 1, 0});
        const bool isLast = other < end;
        if (figure.contains(other.row) || end == (isLast ? start : finish)) return end;
        // The head comes back out of it by the same steps.
        const bool comesBack = end == selection.head && gesture == Gesture::none && before && figure.contains(before->head.row) &&
                               (isLast ? end < before->head : before->head < end);
        return isLast != comesBack ? finish : start;
    };
    return {edge(selection.anchor, selection.head), edge(selection.head, selection.anchor)};
}

// ---------------------------------------------------------------------------------------------------- Places that are shown

std::optional<Range> MarkdownTextView::figureInterior(int line) const {
    const auto construct = page.styler().construct(line);
    if (!construct || !page.look(construct->from).isFigure) return {};
    const auto& document = page.document();
    std::optional<Range> interior;
    for (int each = construct->from; each < construct->to; ++each) {
        const auto& own = document.lines[size_t(each)];
        if (own.kind != LineKind::code) continue;
        if (!interior) interior = Range{std::min(own.contentStart, own.range.to), 0};
        interior->to = own.range.to;
    }
    const int end = document.lines[size_t(construct->from)].range.to;
    return interior ? interior : Range{end, end};
}

TextPosition MarkdownTextView::wordsOf(int line) const {
    const auto& own = page.document().lines[size_t(line)];
    return {line, own.kind == LineKind::heading ? own.contentStart - own.range.from : firstVisibleColumn(line)};
}

// A picture whose source shows stands in the place of its "!": no letter may come between that and the rest.
static int offPicture(const MarkdownDocument& document, int place, bool isForward) {
    const auto& spans = document.spans;
    const size_t span = size_t(document.firstSpan(std::max(0, place - 1)));
    const bool isParted = span < spans.size() && spans[span].start == place - 1 &&
                          spans[span].style == MarkdownDocument::Span::Style::image;
    return isParted ? place + (isForward ? 1 : -1) : place;
}

// Off what is not shown: marks in front of a line, the inside of a figure, and what lies between the cells of a table.
TextPosition MarkdownTextView::settled(TextPosition wanted, TextPosition from) const {
    const int line = wanted.row;
    if (line >= page.lineCount()) return wanted;
    const auto& document = page.document();
    const bool isForward = from <= wanted;
    if (const auto interior = figureInterior(line)) {
        const auto construct = *page.styler().construct(line);
        if (construct.contains(from.row)) return wanted;
        return positionOf(isForward ? interior->from : interior->to);
    }
    if (const auto table = page.tableAt(line)) {
        const int offset = page.offset(place(wanted));
        const auto cell = cellHolding(document, page.text(), {offset, offset});
        const auto isShown = [&](int row) { return table->table->isShown(row) && table->table->columnCount(row) > 0; };
        if (cell && isShown(cell->row) && document.lines[size_t(line)].kind != LineKind::tableDelimiter) {
            const Range own = document.cells(document.tables[size_t(table->index)], cell->row)[size_t(cell->column)];
            const bool isOpen = openCell() && openCell()->row == cell->row && openCell()->column == cell->column &&
                                openCell()->table == cell->table;
            return positionOf(offEscapedPipe(page.text(), isOpen ? offset : std::clamp(offset, own.from, own.to), isForward));
        }
        int row = tableRowOfLine(document, line);
        if (document.lines[size_t(line)].kind == LineKind::tableDelimiter) row = isForward ? 1 : 0;
        if (row == 0 && !isShown(0)) row = 1;
        if (row >= table->table->rowCount()) row = table->table->rowCount() - 1;
        if (!isShown(row)) return wanted;
        const auto cells = document.cells(document.tables[size_t(table->index)], row);
        const int last = table->table->columnCount(row) - 1;
        const bool isToStart = (isForward && row != tableRowOfLine(document, line)) || offset <= cells[0].from;
        return positionOf(isToStart ? cells[0].from : cells[size_t(last)].to);
    }
    const int first = firstVisibleColumn(line);
    if (wanted.column == first && from.row != line) return wordsOf(line);
    if (wanted.column >= first) return positionOf(offPicture(document, page.offset(place(wanted)), isForward));
    const bool isSideways = from.row == line && from.column == first && wanted < from;             // back from the first letter
    return isSideways && line > 0 ? CaretSteps::lineEnd(lines(), {line - 1, 0}) : TextPosition{line, first};
}

TextPosition MarkdownTextView::pointed(const LinePosition& at) const {
    const TextPosition found{at.line, at.column};
    const auto before = selected();
    const auto construct = page.styler().construct(at.line);
    const bool isInside = before && construct && construct->contains(before->head.row);
    return settled(found, isInside ? found : TextPosition{int(lines().size()), 0});
}

}  // namespace qorv
