// The Edit menu's commands, from the focused view upwards.

#include "platform/input/clipboard.h"
#include "platform/input/keys.h"
#include "platform/input/keysahead.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextEdit>

namespace qorv {

namespace {

// Qt's three text fields answer the same questions by different names.
template <class Field>
bool fieldCan(const Field& field, StandardEdit edit, bool hasSelection) {
    // Undo and Redo are offered for any writable field, without asking whether there is anything
    // to take back. Cut, Copy and Delete depend on a selection, which the caller passes in.
    switch (edit) {
        case StandardEdit::Undo:
        case StandardEdit::Redo: return !field.isReadOnly();
        case StandardEdit::Cut:
        case StandardEdit::Delete: return hasSelection && !field.isReadOnly();
        case StandardEdit::Copy: return hasSelection;
        case StandardEdit::Paste: return !field.isReadOnly() && hasText();
        case StandardEdit::SelectAll: return true;
    }
    return false;
}

template <class Field>
void performIn(Field& field, StandardEdit edit) {
    switch (edit) {
        case StandardEdit::Undo: return field.undo();
        case StandardEdit::Redo: return field.redo();
        case StandardEdit::Cut: return field.cut();
        case StandardEdit::Copy: return field.copy();
        case StandardEdit::Paste: return field.paste();
        case StandardEdit::SelectAll: return field.selectAll();
        case StandardEdit::Delete: break;
    }
    // Delete alone leaves the switch, because the fields share no call for it. The two multi-line
    // fields have a text cursor that removes its selection. `QLineEdit` has none, and its `del`
    // removes the selection, which `fieldCan` has required beforehand.
    if constexpr (requires { field.textCursor(); }) {
        field.textCursor().removeSelectedText();
    } else {
        field.del();
    }
}

// `QTextEdit` and `QPlainTextEdit` are unrelated classes, so each needs a cast of its own. A null
// or unknown view yields false.
bool viewCan(QWidget* view, StandardEdit edit) {
    if (auto* ours = dynamic_cast<KeyView*>(view)) return ours->canPerform(edit);
    if (auto* line = qobject_cast<QLineEdit*>(view)) return fieldCan(*line, edit, line->hasSelectedText());
    if (auto* text = qobject_cast<QTextEdit*>(view)) return fieldCan(*text, edit, text->textCursor().hasSelection());
    if (auto* text = qobject_cast<QPlainTextEdit*>(view)) return fieldCan(*text, edit, text->textCursor().hasSelection());
    return false;
}

// A view that cannot do it is passed over: with nothing selected in a focused field, Copy goes to
// the nearest parent that can.
QWidget* performer(QWidget* focused, StandardEdit edit) {
    for (QWidget* view = focused; view; view = view->parentWidget()) {
        if (viewCan(view, edit)) return view;
    }
    return nullptr;
}

}  // namespace

// What is meant for a text that is still to come can be anything.
bool canPerform(QWidget* focused, StandardEdit edit) {
    // Without a focused view both halves are false.
    return (focused && KeysAhead::keeper(*focused)) || performer(focused, edit);
}

bool perform(QWidget* focused, StandardEdit edit) {
    auto* ahead = focused ? KeysAhead::keeper(*focused) : nullptr;
    if (ahead && ahead->keep(edit)) return true;
    // Reached also when the keeper declines the command.
    QWidget* view = performer(focused, edit);
    if (!view) return false;
    // These casts must cover the same types as `viewCan`. A type known only there would be
    // reported as done with nothing having happened.
    if (auto* ours = dynamic_cast<KeyView*>(view)) {
        ours->perform(edit);
    } else if (auto* line = qobject_cast<QLineEdit*>(view)) {
        performIn(*line, edit);
    } else if (auto* text = qobject_cast<QTextEdit*>(view)) {
        performIn(*text, edit);
    } else if (auto* plain = qobject_cast<QPlainTextEdit*>(view)) {
        performIn(*plain, edit);
    }
    return true;
}

}  // namespace qorv
