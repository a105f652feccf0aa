// Text input for the editors of ours: keys become editing commands or text, and an input method composes inside the
// editor's own text. Written once; the editors only know commands.

#pragma once

#include "platform/keys.h"
#include "platform/text.h"

#include <QPointF>
#include <QRectF>

#include <functional>
#include <memory>
#include <optional>

class QWidget;

namespace qorv {

enum class Edit {
    InsertNewline, InsertLineBreak, InsertTab, InsertBacktab,
    DeleteBackward, DeleteForward, DeleteWordBackward, DeleteWordForward, DeleteToLineStart, DeleteToLineEnd, DeleteLine, Transpose,
    MoveLeft, MoveRight, MoveUp, MoveDown, MoveWordLeft, MoveWordRight, MoveToLineStart, MoveToLineEnd,
    MoveToParagraphStart, MoveToParagraphEnd, MoveToStart, MoveToEnd, PageUp, PageDown,
    ScrollLineUp, ScrollLineDown, ScrollToStart, ScrollToEnd, CentreSelection,
    SelectAll, SelectLine, SelectParagraph, Cancel,
};

struct EditBinding {
    Edit edit;
    bool extend = false;                           // a move that takes the selection along
    bool operator==(const EditBinding&) const = default;
};
std::optional<EditBinding> editFor(const Chord&);  // the binding table

// The editor. Ranges count in the whole text; those of the composition are inside it, since it lives there.
struct TextClient {
    virtual ~TextClient() = default;
    virtual bool editing() const = 0;              // false: no input method
    virtual void insertText(QString, std::optional<TextRange> replaced) = 0;         // none: replaces the selection
    // Shows a text that is still being composed, underlined and without undo history; empty text ends it. `replaced` is the
    // composition so far, none when it begins (then the selection goes). `caret` counts inside the text.
    virtual void setComposition(QString, int caret, std::optional<TextRange> replaced) = 0;
    virtual bool doCommand(Edit, bool extend) = 0;                                   // false: beep
    virtual QString line() const = 0;              // the caret's line
    virtual TextRange selectionInLine() const = 0;
    virtual qsizetype lineStart() const = 0;       // of that line in the whole text
    virtual QRectF caretRect() const = 0;          // in the widget; the candidate list stands there
    virtual std::optional<qsizetype> offsetAt(QPointF) const = 0;                    // in the line, for a click on the composition
};

// Handles the key and input-method events of `widget` before the widget does. A key of the editor's own that must come before
// the binding table is tried by `ownKey`.
class TextInput {
   public:
    TextInput(QWidget* widget, TextClient&);
    ~TextInput();
    TextInput(const TextInput&) = delete;
    TextInput& operator=(const TextInput&) = delete;

    std::function<bool(const InputEvent&)> ownKey;

    bool composing() const;
    void commit();                                 // before a click, cut, paste, undo or save: keeps the text as typed
    void discard();
    void caretMoved();                             // after each move: the candidate list follows
    // False: not ours, as a combination without a binding. The widget's key events come here by themselves.
    bool keyDown(const InputEvent&);

   private:
    struct Inside;
    std::unique_ptr<Inside> inside;
};

}  // namespace qorv
