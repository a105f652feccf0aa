/*
 * Hosts a one-line Qt editor for the view. Each update copies the whole TextField into the widget,
 * passes text, font, name and focus on to the shared base through `dress`, and keeps the copy for
 * later keys. Key presses are offered to the field's actions before Qt sees them.
 */
#include "ui/controls/TextField.h"

#include "platform/input/keytable.h"
#include "ui/controls/TextWidget.h"

#include <QKeyEvent>
#include <QLineEdit>

namespace qorv {

using namespace view;

namespace {

class Line : public TextWidget<QLineEdit> {
   public:
    Line() {
        setFrame(false);
        setTextMargins(-2, 0, -2, 0);              // Qt's own, which would set the text off from painted ones
    }

    void update(const TextField& now) {
        field = now;
        setEchoMode(field.isHidden ? QLineEdit::Password : QLineEdit::Normal);
        dress({
            .text = field.text,
            .font = widgetFont(field.font, field.text.get()),
            .placeholder = field.placeholder,
            .name = field.name.isEmpty() ? field.placeholder : field.name,
            .focusToken = field.focusToken,
            .onFocusChange = field.onFocusChange,
        });
    }

   protected:
    QString written() const override { return text(); }
    void write(const QString& text) override { setText(text); }
    void keyboardGiven() override {
        if (field.selection) setSelection(int(field.selection->at), int(field.selection->length));
        else selectAll();
    }

    // While an input method composes, keys go straight to Qt, so a Return meant for the
    // composition does not submit.
    bool event(QEvent* event) override {
        // Here, since Qt would take Tab before `keyPressEvent`.
        if (event->type() == QEvent::KeyPress && !composing && used(inputOf(static_cast<QKeyEvent&>(*event)))) return true;
        return QLineEdit::event(event);
    }

   private:
    // True ends the event here. A Return or Escape without an action yields false and takes Qt's
    // usual way.
    bool used(const InputEvent& key) {
        if (field.onKey && field.onKey(key)) return true;
        // Every key but Return picks `onCancel` here; the next line lets only Return and Escape go
        // further.
        auto& action = key.key == Key::Return ? field.onSubmit : field.onCancel;
        if ((key.key != Key::Return && key.key != Key::Escape) || !action) return false;
        if (!key.repeat) action();                 // a held key must not answer what comes next
        return true;
    }

    TextField field{.text = {}};
};

}  // namespace

View TextField::body() {
    return Hosted<Line>([] { return new Line; }, [this](Line& line) { line.update(*this); });
}

}  // namespace qorv
