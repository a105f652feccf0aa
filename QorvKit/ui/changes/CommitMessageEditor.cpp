#include "ui/changes/CommitMessageEditor.h"

#include "platform/input/keytable.h"
#include "platform/tasks/tasks.h"
#include "platform/text/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "ui/controls/TextColors.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QTextOption>

#include <algorithm>
#include <utility>

namespace qorv {

using namespace view;

namespace {

class Editor : public QPlainTextEdit {
   public:
    Editor() {
        setObjectName("commitMessage");
        setFrameShape(NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setTabChangesFocus(true);
        document()->setDocumentMargin(2);
        connect(this, &QPlainTextEdit::textChanged, this, [this] { tell(); });
    }

    void update(const CommitMessageEditor& now) {
        const bool isSameOwner = std::exchange(field, now).owner == now.owner;
        const QString wanted = field.text;
        if (!composing) {
            // Only when it differs: putting it back would lose the caret and what can be undone.
            if (toPlainText() != wanted) {
                wrapFor(wanted);
                isSameOwner ? replaceText(wanted) : setPlainText(wanted);
            }
            if (const QFont fresh = widgetFont(qorv::font(pt(12.5))); font() != fresh) setFont(fresh);
        }
        setPlaceholderText(field.placeholder);
        if (accessibleName() != field.placeholder) setAccessibleName(field.placeholder);
        colorText(*this);
        takeKeyboardWhenAsked();
    }

   protected:
    void keyPressEvent(QKeyEvent* event) override {
        const InputEvent key = inputOf(*event);
        const bool submits = key.key == Key::Return && (key.mods & Mod::Command);
        const bool cancels = key.key == Key::Escape && !composing;
        if (!submits && !cancels) return QPlainTextEdit::keyPressEvent(event);
        if (!key.repeat) submits ? field.onSubmit() : field.onCancel();
    }
    void inputMethodEvent(QInputMethodEvent* event) override {
        composing = !event->preeditString().isEmpty();
        QPlainTextEdit::inputMethodEvent(event);
        if (!composing) tell();
    }
    void insertFromMimeData(const QMimeData* pasted) override {
        wrapFor(pasted->text());
        QPlainTextEdit::insertFromMimeData(pasted);
    }
    void focusInEvent(QFocusEvent* event) override {
        QPlainTextEdit::focusInEvent(event);
        if (field.onFocusChange) field.onFocusChange(true);
    }
    void focusOutEvent(QFocusEvent* event) override {
        QPlainTextEdit::focusOutEvent(event);
        if (field.onFocusChange && !isPassing(event->reason())) field.onFocusChange(false);
    }

   private:
    // Between words, Qt looks for the end of a word anew from each place in it: an endless one takes minutes.
    void wrapFor(const QString& text) {
        constexpr qsizetype longest = 5000;
        const bool hasLongLine = std::ranges::any_of(lines(text, Breaks::All), [](QStringView line) { return line.size() > longest; });
        if (hasLongLine) setWordWrapMode(QTextOption::WrapAnywhere);
    }

    // As one edit.
    void replaceText(const QString& text) {
        QTextCursor all(document());
        all.select(QTextCursor::Document);
        all.insertText(text);
        moveCursor(QTextCursor::End);
    }

    void tell() {
        if (!composing && !signalsBlocked() && toPlainText() != field.text.get()) field.text.set(toPlainText());
    }

    void takeKeyboardWhenAsked() {
        if (!wishes.asks(field.focusToken)) return;
        onMain([self = QPointer(this)] {
            if (!self) return;
            giveFocus(self);
            self->moveCursor(QTextCursor::End);
        });
    }

    CommitMessageEditor field{.text = {}, .owner = {}, .placeholder = {}, .focusToken = {}, .onSubmit = {}, .onCancel = {}};
    FocusWishes wishes;
    bool composing = false;
};

}  // namespace

View CommitMessageEditor::body() {
    return Hosted<Editor>([] { return new Editor; }, [this](Editor& editor) { editor.update(*this); });
}

}  // namespace qorv
