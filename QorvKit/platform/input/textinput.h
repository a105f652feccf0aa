// Text input for the editors of ours: keys become editing commands or text, and an input method composes inside the
// editor's own text. Written once; the editors only know commands.

#pragma once

#include "platform/input/keys.h"
#include "platform/text/text.h"

#include <QRectF>

#include <functional>
#include <memory>
#include <optional>

class QWidget;

namespace qorv {

enum class Edit {
    InsertNewline, InsertLineBreak, InsertTab, InsertBacktab,
    DeleteBackward, DeleteForward, DeleteWordBackward, DeleteWordForward, DeleteLine,
    MoveLeft, MoveRight, MoveUp, MoveDown, MoveWordLeft, MoveWordRight, MoveToLineStart, MoveToLineEnd,
    MoveToParagraphStart, MoveToParagraphEnd, MoveToStart, MoveToEnd, PageUp, PageDown,
    Cancel,
};

struct EditBinding {
    Edit edit;
    bool extend = false;                           // a move that takes the selection along
    bool operator==(const EditBinding&) const = default;
};
std::optional<EditBinding> editFor(const Chord&);  // the binding table

// The editor. All ranges count in the caret's line, where a composition (preedit text) always lies.
struct TextClient {
    virtual ~TextClient() = default;
    virtual bool editing() const = 0;              // false: no input method, nothing is typed
    virtual void insertText(QString, std::optional<TextRange> replaced) = 0;         // none: replaces the selection
    // Shows a text that is still being composed, underlined and without undo history, with the caret inside; empty text ends it.
    // `replaced` is the composition so far; none when it begins, which replaces the selection.
    virtual void setComposition(QString, int caret, std::optional<TextRange> replaced) = 0;
    virtual bool doCommand(Edit, bool extend) = 0;                                   // false: beep
    virtual QString line() const = 0;              // the caret's
    virtual TextRange selectionInLine() const = 0;
    virtual QRectF caretRect() const = 0;          // in the widget; the candidate list stands there
};

// Takes the key and input-method events of `widget` before the widget does, Tab included. What it does not use goes on.
class TextInput {
   public:
    TextInput(QWidget* widget, TextClient&);
    ~TextInput();
    TextInput(const TextInput&) = delete;
    TextInput& operator=(const TextInput&) = delete;

    std::function<bool(const InputEvent&)> ownKey; // keys of the editor's own, tried before the binding table
    bool claims(const Chord&) const;               // typed text and bindings; for `KeyView`
    bool keyDown(const InputEvent&);               // false: not used

    bool composing() const;
    void commit();                                 // before a click, cut, paste, undo or save: keeps the text as typed
    void discard();
    void caretMoved();                             // after each move, and when editing begins or ends: the candidate list follows

   private:
    struct Inside;
    std::unique_ptr<Inside> inside;
};

}  // namespace qorv
