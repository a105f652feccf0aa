#include "ui/controls/TextField.h"

#include "platform/input/keytable.h"
#include "platform/tasks/tasks.h"
#include "platform/windows/focus.h"
#include "ui/controls/TextColors.h"

#include <QKeyEvent>
#include <QLineEdit>

namespace qorv {

using namespace view;

namespace {

class Line : public QLineEdit {
   public:
    Line() {
        setFrame(false);
        setTextMargins(-2, 0, -2, 0);              // Qt's own, which would set the text off from painted ones
        connect(this, &QLineEdit::textChanged, this, [this] { tell(); });
        connect(this, &QLineEdit::textEdited, this, [] { FocusToken::next(); });       // whoever types stays here: ends older wishes
    }

    void update(const TextField& now) {
        field = now;
        QString wanted = field.text;
        if (!composing && text() != wanted) setText(wanted);       // what an input method composes is its own
        if (!composing && font() != widgetFont(field.font)) setFont(widgetFont(field.font));
        setPlaceholderText(field.placeholder);
        setEchoMode(field.isHidden ? QLineEdit::Password : QLineEdit::Normal);
        const QString name = field.name.isEmpty() ? field.placeholder : field.name;
        if (accessibleName() != name) setAccessibleName(name);         // readers are told of it each time
        colorText(*this);
        if (wishes.asks(field.focusToken)) {
            wantsKeyboard = true;
            onMain([self = QPointer(this)] { if (self) self->takeKeyboard(); });
        }
    }

   protected:
    bool event(QEvent* event) override {
        // Here, since Qt would take Tab before `keyPressEvent`.
        if (event->type() == QEvent::KeyPress && !composing && used(inputOf(static_cast<QKeyEvent&>(*event)))) return true;
        return QLineEdit::event(event);
    }
    void inputMethodEvent(QInputMethodEvent* event) override {
        composing = !event->preeditString().isEmpty();
        QLineEdit::inputMethodEvent(event);
        if (!composing) tell();
    }
    void showEvent(QShowEvent* event) override {
        QLineEdit::showEvent(event);
        onMain([self = QPointer(this)] { if (self) self->takeKeyboard(); });
    }
    void focusInEvent(QFocusEvent* event) override {
        QLineEdit::focusInEvent(event);
        if (field.onFocusChange) field.onFocusChange(true);
    }
    void focusOutEvent(QFocusEvent* event) override {
        QLineEdit::focusOutEvent(event);
        if (field.onFocusChange && !isPassing(event->reason())) field.onFocusChange(false);
    }

   private:
    void tell() {
        if (!composing && !signalsBlocked() && text() != field.text.get()) field.text.set(text());
    }

    void takeKeyboard() {
        if (!isVisible() || !std::exchange(wantsKeyboard, false)) return;
        giveFocus(this);
        if (field.selection) setSelection(int(field.selection->at), int(field.selection->length));
        else selectAll();
    }

    bool used(const InputEvent& key) {
        if (field.onKey && field.onKey(key)) return true;
        auto& action = key.key == Key::Return ? field.onSubmit : field.onCancel;
        if ((key.key != Key::Return && key.key != Key::Escape) || !action) return false;
        if (!key.repeat) action();                 // a held key must not answer what comes next
        return true;
    }

    TextField field{.text = {}};
    FocusWishes wishes;
    bool wantsKeyboard = false, composing = false;
};

}  // namespace

View TextField::body() {
    return Hosted<Line>([] { return new Line; }, [this](Line& line) { line.update(*this); });
}

}  // namespace qorv
