// What keys, menus and input methods do to an edited text. Each view that shows one derives from this and only answers where
// things stand; text, selection and history lie in the session, so that two views of one text are never out of step.

#pragma once

#include "editing/EditorSession.h"
#include "platform/input/textinput.h"
#include "platform/tasks/timers.h"

#include <QFocusEvent>

#include <memory>
#include <optional>

namespace qorv {

class ScrollPane;

class TextEditor : public KeyView, public TextClient {
   public:
    using Selected = EditorSession::Selection;     // of the edited text: rows are lines
    using Outcomes = QList<EditorSession::Outcome>;

    std::shared_ptr<EditorSession> editor;         // none: the text is only read
    std::optional<double> goalX;                   // where vertical moves of the caret aim
    std::optional<QString> lineClipboard;          // a whole line that was copied without a selection

    std::optional<Selected> editorSelection() const { return editor ? editor->selection : std::nullopt; }
    std::optional<QString> caretLineText() const;  // with its line break; none while something is selected

    void beginEditing();                           // until then keys only read, so that Tab never types into a file
    void stopEditing();

    void undo();
    void redo();
    void placeCaret(int line, int column);
    void select(LinePosition anchor, LinePosition head);
    void select(const Selected& selected);
    void copySelection();
    virtual void selectAllText();
    void offerSelection() const;                   // what the pointer has selected, for the middle button
    void pasteSelection();                         // by the middle button
    void dragSelection();                          // elsewhere; a nested event loop runs meanwhile
    void dropText(const QString& text, TextPosition at, bool copies);      // moves what comes out of this text itself
    void commitMarkedText();                       // before anything that must not see a composition
    virtual void revealCaret() = 0;                // scrolls it into sight

    // For assistive tools, also of a text that is only read.
    virtual const QStringList& allLines() const = 0;
    virtual QRectF frameOf(TextPosition at) = 0;   // of the character there, in the view

    bool claims(const Chord&) const override;
    bool canPerform(StandardEdit) const override;
    void perform(StandardEdit) override;

   protected:
    explicit TextEditor(QWidget* widget);

    // Where things stand. All but the last two are asked only while there is a selection of the edited text.
    virtual std::optional<TextPosition> rowsAway(TextPosition from, int rows, double x) = 0;       // shown rows, towards an x
    virtual double xOf(TextPosition at) = 0;
    virtual void movePage(int direction, bool extending) = 0;
    virtual double rowHeight() const = 0;
    virtual ScrollPane* scrollPane() const = 0;
    virtual std::optional<QString> selectedText() const = 0;               // also of a text that is only read
    virtual bool hasSelectedText() const = 0;

    // What a view does in its own way. A command: none leaves it to the common rule, false is worth a beep.
    virtual std::optional<bool> ownCommand(Edit, bool /*extend*/) { return {}; }
    virtual TextPosition settled(TextPosition wanted, TextPosition /*from*/) const { return wanted; }  // a step of the caret
    virtual Selected grown(const Selected& wanted) const { return wanted; }            // a selection whose head has moved
    virtual bool insertOwn(const QString&) { return false; }               // typed over the selection
    virtual bool pasteOwn() { return false; }      // what is no plain text
    virtual bool bringIn(const QString& /*text*/) { return false; }        // from elsewhere, over the selection
    virtual QString copied(TextPosition from, TextPosition to) const;      // what the clipboard gets of the edited text
    virtual QString fitting(const QString& text) const { return text; }    // before it comes in
    virtual bool selectsNothingEdited() const { return false; }            // only lines that are gone: nothing takes their place
    virtual QString indentUnit() const { return editor->indentUnit(); }    // where the caret stands
    virtual void leave() {}                        // Escape, with nothing selected

    // Whatever is deleted, or replaced by what is typed and pasted. False: it has to stay.
    virtual bool replaceText(const EditorSession::Edit& change, EditorSession::Kind kind) { return edit(change, kind), true; }

    // One undoable edit; then the caret stands at `caret`, else behind the new text.
    void edit(const EditorSession::Edit& edit, EditorSession::Kind kind, std::optional<TextPosition> caret = {});
    void edit(const QList<EditorSession::Edit>& edits, const Selected& after);         // several as one
    void moveCaret(TextPosition to, bool extending);
    void moveVertically(int rows, bool extending);
    bool deleteTo(TextPosition target);            // or what is selected; false: there was nothing

    // The one rule for all that is typed: somebody has put a caret into the text, or selected some of it, to edit. Else no caret
    // shows.
    bool editing() const override { return editorSelection() && !editor->isReading && !selectsNothingEdited(); }
    bool scrollsByArrows(const InputEvent&) const;      // in a text that is only read; a screen reader needs the caret to move
    void insertText(QString, std::optional<TextRange> replaced) override;
    void setComposition(QString, int caret, std::optional<TextRange> replaced) override;
    bool doCommand(Edit, bool extend) override;
    QString line() const override;
    TextRange selectionInLine() const override;

    void reached(const QFocusEvent&);              // Tab that passes through only reads
    void restCaret();                              // it moved: solid for a while
    TextInput input;
    bool caretShown = true;
    QRectF caretPlace;                             // as painted last

   private:
    bool deleteLines();
    bool shiftLines(bool outdent);
    void cut();
    void paste();
    void stepHistory(const std::function<std::pair<Outcomes, Selected>()>& step);
    void blinkCaret();

    QWidget* const widget;
    Timer caretBlink;
    std::optional<Selected> toldSelection;         // to assistive tools
};

}  // namespace qorv
