// Edits of the right text. The line being worked on stays at its height, and what stands beside the text moves along with it.

#include "canvas/CodeScrollContainer.h"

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

// MARK: Running edits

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
    if (!matches.isEmpty() || !matchesByLine[1].isEmpty()) setSearchMatches({}, {{}, {}}, -1);
    setFocusLine({});
    if (focusedHunk && *focusedHunk >= document->hunks.size()) setFocusedHunk({});
    ++editCount;
    rowsChanged();
    rebuildHunkRows();
    if (container) container->syncContentSize();
}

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
    if (!selected) return;
    select({selected->anchor.row, selected->anchor.column}, {selected->head.row, selected->head.column});
    goalX.reset();
    revealCaret();
    if (delegate) delegate->canvasDidEdit();
}

// MARK: Caret

void CodeCanvasView::placeCaret(int line, int column) {
    if (!editor) return;
    commitMarkedText();
    editor->groupOpen = false;
    select({line, column}, {line, column});
    goalX.reset();
}

void CodeCanvasView::select(LinePosition anchor, LinePosition head) {
    if (!editor) return;
    const auto place = [this](LinePosition position) {
        position = EditableText::clampPosition(position, editor->lines());
        return TextPosition{position.line, position.column};
    };
    setSelection(rowsOf(Selected{place(anchor), place(head)}));
}

// Half a line stays above the caret, one and a half below it and four characters at its sides.
void CodeCanvasView::revealCaret() {
    if (!container || !editorSelection()) return;
    const TextPosition head = selection->head;
    const LinePosition place = editorPosition(head.row, head.column);
    const double line = codeFont.lineHeight, margin = 4 * codeFont.charWidth;
    // Side by side a scrolled distance moves each pane by another one.
    for (int attempt = 0; attempt < 4; ++attempt) {
        const Viewport view = viewport();
        const QPointF caret = caretPoint(Side::right, place.line, place.column);
        const double y = caret.y() + screenRow(head.row, Side::right) * line - view.rightY;
        const double x = caret.x() + textInset - view.x, room = textFrame(Side::right).width();
        QPointF delta;
        if (y < line / 2)
            delta.setY(y - line / 2);
        else if (y + 1.5 * line > height())
            delta.setY(y + 1.5 * line - height());
        if (!wrapsLines && view.x > 0 && x < margin)
            delta.setX(std::max(x - margin, -view.x));
        else if (!wrapsLines && x > room - margin)
            delta.setX(x - room + margin);
        if (std::abs(delta.x()) < 0.5 && std::abs(delta.y()) < 0.5) return;
        container->scrollBy(delta);
    }
}

}  // namespace qorv
