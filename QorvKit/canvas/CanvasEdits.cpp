// Edits of the right text. The line being worked on stays at its height, and what stands beside the text moves along with it.

#include "canvas/CodeScrollContainer.h"
#include "diff/splice.h"
#include "editing/TextAccess.h"
#include "git/history/LineAnnotations.h"
#include "platform/text/text.h"

#include <cmath>

namespace qorv {

namespace {

Range moved(const Range& lines, const LineEdit& edit) {
    const int from = edit.moved(lines.from, edit.start);
    return {from, std::max(from, edit.moved(lines.to, edit.start + edit.inserted))};
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Following the text

void CodeCanvasView::followEditor() {
    changingListener = changedListener = movedListener = {};
    if (!editor) return;
    changingListener = editor->changing.listen([this](int line) { beforeChange = {line, screenY(line), lineNumberDigits()}; });
    changedListener = editor->changed.listen([this](const Outcomes& outcomes) {
        linesChanged(outcomes);
        tellEdit(*this, *this, outcomes);
        int line = beforeChange.line;
        for (const EditorSession::Outcome& outcome : outcomes) line = outcome.raw.moved(line, line);
        showLineAt(line, beforeChange.y);
        setSelection(rowsOf(editor->selection));
        followCaret();
    });
    movedListener = editor->moved.listen([this] {
        if (editor->selection == selectedInEditor()) return;
        setSelection(rowsOf(editor->selection));
        followCaret();
    });
    if (editor->selection)
        setSelection(rowsOf(editor->selection));
    else
        editor->select(selectedInEditor());
}

void CodeCanvasView::linesChanged(const Outcomes& outcomes) {
    if (!document || outcomes.isEmpty()) return;
    for (const EditorSession::Outcome& outcome : outcomes) {
        for (Range& lines : foldExpansions) lines = moved(lines, outcome.raw);
    }
    if (annotations) {
        auto blame = std::make_shared<LineAnnotations>(*annotations);
        for (const EditorSession::Outcome& outcome : outcomes) {
            const int start = std::min(outcome.change.start, int(blame->lines.size()));
            const int removed = std::min(outcome.change.removed, int(blame->lines.size()) - start);
            splice(blame->lines, start, removed, QList<int>(outcome.change.inserted, -1));
        }
        setAnnotations(blame);
    }
    if (wrapsLines && outcomes.size() == 1 && lineNumberDigits() == beforeChange.digits) {
        const double width = wrapWidth(Side::right);
        wrapStore.rewrapEdited(outcomes.first().raw, [&](int line) { return wrapBreaks(Side::right, line, width); });
    } else if (wrapsLines) {
        wrapStore.reset();
    }
    if (!matchesByLine.isEmpty()) setSearchMatches({}, {}, -1);
    setFocusLine({});
    if (focusedHunk && *focusedHunk >= document->hunks.size()) setFocusedHunk({});
    ++editCount;
    rowsChanged();
    rebuildHunkRows();
    if (container) container->syncContentSize();
}

const QStringList& CodeCanvasView::allLines() const {
    static const QStringList nothing{QString()};
    return isText() && document->right->lineCount() > 0 ? document->right->lines : nothing;
}

bool CodeCanvasView::canPerform(StandardEdit command) const {
    return (command != StandardEdit::SelectAll || isText()) && TextEditor::canPerform(command);
}

// ---------------------------------------------------------------------------------------------------- Caret

std::optional<TextPosition> CodeCanvasView::rowsAway(TextPosition from, int rows, double x) {
    const auto reached = positionByRows(from.row, from.column, rows, x);
    return reached ? std::optional(TextPosition{reached->line, reached->column}) : std::nullopt;
}

double CodeCanvasView::xOf(TextPosition at) { return caretPoint(Side::right, at.row, at.column).x(); }

// Two lines stay in sight, and the caret keeps its height.
void CodeCanvasView::movePage(int direction, bool extending) {
    const int visible = int(height() / codeFont.lineHeight), rows = direction * (visible >= 3 ? visible - 2 : 1);
    container->scrollBy({0, rows * codeFont.lineHeight});
    moveVertically(rows, extending);
}

ScrollPane* CodeCanvasView::scrollPane() const { return container; }

void CodeCanvasView::leave() {
    if (delegate) delegate->cancelOperation();
}

// In one column a selection may hold nothing but lines that are gone already. No command must take others in their place.
bool CodeCanvasView::selectsNothingEdited() const {
    const auto selected = editorSelection();
    return selected && selected->anchor == selected->head && selection->anchor != selection->head;
}

QRectF CodeCanvasView::caretRect() const {
    const auto selected = editorSelection();
    if (!selected) return {};
    const auto [row, column] = selected->head;
    return const_cast<CodeCanvasView*>(this)->editorRect(row, column, column);         // may lay rows out that wait for it
}

// Somebody works in another view of the text, which keeps the line in sight but not its columns.
void CodeCanvasView::followCaret() {
    const auto selected = editorSelection();
    if (!selected || hasFocus()) return;
    const auto [row, column] = selected->head;
    revealColumns(Side::right, row, {0, column});  // from its start, if there is room
    revealColumns(Side::right, row, {column, column});
}

// Half a line stays above the caret, and room for the sideways bar below it.
void CodeCanvasView::revealCaret() {
    const auto selected = editorSelection();
    if (!container || !selected) return;
    const auto [row, column] = selected->head;
    const double above = codeFont.lineHeight / 2, below = std::max(above, rulerWidth);
    const QRectF caret = editorRect(row, column, column);
    if (caret.top() < above)
        scrollRightText(caret.top() - above);
    else if (caret.bottom() + below > height())
        scrollRightText(caret.bottom() + below - height());
    revealColumns(Side::right, row, {column, column});
}

// Four characters stay at their sides. Where there is no room for all, they begin at the left.
void CodeCanvasView::revealColumns(Side side, int line, const Range& columns) {
    if (!container || wrapsLines) return;
    const double beside = 4 * codeFont.charWidth, seen = scrollOrigin.x() - textInset, room = textFrame(side).width();
    const double first = caretPoint(side, line, columns.from).x() - beside;
    const double last = caretPoint(side, line, columns.to).x() + beside;
    if (first < seen || last - first > room)
        container->scrollToX(first + textInset);
    else if (last > seen + room)
        container->scrollToX(last + textInset - room);
}

QRectF CodeCanvasView::editorRect(int line, int from, int to) {
    const QPointF start = caretPoint(Side::right, line, from);
    const TextLine typeset = typesetLine(Side::right, line);
    return {textFrame(Side::right).left() + textInset + start.x() - viewport().x, screenY(line) + start.y(),
            std::max(1.0, typeset.x(to) - typeset.x(from)), codeFont.lineHeight};
}

}  // namespace qorv
