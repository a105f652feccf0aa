// What is typed, composed with an input method, cut and pasted.

#include "canvas/CodeCanvasView.h"
#include "editing/TypingRules.h"
#include "platform/input/clipboard.h"

namespace qorv {

using Kind = EditorSession::Kind;

// ---------------------------------------------------------------------------------------------------- Keys and menus

// Somebody who only reads leaves all keys to the window's commands first.
bool CodeCanvasView::claims(const Chord& chord) const { return editorSelection() && input.claims(chord); }

// perform takes the editor's selection for granted when it cuts, pastes or deletes, so a command
// refused here must not reach it. Copy asks for the canvas's own selection and thus does not
// depend on the editor's.
bool CodeCanvasView::canPerform(StandardEdit command) const {
    const auto selected = editorSelection();
    const bool hasRange = selected && selected->anchor != selected->head;
    switch (command) {
        case StandardEdit::Undo: return editor && (!editor->undoStack.isEmpty() || editor->marked);
        case StandardEdit::Redo: return editor && !editor->redoStack.isEmpty();
        case StandardEdit::Cut: return hasRange || caretLineText();
        case StandardEdit::Copy: return (selection && selection->anchor != selection->head) || caretLineText();
        case StandardEdit::Paste: return selected && hasText();
        case StandardEdit::Delete: return hasRange;
        case StandardEdit::SelectAll: return isText();
    }
    return false;
}

void CodeCanvasView::perform(StandardEdit command) {
    // Composed text is settled first, because the history does not know it yet and the commands
    // below read or change the same lines.
    commitMarkedText();
    switch (command) {
        case StandardEdit::Undo: return undo();
        case StandardEdit::Redo: return redo();
        case StandardEdit::Cut: return cut();
        case StandardEdit::Copy: return copySelection();
        case StandardEdit::Paste: return paste();
        case StandardEdit::Delete: deleteTo(editorSelection()->head); return;
        case StandardEdit::SelectAll: return selectAllText();
    }
}

void CodeCanvasView::cut() {
    const auto [anchor, head] = *editorSelection();
    // Without a selection the caret's line is cut. It has to be copied before deleteLines takes it
    // away.
    if (anchor == head) {
        copySelection();
        deleteLines();
        return;
    }
    copyText(EditableText::textBetween(editor->lines(), {anchor.row, anchor.column}, {head.row, head.column}));
    // paste compares the clipboard with lineClipboard. Were the old line left there, a selection
    // with the same text would go in as a whole line.
    lineClipboard.reset();
    edit({anchor, head, {}}, Kind::other);
}

// A line that was copied without a selection goes in above the caret's, which stays on its text.
void CodeCanvasView::paste() {
    const auto text = pastedText();
    if (!text || text->isEmpty()) return;
    const auto [anchor, head] = *editorSelection();
    // Text copied elsewhere in the meantime differs from lineClipboard and goes in at the caret.
    // Otherwise, with the caret at row 5, column 3, the line goes in at the start of row 5 and the
    // caret moves to row 6, column 3.
    if (text == lineClipboard && anchor == head) {
        edit({{head.row, 0}, {head.row, 0}, *text}, Kind::other, TextPosition{head.row + 1, head.column});
    } else {
        edit({anchor, head, *text}, Kind::other);
    }
}

// ---------------------------------------------------------------------------------------------------- Text and compositions

void CodeCanvasView::insertText(QString text, std::optional<TextRange> replaced) {
    const auto selected = editorSelection();
    if (!selected) return;
    const int row = selected->head.row;
    // `replaced` counts columns in the caret's row, so it cannot reach over a line break. Without
    // it the selection is replaced, put in order first because the head may stand before the
    // anchor.
    const auto place = [&](qsizetype column) { return TextPosition{row, int(column)}; };
    const TextPosition from = replaced ? place(replaced->at) : std::min(selected->anchor, selected->head);
    const TextPosition to = replaced ? place(replaced->end()) : std::max(selected->anchor, selected->head);
    if (text.isEmpty() && from == to) return;
    const bool hasBreak = text.contains(u'\n') || text.contains(u'\r');
    edit(TypingRules::insertion(editor->lines(), from, to, text, editor->indentUnit()), hasBreak ? Kind::other : Kind::typing);
}

// The composed text stands in the line but not in the history, which hears only of what becomes of it.
void CodeCanvasView::setComposition(QString text, int caret, std::optional<TextRange>) {
    auto selected = editorSelection();
    if (!selected) return;
    // A selection is deleted once, before there is marked text, and as an edit of its own. The
    // selection is read again afterwards, since its old positions no longer hold.
    if (!editor->marked && selected->anchor != selected->head) {
        edit({selected->anchor, selected->head, {}}, Kind::typing);
        selected = editorSelection();
    }
    // Later calls go on from where the marked text starts and not from the caret, which moves
    // about inside it. With a start at column 10, a caret of 2 goes to column 12.
    const TextPosition start = editor->marked ? TextPosition{editor->marked->row, editor->marked->range.from} : selected->head;
    updateMarkedText(text, start);
    const TextPosition place{start.row, start.column + caret};
    select(Selected{place, place});
    revealCaret();
}

void CodeCanvasView::updateMarkedText(const QString& text, TextPosition at) {
    applyChanges(at.row, [&] { return Outcomes{editor->setMarkedText(text, at)}; });
}

void CodeCanvasView::commitMarkedText() { input.commit(); }

// ---------------------------------------------------------------------------------------------------- What an input method asks

QString CodeCanvasView::line() const {
    const auto selected = editorSelection();
    return selected ? editor->lines()[selected->head.row] : QString();
}

TextRange CodeCanvasView::selectionInLine() const {
    const auto selected = editorSelection();
    if (!selected) return {};
    const auto [anchor, head] = *selected;
    // An input method sees one line, the head's. A selection that comes from a row above counts
    // from column 0, one from below up to the line's end. With the head at column 6 of 20 that
    // gives a start of 0 and a length of 6, or a start of 6 and a length of 14.
    const int other = anchor.row == head.row ? anchor.column : anchor < head ? 0 : int(line().size());
    return {std::min(other, head.column), std::abs(other - head.column)};
}

QRectF CodeCanvasView::caretRect() const {
    const auto selected = editorSelection();
    if (!selected) return {};
    const auto [row, column] = selected->head;
    return const_cast<CodeCanvasView*>(this)->editorRect(row, column, column);         // may lay rows out that wait for it
}

}  // namespace qorv
