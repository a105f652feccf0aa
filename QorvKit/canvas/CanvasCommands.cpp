// The editing commands. Keys and menus only name them; what they do to the text is written in CaretSteps and TypingRules.

#include "canvas/CodeScrollContainer.h"
#include "editing/CaretSteps.h"
#include "editing/TypingRules.h"

#include <limits>

namespace qorv {

using Kind = EditorSession::Kind;

// Carries out editing commands on the text selection of the canvas. doCommand reads the selection
// once, works out a target with CaretSteps or an edit with TypingRules, and passes it to the
// helpers below, which move the caret or change the text. Those helpers dereference the selection
// without asking, so they count on the check made here. The result is false when there is no
// selection, when the command is not listed or when a deletion, shift or transposition finds
// nothing to do. Horizontal moves forget goalX, while vertical ones and line deletion set it
// again.
bool CodeCanvasView::doCommand(Edit command, bool extend) {
    const auto selected = editorSelection();
    if (!selected) return false;
    const QStringList& lines = editor->lines();
    const TextPosition head = selected->head, lineStart{head.row, 0};
    // Both are references into selected, in text order whichever way the selection was drawn. They
    // are valid only as long as that local is.
    const auto [from, to] = std::minmax(selected->anchor, selected->head);
    // When extending, a range does not count as one, so the arrow keys move its head instead of
    // collapsing it.
    const bool hasRange = from != to && !extend;
    const auto move = [&](TextPosition target) { return moveCaret(target, extend), true; };
    const auto glide = [&](double y) { return container->scrollToY(y, true), true; };

    switch (command) {
        // With (2,4) to (2,9) selected, left goes to (2,4) and right to (2,9), wherever the head
        // is.
        case Edit::MoveLeft: return move(hasRange ? from : CaretSteps::before(lines, head));
        case Edit::MoveRight: return move(hasRange ? to : CaretSteps::after(lines, head));
        case Edit::MoveUp: return moveVertically(-1, extend), true;
        case Edit::MoveDown: return moveVertically(1, extend), true;
        case Edit::MoveWordLeft: return move(CaretSteps::wordBefore(lines, head));
        case Edit::MoveWordRight: return move(CaretSteps::wordAfter(lines, head));
        case Edit::MoveToLineStart: return move(CaretSteps::lineStart(lines, head));
        case Edit::MoveToLineEnd: return move(CaretSteps::lineEnd(lines, head));
        // Pressed again, these two go on to the next line.
        case Edit::MoveToParagraphStart: return move({CaretSteps::before(lines, head).row, 0});
        case Edit::MoveToParagraphEnd: return move(CaretSteps::lineEnd(lines, CaretSteps::after(lines, head)));
        case Edit::MoveToStart: return move({0, 0});
        case Edit::MoveToEnd: return move(CaretSteps::endOfText(lines));
        case Edit::PageUp: return movePage(-1, extend), true;
        case Edit::PageDown: return movePage(1, extend), true;

        case Edit::ScrollLineUp: return container->scrollBy({0, -codeFont.lineHeight}), true;
        case Edit::ScrollLineDown: return container->scrollBy({0, codeFont.lineHeight}), true;
        case Edit::ScrollToStart: return glide(0);
        // Stands for "as far as it goes", and relies on the container to limit it.
        case Edit::ScrollToEnd: return glide(std::numeric_limits<double>::max());
        case Edit::CentreSelection: return container->scrollToRow(rowOfLine(head.row, Side::right), true, 0.5), true;

        case Edit::SelectAll: return selectAllText(), true;
        case Edit::SelectLine:
        case Edit::SelectParagraph: {
            // Ends at the start of the next line, so that the line break is selected too. The last
            // line has none and ends at its own end.
            const auto next = head.row + 1 < lines.size() ? TextPosition{head.row + 1, 0} : CaretSteps::lineEnd(lines, head);
            return select(Selected{lineStart, next}), true;
        }
        case Edit::Cancel:
            // The first press only collapses the selection to its head; the delegate hears of the
            // next one.
            if (from != to)
                select(Selected{head, head});
            else if (delegate)
                delegate->cancelOperation();
            return true;

        case Edit::DeleteBackward: return deleteTo(CaretSteps::indentBefore(lines, head, editor->indentUnit()));
        case Edit::DeleteForward: return deleteTo(CaretSteps::after(lines, head));
        case Edit::DeleteWordBackward: return deleteTo(CaretSteps::wordBefore(lines, head));
        case Edit::DeleteWordForward: return deleteTo(CaretSteps::wordAfter(lines, head));
        // At column 0 the step before is taken instead, which removes the line break and joins the
        // lines. DeleteToLineEnd does the same at the other end.
        case Edit::DeleteToLineStart: return deleteTo(head.column > 0 ? lineStart : CaretSteps::before(lines, head));
        case Edit::DeleteToLineEnd: {
            const auto end = CaretSteps::lineEnd(lines, head);
            return deleteTo(head < end ? end : CaretSteps::after(lines, head));
        }
        case Edit::DeleteLine: return deleteLines();

        case Edit::InsertNewline:
        case Edit::InsertLineBreak: {
            const auto typed = TypingRules::lineBreak(lines, from, to, editor->indentUnit());
            return edit(typed.edit, Kind::typing, typed.caret), true;
        }
        case Edit::InsertTab:
            // With a range, tab indents its lines and leaves the selected text in place, where
            // typing would replace it.
            if (from != to) return shiftLines(false);
            return edit({head, head, TypingRules::tab(lines[head.row], head.column, editor->indentUnit())}, Kind::typing), true;
        case Edit::InsertBacktab: return shiftLines(true);
        case Edit::Transpose: {
            const auto exchanged = from == to ? TypingRules::transposition(lines, head) : std::nullopt;
            if (exchanged) edit(*exchanged, Kind::other);
            return exchanged.has_value();
        }
    }
    return false;
}

// ---------------------------------------------------------------------------------------------------- Moving

void CodeCanvasView::moveCaret(TextPosition to, bool extending) {
    const auto selected = editorSelection();
    // Edits that follow a caret move must not join the group from before it.
    editor->groupOpen = false;
    select(Selected{extending ? selected->anchor : to, to});
    // Vertical moves need goalX afterwards, so they put it back once this has returned.
    goalX.reset();
    revealCaret();
}

void CodeCanvasView::moveVertically(int rows, bool extending) {
    const auto selected = editorSelection();
    if (!selected) return;
    const auto [row, column] = selected->head;
    // The first step takes x from the caret, later ones from goalX. A caret that starts at 200 and
    // passes a short line ending at 40 therefore returns to 200 on the next long line.
    const double x = goalX.value_or(caretPoint(Side::right, row, column).x());
    const auto reached = positionByRows(row, column, rows, x);
    if (reached) moveCaret({reached->line, reached->column}, extending);
    goalX = x;
}

// Two lines stay in sight, and the caret keeps its height.
void CodeCanvasView::movePage(int direction, bool extending) {
    // With 30 lines in sight a page is 28 rows; with fewer than three it is a single row, so that
    // it still moves.
    const int visible = int(height() / codeFont.lineHeight), rows = direction * (visible >= 3 ? visible - 2 : 1);
    container->scrollBy({0, rows * codeFont.lineHeight});
    moveVertically(rows, extending);
}

// ---------------------------------------------------------------------------------------------------- Deleting and indenting

// In one column a selection may hold nothing but lines that are gone already. No command must take others in their place.
bool CodeCanvasView::selectsOnlyRemovedLines() const {
    const auto selected = editorSelection();
    // The editor's selection has shrunk to one point while the canvas's own still spans rows:
    // nothing in between exists in the text.
    return selected && selected->anchor == selected->head && selection->anchor != selection->head;
}

bool CodeCanvasView::deleteTo(TextPosition target) {
    const auto [anchor, head] = *editorSelection();
    const bool hasRange = anchor != head;
    // At either end of the text a step leads nowhere, so target equals head and there is nothing
    // to delete.
    if ((!hasRange && target == head) || selectsOnlyRemovedLines()) return false;
    // A range wins over the target, whatever the command was. The two ends may come in either
    // order: deleting backward puts head last in the text, deleting forward puts it first.
    edit({head, hasRange ? anchor : target, {}}, hasRange ? Kind::other : Kind::deleting);
    return true;
}

// Keeps aiming at the same x, so that pressed again and again it walks straight down.
bool CodeCanvasView::deleteLines() {
    const auto [anchor, head] = *editorSelection();
    const auto [from, to] = std::minmax(anchor, head);
    const auto gone = TypingRules::withoutLines(editor->lines(), TypingRules::linesOf(from, to));
    if (gone.from == gone.to || selectsOnlyRemovedLines()) return false;
    // Measured before the edit, as the caret's line may be gone after it.
    const double x = goalX.value_or(caretPoint(Side::right, head.row, head.column).x());
    const int row = from.row;
    edit(gone, Kind::other);
    // The line that followed moves up into this row. If row 4 was the last of five, four lines are
    // left and the caret goes to row 3.
    const int next = std::min(row, int(editor->lines().size()) - 1);
    moveCaret({next, editorColumn(next, x)}, false);
    goalX = x;
    return true;
}

bool CodeCanvasView::shiftLines(bool outdent) {
    const Selected before = *editorSelection();
    const auto shifted = TypingRules::shift(editor->lines(), before, editor->indentUnit(), outdent);
    // Nothing to shift means no edit at all, so the text and the selection stay as they are.
    if (shifted.edits.isEmpty()) return false;
    // Takes the topmost row of the selection, whichever end it is, and makes the change inside the
    // callback. All edits go in as one batch, together with the selections before and after.
    applyChanges(std::min(before.anchor, before.head).row,
                 [&] { return editor->replaceBatch(shifted.edits, before, shifted.selection); });
    settleEdit(shifted.selection);
    return true;
}

}  // namespace qorv
