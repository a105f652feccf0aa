// Edits of the right text. The line being worked on stays at its height, and what stands beside the text moves along with it.

#include "canvas/CodeScrollContainer.h"
#include "platform/text/text.h"

#include <cmath>

namespace qorv {

namespace {

// Where a line goes when others above it come or go; inside the edited lines, `within`.
int moved(int line, const LineEdit& edit, int within) {
    if (line <= edit.start) return line;
    return line >= edit.start + edit.removed ? line + edit.inserted - edit.removed : within;
}

Range moved(const Range& lines, const LineEdit& edit) {
    const int from = moved(lines.from, edit, edit.start);
    return {from, std::max(from, moved(lines.to, edit, edit.start + edit.inserted))};
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Running edits

void CodeCanvasView::applyChanges(int anchorLine, const std::function<Outcomes()>& edit) {
    keepLineInPlace(anchorLine, [&] {
        const int digits = lineNumberDigits();
        invalidateLines(edit(), digits);
    });
}

std::optional<CodeCanvasView::Selected> CodeCanvasView::applyEdit(
    int anchorLine, const std::function<std::optional<std::pair<Outcomes, Selected>>()>& edit) {
    std::optional<Selected> selected;
    applyChanges(anchorLine, [&] {
        const auto done = edit();
        if (done) selected = done->second;
        return done ? done->first : Outcomes();
    });
    return selected;
}

void CodeCanvasView::loadOutsideText(int anchorLine, const EditableText& text, const QByteArray& bytes,
                                     const Selected& selected) {
    applyChanges(anchorLine, [&] { return Outcomes{editor->adoptDiskText(text, bytes, selected)}; });
}

bool CodeCanvasView::restoreUnsavedText(int anchorLine, const EditorSession::Unsaved& unsaved, const Selected& selected) {
    EditorSession::Restored restored;
    applyChanges(anchorLine, [&] {
        restored = editor->restoreUnsaved(unsaved, selected);
        return restored.outcomes;
    });
    return restored.changedOnDisk;
}

CodeCanvasView::Outcomes CodeCanvasView::replaceText(EditorSession& session, LinePosition from, LinePosition to, const QString& text,
                                                     EditorSession::Kind kind, const Selected& selectionBefore) {
    return {session.edit({{from.line, from.column}, {to.line, to.column}, text}, kind, selectionBefore)};
}

void CodeCanvasView::invalidateLines(const Outcomes& outcomes, int digitsBefore) {
    if (!document || outcomes.isEmpty()) return;
    for (const EditorSession::Outcome& outcome : outcomes) {
        for (Range& lines : foldExpansions) lines = moved(lines, outcome.raw);
    }
    if (annotations) {
        LineAnnotations blame = *annotations;
        for (const EditorSession::Outcome& outcome : outcomes) {
            const int start = std::min(outcome.change.start, int(blame.lines.size()));
            blame.lines.remove(start, std::min(outcome.change.removed, int(blame.lines.size()) - start));
            blame.lines.insert(start, outcome.change.inserted, -1);
        }
        setAnnotations(blame);
    }
    if (wrapsLines && outcomes.size() == 1 && lineNumberDigits() == digitsBefore) {
        const double width = wrapWidth(Side::right);
        wrapStore.rewrapEdited(outcomes.first().raw, [&](int line) { return wrapBreaks(Side::right, line, width); });
    } else if (wrapsLines) {
        wrapStore.reset();
    }
    if (delegate) {
        QList<LineEdit> edits;
        for (const EditorSession::Outcome& outcome : outcomes) edits.append(outcome.change);
        delegate->linesReplaced(edits);
    }
    if (!matchesByLine.isEmpty()) setSearchMatches({}, {}, -1);
    setFocusLine({});
    if (focusedHunk && *focusedHunk >= document->hunks.size()) setFocusedHunk({});
    ++editCount;
    rowsChanged();
    rebuildHunkRows();
    if (container) container->syncContentSize();
}

void CodeCanvasView::edit(const EditorSession::Edit& change, EditorSession::Kind kind, std::optional<TextPosition> caret) {
    const Selected before = *editorSelection();
    applyChanges(std::min(change.from, change.to).row, [&] {
        const auto outcome = editor->edit(change, kind, before);
        if (!caret) caret = outcome.end;
        return Outcomes{outcome};
    });
    const Selected after{*caret, *caret};
    editor->undoStack.last().selectionAfter = after;           // redo brings the caret back there too
    settleEdit(after);
}

void CodeCanvasView::settleEdit(const Selected& selected) {
    select(selected);
    goalX.reset();
    revealCaret();
    if (delegate) delegate->canvasDidEdit();
}

// ---------------------------------------------------------------------------------------------------- History

void CodeCanvasView::undo() {
    stepHistory([this] { return editor->undo(); });
}

void CodeCanvasView::redo() {
    stepHistory([this] { return editor->redo(); });
}

void CodeCanvasView::stepHistory(const std::function<std::pair<Outcomes, Selected>()>& step) {
    if (!editor) return;
    const auto before = editorSelection();
    const int anchorLine = before ? std::min(before->anchor, before->head).row : 0;
    const auto selected = applyEdit(anchorLine, [&]() -> std::optional<std::pair<Outcomes, Selected>> {
        auto done = step();
        return done.first.isEmpty() ? std::nullopt : std::optional(std::move(done));
    });
    if (selected) settleEdit(*selected);
}

// ---------------------------------------------------------------------------------------------------- Caret

void CodeCanvasView::placeCaret(int line, int column) {
    if (!editor) return;
    commitMarkedText();
    editor->groupOpen = false;
    select({line, column}, {line, column});
    goalX.reset();
}

void CodeCanvasView::select(LinePosition anchor, LinePosition head) {
    select(Selected{{anchor.line, anchor.column}, {head.line, head.column}});
}

void CodeCanvasView::select(const Selected& selected) {
    if (!editor) return;
    const auto place = [this](TextPosition at) {
        const auto [line, column] = EditableText::clampPosition({at.row, at.column}, editor->lines());
        const QString& text = editor->lines()[line];
        return TextPosition{line, column < text.size() ? int(characterStart(text, column)) : column};      // never inside one
    };
    setSelection(rowsOf(Selected{place(selected.anchor), place(selected.head)}));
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
    const double first = caretPoint(side, line, columns.from).x() - beside, last = caretPoint(side, line, columns.to).x() + beside;
    if (first < seen || last - first > room)
        container->scrollToX(first + textInset);
    else if (last > seen + room)
        container->scrollToX(last + textInset - room);
}

int CodeCanvasView::editorColumn(int line, double x) { return columnAtX(Side::right, line, 0, x); }

QRectF CodeCanvasView::editorRect(int line, int from, int to) {
    const QPointF start = caretPoint(Side::right, line, from);
    const TextLine typeset = typesetLine(Side::right, line);
    return {textFrame(Side::right).left() + textInset + start.x() - viewport().x, screenY(line) + start.y(),
            std::max(1.0, typeset.x(to) - typeset.x(from)), codeFont.lineHeight};
}

}  // namespace qorv
