/*
 * Turns keys, menu commands and the input method into changes of an `EditorSession` and moves the
 * caret along. Changes to the text run inside `editor->change`, given the row where they may
 * begin, and afterwards `goalX` is dropped or set anew and the caret revealed. A session may be in
 * reading, where commands that change text are refused until `beginEditing`. Composed text is kept
 * apart as `marked` and has to be committed before the selection or the mode is changed from
 * outside. Subclasses can step in through calls such as `ownCommand`, `bringIn` and `pasteOwn`.
 */
#include "editing/TextEditor.h"

#include "editing/CaretSteps.h"
#include "editing/ScrollPane.h"
#include "editing/TextAccess.h"
#include "editing/TypingRules.h"
#include "platform/input/clipboard.h"
#include "platform/input/input.h"
#include "platform/tasks/timers.h"

#include <QAccessible>

#include <algorithm>
#include <array>
#include <limits>

namespace qorv {

namespace {

using namespace std::chrono_literals;
using Kind = EditorSession::Kind;

constexpr auto caretRests = 1080ms, caretBeats = 530ms;            // solid after each move, then on and off

// Relies on the order of the enum: whatever changes text must stand no later than `DeleteLine`, or
// it would get through while somebody only reads.
bool changesText(Edit command) { return command <= Edit::DeleteLine; }

}  // namespace

TextEditor::TextEditor(QWidget* widget) : input(widget, *this), widget(widget) { offerTextsToAssistiveTools(); }

// ---------------------------------------------------------------------------------------------------- Reading or editing

void TextEditor::beginEditing() {
    // Does nothing when editing has begun already, so it can be called ahead of any change.
    if (!editor || !editor->isReading) return;
    editor->isReading = false;
    restCaret();                                   // the input method is welcome now
}

void TextEditor::stopEditing() {
    if (!editor || editor->isReading) return;
    // Must happen before `isReading` is set, while the session still takes text.
    commitMarkedText();
    editor->isReading = true;
    restCaret();
}

bool TextEditor::scrollsByArrows(const InputEvent& event) const {
    constexpr std::array keys{Key::Up, Key::Down, Key::Left, Key::Right, Key::Home, Key::End};
    const bool scrolls = std::ranges::find(keys, event.key) != keys.end() && event.mods == Mods();
    // With an assistive tool running the arrows go on moving the caret, because `tellCaret` has
    // nothing to report when the text only scrolls.
    return editor && editor->isReading && scrolls && !QAccessible::isActive();
}

void TextEditor::reached(const QFocusEvent& event) {
    // Whoever comes by Tab starts out reading; any other way in leaves the mode as it was.
    if (event.reason() == Qt::TabFocusReason || event.reason() == Qt::BacktabFocusReason) stopEditing();
    restCaret();
}

// ---------------------------------------------------------------------------------------------------- Commands

bool TextEditor::doCommand(Edit command, bool extend) {
    // The answer tells whether the command was used. False leaves the key to others.
    const auto selected = editorSelection();
    if (!selected) return false;
    if (editor->isReading && changesText(command)) {
        // The return key only begins the editing; it does not add a line yet.
        if (command != Edit::InsertNewline) return false;
        beginEditing();
        revealCaret();
        return true;
    }
    if (changesText(command) && selectsNothingEdited()) return false;
    // A value settles the command, also when it is false; without one the usual handling goes on.
    if (const auto done = ownCommand(command, extend)) return *done;
    const QStringList& lines = editor->lines();
    const TextPosition head = selected->head;
    // `minmax` gives references into `selected`. That is a copy of its own, so `from` and `to`
    // hold while an edit changes the session.
    const auto [from, to] = std::minmax(selected->anchor, selected->head);
    // Without extending, a range just collapses: from columns 3 to 7, left goes to 3 and right to
    // 7. With extending the head takes a step.
    const bool hasRange = from != to && !extend;
    const auto move = [&](TextPosition target) { return moveCaret(settled(target, head), extend), true; };

    switch (command) {
        case Edit::MoveLeft: return move(hasRange ? from : CaretSteps::before(lines, head));
        case Edit::MoveRight: return move(hasRange ? to : CaretSteps::after(lines, head));
        case Edit::MoveUp: return moveVertically(-1, extend), true;
        case Edit::MoveDown: return moveVertically(1, extend), true;
        case Edit::MoveWordLeft: return move(CaretSteps::wordBefore(lines, head));
        case Edit::MoveWordRight: return move(CaretSteps::wordAfter(lines, head));
        case Edit::MoveToLineStart: return move(CaretSteps::lineStart(lines, head));
        case Edit::MoveToLineEnd: return move(CaretSteps::lineEnd(lines, head));
        // Pressed again, the keys for a paragraph go on to the next line.
        case Edit::MoveToParagraphStart: return move({CaretSteps::before(lines, head).row, 0});
        // At the end of row 4 the next place is the start of row 5, so the caret goes to the end
        // of row 5.
        case Edit::MoveToParagraphEnd: return move(CaretSteps::lineEnd(lines, CaretSteps::after(lines, head)));
        case Edit::MoveToStart: return move({0, 0});
        case Edit::MoveToEnd: return move(CaretSteps::endOfText(lines));
        case Edit::PageUp: return movePage(-1, extend), true;
        case Edit::PageDown: return movePage(1, extend), true;

        // The first press drops the range and keeps the head, the next one leaves.
        case Edit::Cancel: return from != to ? select(Selected{head, head}) : leave(), true;

        case Edit::DeleteBackward: return deleteTo(CaretSteps::indentBefore(lines, head, indentUnit()));
        case Edit::DeleteForward: return deleteTo(CaretSteps::after(lines, head));
        case Edit::DeleteWordBackward: return deleteTo(CaretSteps::wordBefore(lines, head));
        case Edit::DeleteWordForward: return deleteTo(CaretSteps::wordAfter(lines, head));
        case Edit::DeleteLine: return deleteLines();

        case Edit::InsertNewline:
        case Edit::InsertLineBreak: {
            const auto typed = TypingRules::lineBreak(lines, from, to, indentUnit());
            // The caret is passed along, as it need not end up behind the inserted text.
            return edit(typed.edit, Kind::typing, typed.caret), true;
        }
        case Edit::InsertTab:
            // A range is indented line by line, not replaced by a tab.
            if (from != to) return shiftLines(false);
            return edit({head, head, TypingRules::tab(lines[head.row], head.column, indentUnit())}, Kind::typing), true;
        case Edit::InsertBacktab: return shiftLines(true);
    }
    return false;
}

// ---------------------------------------------------------------------------------------------------- Moving and selecting

void TextEditor::moveCaret(TextPosition to, bool extending) {
    const auto selected = editorSelection();
    // Typing after a move starts a new step in the history.
    editor->groupOpen = false;
    select(extending ? grown({selected->anchor, to}) : Selected{to, to});
    // Any move forgets the x that is aimed at, so those that keep it set `goalX` again after this
    // call.
    goalX.reset();
    revealCaret();
}

void TextEditor::moveVertically(int rows, bool extending) {
    const auto selected = editorSelection();
    if (!selected) return;
    // The x of the first step is kept. From x 200 over a line that ends at 50, the caret comes
    // back to 200 on the next long line.
    const double x = goalX ? *goalX : xOf(selected->head);
    if (const auto reached = rowsAway(selected->head, rows, x)) moveCaret(*reached, extending);
    // Has to follow `moveCaret`, which resets it.
    goalX = x;
}

void TextEditor::placeCaret(int line, int column) {
    if (!editor) return;
    // Committing may change text and selection, so it comes before the caret is placed.
    commitMarkedText();
    editor->groupOpen = false;
    select({line, column}, {line, column});
    goalX.reset();
}

void TextEditor::select(LinePosition anchor, LinePosition head) {
    select(Selected{{anchor.line, anchor.column}, {head.line, head.column}});
}

void TextEditor::select(const Selected& selected) {
    if (editor) editor->select(selected);
}

void TextEditor::selectAllText() {
    if (!editor) return;
    commitMarkedText();
    // The caret is not revealed here, so the view need not jump to the end of the text.
    editor->groupOpen = false;
    select(Selected{{0, 0}, CaretSteps::endOfText(editor->lines())});
}

// ---------------------------------------------------------------------------------------------------- Edits

void TextEditor::edit(const EditorSession::Edit& change, Kind kind, std::optional<TextPosition> caret) {
    // Needs a session with a selection, so callers check that first. It is read before the change,
    // as the history is to know where the selection was.
    const Selected before = *editorSelection();
    editor->change(std::min(change.from, change.to).row, [&] {
        const auto outcome = editor->edit(change, kind, before);
        // Unless the caller names a place, the caret goes behind the new text.
        const TextPosition at = caret.value_or(outcome.end);
        editor->undoStack.last().selectionAfter = Selected{at, at};        // redo brings the caret back there too
        editor->selection = Selected{at, at};
        return Outcomes{outcome};
    });
    goalX.reset();
    revealCaret();
}

void TextEditor::edit(const QList<EditorSession::Edit>& edits, const Selected& after) {
    const Selected before = *editorSelection();
    // Takes the upper end of the selection as the first row that changes, so the edits must not
    // begin above it.
    editor->change(std::min(before.anchor, before.head).row, [&] {
        editor->selection = after;
        return editor->replaceBatch(edits, before, after);
    });
    goalX.reset();
    revealCaret();
}

bool TextEditor::deleteTo(TextPosition target) {
    const auto [anchor, head] = *editorSelection();
    const bool hasRange = anchor != head;
    // Nothing lies that way, as with backspace at the start of the text, and the command counts as
    // unused.
    if (!hasRange && target == head) return false;
    // A range is deleted as it is and `target` is ignored. Only a bare caret deletes up to it:
    // from column 4 with target 1, columns 1 to 3 go.
    const auto [from, to] = std::minmax(head, hasRange ? anchor : target);
    // Single deletions get their own kind, apart from the removal of a range.
    return replaceText({from, to, {}}, hasRange ? Kind::other : Kind::deleting);
}

// Keeps aiming at the same x, so that pressed again and again it walks straight down.
bool TextEditor::deleteLines() {
    const auto [anchor, head] = *editorSelection();
    const auto [from, to] = std::minmax(anchor, head);
    const auto gone = TypingRules::withoutLines(editor->lines(), TypingRules::linesOf(from, to));
    if (gone.from == gone.to) return false;
    // Must be measured before the line is gone.
    const double x = goalX ? *goalX : xOf(head);
    const int row = from.row;
    if (!replaceText(gone, Kind::other)) return false;
    // Where the last line went, the caret goes to the one above: of five lines row 4 is deleted,
    // four remain, and `next` is 3.
    const int next = std::min(row, int(editor->lines().size()) - 1);
    // Zero rows away means the same row, at the column nearest to x.
    moveCaret(rowsAway({next, 0}, 0, x).value_or(TextPosition{next, 0}), false);
    goalX = x;
    return true;
}

bool TextEditor::shiftLines(bool outdent) {
    const auto shifted = TypingRules::shift(editor->lines(), *editorSelection(), indentUnit(), outdent);
    // Nothing to shift leaves the text and its history alone.
    if (shifted.edits.isEmpty()) return false;
    edit(shifted.edits, shifted.selection);
    return true;
}

void TextEditor::undo() {
    stepHistory([this] { return editor->undo(); });
}

void TextEditor::redo() {
    stepHistory([this] { return editor->redo(); });
}

void TextEditor::stepHistory(const std::function<std::pair<Outcomes, Selected>()>& step) {
    if (!editor) return;
    const auto before = editorSelection();
    editor->change(before ? std::min(before->anchor, before->head).row : 0, [&] {
        const auto [outcomes, selected] = step();
        // With nothing left to undo or redo the selection stays as it is.
        if (!outcomes.isEmpty()) editor->selection = selected;
        return outcomes;
    });
    goalX.reset();
    revealCaret();
}

// ---------------------------------------------------------------------------------------------------- Menus and clipboard

// Somebody who only reads leaves all keys to the window's commands first.
bool TextEditor::claims(const Chord& chord) const {
    if (!editorSelection()) return false;
    const auto binding = editor->isReading ? editFor(chord) : std::nullopt;
    // While reading, keys that would change the text are not claimed, although `doCommand` would
    // take the return key.
    return editor->isReading ? binding && !changesText(binding->edit) : input.claims(chord);
}

bool TextEditor::canPerform(StandardEdit command) const {
    const auto selected = editorSelection();
    const bool hasRange = selected && selected->anchor != selected->head;
    switch (command) {
        // A composition alone can be undone as well: `perform` commits it first, which makes a
        // step of it.
        case StandardEdit::Undo: return editor && (!editor->undoStack.isEmpty() || editor->marked);
        case StandardEdit::Redo: return editor && !editor->redoStack.isEmpty();
        // Needs no range, since `cut` then takes the whole line.
        case StandardEdit::Cut: return editing();
        case StandardEdit::Copy: return selected || hasSelectedText();
        case StandardEdit::Paste: return editing() && hasText();
        case StandardEdit::Delete: return editing() && hasRange;
        case StandardEdit::SelectAll: return true;
    }
    return false;
}

void TextEditor::perform(StandardEdit command) {
    if (!canPerform(command)) return;              // a menu may have stood open while another file came
    // The commands below work on plain text, so a composition has to become part of it first.
    commitMarkedText();
    if (command != StandardEdit::Copy && command != StandardEdit::SelectAll) beginEditing();
    switch (command) {
        case StandardEdit::Undo: return undo();
        case StandardEdit::Redo: return redo();
        case StandardEdit::Cut: return cut();
        case StandardEdit::Copy: return copySelection();
        case StandardEdit::Paste: return paste();
        // `canPerform` has made sure of a range, so the target given here does not matter.
        case StandardEdit::Delete: deleteTo(editorSelection()->head); return;
        case StandardEdit::SelectAll: return selectAllText();
    }
}

std::optional<QString> TextEditor::caretLineText() const {
    const auto selected = editorSelection();
    if (!selected || selected->anchor != selected->head) return {};
    const int row = selected->head.row;
    // The break is always added, also for the last line, so that the copy can go in as a line of
    // its own.
    return copied({row, 0}, CaretSteps::lineEnd(editor->lines(), {row, 0})) + u'\n';
}

QString TextEditor::copied(TextPosition from, TextPosition to) const {
    return EditableText::textBetween(editor->lines(), {from.row, from.column}, {to.row, to.column});
}

void TextEditor::copySelection() {
    const auto text = selectedText();
    // Remembers a line that was copied without a selection; `paste` compares against it. Any other
    // copy clears it.
    lineClipboard = text ? std::nullopt : caretLineText();
    if (text || lineClipboard) copyText(text ? *text : *lineClipboard);
}

void TextEditor::offerSelection() const {
    // Calls the function of the namespace, not the method of the same name.
    if (const auto text = selectedText()) qorv::copySelection(*text);
}

void TextEditor::pasteSelection() {
    const auto text = editor ? pastedSelection() : std::nullopt;
    if (!text || text->isEmpty()) return;
    beginEditing();
    // Goes the way of typed text, unlike `paste`, which replaces the selection directly.
    if (!bringIn(*text)) insertText(*text, {});
}

void TextEditor::cut() {
    const auto [anchor, head] = *editorSelection();
    if (anchor == head) {
        // With a bare caret this copies the line and sets `lineClipboard`. It must come before the
        // line is deleted.
        copySelection();
        deleteLines();
        return;
    }
    copyText(copied(std::min(anchor, head), std::max(anchor, head)));
    // A cut range is no whole line, so pasting it must not put it above the caret's line.
    lineClipboard.reset();
    deleteTo(head);
}

// A line that was copied without a selection goes in above the caret's, which stays on its text.
void TextEditor::paste() {
    if (pasteOwn()) return;
    const auto text = pastedText();
    if (!text || text->isEmpty() || bringIn(*text)) return;
    const auto [anchor, head] = *editorSelection();
    const QString own = fitting(*text);
    // Holds only while the clipboard still has that very line, nothing is selected and `fitting`
    // leaves the text as it is.
    if (text == lineClipboard && anchor == head && own == *text) {
        // With the caret at row 4 column 3 the line goes in at row 4 column 0, and the caret moves
        // to row 5 column 3, the same place in its text.
        edit({{head.row, 0}, {head.row, 0}, *text}, Kind::other, TextPosition{head.row + 1, head.column});
    } else {
        replaceText({std::min(anchor, head), std::max(anchor, head), own}, Kind::other);
    }
}

// ---------------------------------------------------------------------------------------------------- Text and compositions

void TextEditor::insertText(QString text, std::optional<TextRange> replaced) {
    if (!editing() || (!replaced && insertOwn(text))) return;
    const auto selected = editorSelection();
    const int row = selected->head.row;
    // The input method counts columns in the caret's line, so a range to replace always lies in
    // that row.
    const auto place = [&](qsizetype column) { return TextPosition{row, int(column)}; };
    const TextPosition from = replaced ? place(replaced->at) : std::min(selected->anchor, selected->head);
    const TextPosition to = replaced ? place(replaced->end()) : std::max(selected->anchor, selected->head);
    text = fitting(text);
    // Comes after `fitting`, which may leave nothing. An empty text still deletes a range.
    if (text.isEmpty() && from == to) return;
    const bool hasBreak = text.contains(u'\n') || text.contains(u'\r');
    // Text with a line break is no plain typing and gets another kind in the history.
    replaceText(TypingRules::insertion(editor->lines(), from, to, text, indentUnit()), hasBreak ? Kind::other : Kind::typing);
}

// The composed text stands in the line but not in the history, which hears only of what becomes of it.
void TextEditor::setComposition(QString text, int caret, std::optional<TextRange>) {
    auto selected = editorSelection();
    if (!editing()) return;
    // Only the start of a composition removes the selection; later updates replace the marked text
    // instead.
    if (!editor->marked && selected->anchor != selected->head) {
        replaceText({std::min(selected->anchor, selected->head), std::max(selected->anchor, selected->head), {}}, Kind::typing);
        // The deletion has moved the caret, and `start` below is taken from it.
        selected = editorSelection();
    }
    // However long somebody composes, the text is one step with the deletion of what it replaces.
    if (editor->groupOpen && !editor->undoStack.isEmpty()) {
        auto& last = editor->undoStack.last();
        const bool isDeletion = !last.changes.isEmpty() && last.changes.last().inserted.isEmpty();
        // Renewed with each update, so the deletion still counts as recent when the text is
        // committed. Only a typing step that ends in a pure deletion qualifies.
        if (last.kind == Kind::typing && isDeletion) last.time = seconds();
    }
    // Updates begin where the composition began, not at the caret, which may stand inside it.
    const TextPosition start = editor->marked ? TextPosition{editor->marked->row, editor->marked->range.from} : selected->head;
    editor->change(start.row, [&] {
        const auto outcome = editor->setMarkedText(text, start);
        // `caret` counts from the start of the composition: 2 in one that begins at column 5 is
        // column 7.
        const TextPosition place{start.row, start.column + caret};
        editor->selection = Selected{place, place};
        return Outcomes{outcome};
    });
    revealCaret();
}

void TextEditor::commitMarkedText() { input.commit(); }

QString TextEditor::line() const {
    const auto selected = editorSelection();
    return selected ? editor->lines()[selected->head.row] : QString();
}

TextRange TextEditor::selectionInLine() const {
    const auto selected = editorSelection();
    if (!selected) return {};
    const auto [anchor, head] = *selected;
    // The input method sees the head's line only, so a selection over several rows is cut to it.
    // From row 2 down to row 5 column 3 it is columns 0 to 3; from a lower row up, it runs from
    // the head to the end of the line.
    const int other = anchor.row == head.row ? anchor.column : anchor < head ? 0 : int(line().size());
    return {std::min(other, head.column), std::abs(other - head.column)};
}

// ---------------------------------------------------------------------------------------------------- Caret

void TextEditor::restCaret() {
    caretShown = true;
    // Without focus or a session the empty timer ends the blinking, and the caret stays shown in
    // `caretShown`.
    caretBlink = widget->hasFocus() && editor ? after(caretRests, [this] { blinkCaret(); }) : Timer();
    input.caretMoved();
    // Stores the new selection and compares it with the old one, so tools are told once for each
    // change and not for every rest.
    if (std::exchange(toldSelection, editorSelection()) != editorSelection()) tellCaret(*widget, *this);
    widget->update();
}

void TextEditor::blinkCaret() {
    caretShown = !caretShown;
    // Each beat starts the next one. `restCaret` replaces the timer and so begins again with the
    // long rest.
    caretBlink = after(caretBeats, [this] { blinkCaret(); });
    widget->update(caretPlace.toAlignedRect());
}

}  // namespace qorv
