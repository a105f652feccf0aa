// What is selected, in terms of the edited text.

#include "canvas/CodeCanvasView.h"
#include "editing/TypingRules.h"

#include <cmath>

namespace qorv {

// Outside the one-column view a row is taken as the line of the new text itself. In one column a
// removed row has no such line and leads to the start of the next row that has one, or to the end
// of the text if none follows.
LinePosition CodeCanvasView::editorPosition(int row, int column) const {
    if (!document || document->right->lineCount() == 0) return {};
    const QStringList& lines = document->right->lines;
    if (!isUnified()) return EditableText::clampPosition({row, column}, lines);
    const auto& rows = document->unifiedRows();
    if (rows.isEmpty()) return {};
    row = std::clamp(row, 0, int(rows.size()) - 1);
    if (rows[row].right >= 0) return EditableText::clampPosition({rows[row].right, column}, lines);
    const auto next = std::find_if(rows.begin() + row, rows.end(), [](const UnifiedRow& each) { return each.right >= 0; });
    return next != rows.end() ? LinePosition{next->right, 0} : LinePosition{int(lines.size()) - 1, int(lines.last().size())};
}

// Anchor and head are mapped one by one, which keeps the direction of the selection. Both may land
// on the same place: a selection within removed rows collapses to the start of the next new line.
// That is why selectedText compares them again.
std::optional<CodeCanvasView::Selected> CodeCanvasView::selectedInEditor() const {
    if (!editor || !selection || (isSideBySide() && selection->pane == Side::left)) return {};
    const auto lineAt = [this](TextPosition at) {
        const LinePosition found = editorPosition(at.row, at.column);
        return TextPosition{found.line, found.column};
    };
    return Selected{lineAt(selection->anchor), lineAt(selection->head)};
}

// The line that the eye is on when nothing is selected.
std::optional<SourceLine> CodeCanvasView::lineInView() {
    // Looks a little above the middle, at three tenths of the height. The clamp below also covers
    // a pane without rows, where the row becomes 0.
    const double y = 0.3 * height() + viewport().rightY;
    const int row = rowAtScreenRow(int(y / codeFont.lineHeight), Side::right);
    return sourceLine(Side::right, std::clamp(row, 0, std::max(rowCount(Side::right) - 1, 0)));
}

// The column is kept only when the selection starts on a new line. A removed line is translated by
// rightLine and gives column 0, since its columns mean nothing in the other text.
LinePosition CodeCanvasView::editorLocation() {
    if (!isText()) return {};
    const TextPosition start = selection ? std::min(selection->anchor, selection->head) : TextPosition();
    const auto source = selection ? sourceLine(selection->pane, start.row) : std::nullopt;
    if (source && source->side == Side::right) return {source->line, start.column};
    const auto shown = source ? source : lineInView();
    return shown ? LinePosition{document->rightLine(shown->line, shown->side == Side::right), 0} : LinePosition();
}

// What cutting would take. Removed lines can only be copied, and only where nothing else is selected: pasted along with the new
// ones, they would be back in the file.
std::optional<QString> CodeCanvasView::selectedText() const {
    if (!selection || selection->anchor == selection->head) return {};
    // Comes first so that a selection across old and new lines yields the edited text alone. The
    // rows below are read when there is no such text, as in the left pane or within removed rows.
    if (const auto edited = selectedInEditor(); edited && edited->anchor != edited->head)
        return copied(std::min(edited->anchor, edited->head), std::max(edited->anchor, edited->head));
    const auto [start, end] = std::minmax(selection->anchor, selection->head);
    QStringList rows;
    for (int row = start.row; row <= end.row; ++row) rows.append(rowText(selection->pane, row));
    // The end is cut before the start, because both may be the same row: from 2 to 4 in "abcdef"
    // leaves "abcd" and then "cd". The other way round, the end column would no longer fit.
    rows.last().truncate(end.column);
    rows.first().remove(0, start.column);
    return rows.join(u'\n');
}

// Gives the line at the top and the share of it that is scrolled away, so that a wrapped line can
// be placed exactly.
std::pair<int, double> CodeCanvasView::topVisibleLine() {
    const int count = isText() ? document->right->lineCount() : 0;
    if (count == 0) return {0, 0};
    const double top = viewport().rightY / codeFont.lineHeight;
    const int row = std::clamp(rowAtScreenRow(int(std::floor(top)), Side::right), 0, rowCount(Side::right) - 1);
    const auto source = sourceLine(Side::right, row);
    // A removed line has no place in the new text, so the next new line stands in for it, from its
    // start.
    if (source->side == Side::left) return {editorPosition(row, 0).line, 0};
    // A line of three screen rows with one and a half above the edge gives 0.5. The least height
    // of 1 avoids a division by zero for a row that takes no room.
    const int start = screenRow(row, Side::right), height = std::max(1, screenRow(row + 1, Side::right) - start);
    return {source->line, std::clamp((top - start) / height, 0.0, 0.999)};
}

// ---------------------------------------------------------------------------------------------------- Selected lines

// In one column the new lines count, and the old ones only where there are no others.
std::optional<CodeCanvasView::LineSpan> CodeCanvasView::spanOf(const Range& rows) const {
    std::optional<LineSpan> span;
    for (int row = rows.from; row < rows.to; ++row) {
        const auto source = sourceLine(selection->pane, row);
        if (!source || (span && span->side == Side::right && source->side == Side::left)) continue;
        if (!span || span->side != source->side) span = LineSpan{source->side, source->line, source->line};
        span->last = source->line;
    }
    return span;
}

std::optional<std::pair<LineNumber, LineNumber>> CodeCanvasView::selectedLineRange() const {
    // A bare caret gives no range here, while selectedLineSpan accepts one.
    if (!selection || selection->anchor == selection->head) return {};
    const auto [start, end] = std::minmax(selection->anchor, selection->head);
    const auto span = spanOf({start.row, end.row + 1});
    if (!span) return {};
    const auto now = [&](int line) { return LineNumber::ofIndex(document->rightLine(line, span->side == Side::right)); };
    return std::pair(now(span->first), now(span->last));
}

std::optional<CodeCanvasView::LineSpan> CodeCanvasView::selectedLineSpan() const {
    if (!selection) return {};
    const auto [start, end] = std::minmax(selection->anchor, selection->head);
    return spanOf(TypingRules::linesOf(start, end));
}

// Unlike spanOf, this keeps lines of both sides, in the order of the rows.
QList<SourceLine> CodeCanvasView::selectedSourceLines() const {
    QList<SourceLine> lines;
    if (!selection) return lines;
    const auto [start, end] = std::minmax(selection->anchor, selection->head);
    const Range rows = TypingRules::linesOf(start, end);
    for (int row = rows.from; row < rows.to; ++row) {
        if (const auto source = sourceLine(selection->pane, row)) lines.append(*source);
    }
    return lines;
}

void CodeCanvasView::selectAllText() {
    // Side by side, the pane of the present selection is the one to be filled; without a selection
    // it is the right one.
    const Side pane = isSideBySide() && selection ? selection->pane : Side::right;
    if (editor && pane == Side::right) return TextEditor::selectAllText();
    const int last = rowCount(pane) - 1;
    if (last >= 0) setSelection(TextSelection{pane, {0, 0}, {last, int(rowText(pane, last).size())}});
}

}  // namespace qorv
