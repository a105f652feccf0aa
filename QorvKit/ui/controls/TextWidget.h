// What Qt's text widgets share when a view shows them: the view's text and theirs follow each other, an input method is left alone
// while it composes, and a wish for the keyboard that comes while they are hidden is met when they can be seen.

#pragma once

#include "platform/tasks/tasks.h"
#include "platform/windows/focus.h"
#include "ui/controls/TextColors.h"
#include "view/focustoken.h"
#include "view/view.h"

#include <QFocusEvent>
#include <QInputMethodEvent>
#include <QPointer>

namespace qorv {

template <class Base>
class TextWidget : public Base {
   protected:
    struct Dress {
        Binding<QString> text;
        QFont font;
        QString placeholder, name;                 // the second for assistive tools
        FocusToken focusToken;
        std::function<void(bool)> onFocusChange;
    };

    TextWidget() { QObject::connect(this, &Base::textChanged, this, [this] { tell(); }); }

    // While the view is built.
    void dress(Dress now) {
        dressed = std::move(now);
        const QString wanted = dressed.text;
        if (!composing && written() != wanted) write(wanted);
        if (!composing && this->font() != dressed.font) this->setFont(dressed.font);
        this->setPlaceholderText(dressed.placeholder);
        if (this->accessibleName() != dressed.name) this->setAccessibleName(dressed.name);       // readers are told of it each time
        colorText(*this);
        if (!wishes.asks(dressed.focusToken)) return;
        wantsKeyboard = true;
        takeKeyboardSoon();
    }

    virtual QString written() const = 0;
    virtual void write(const QString&) = 0;
    virtual void keyboardGiven() = 0;              // by a wish: where the caret goes

    void inputMethodEvent(QInputMethodEvent* event) override {
        composing = !event->preeditString().isEmpty();
        Base::inputMethodEvent(event);
        if (!composing) tell();
    }
    void showEvent(QShowEvent* event) override {
        Base::showEvent(event);
        takeKeyboardSoon();
    }
    void focusInEvent(QFocusEvent* event) override {
        Base::focusInEvent(event);
        if (dressed.onFocusChange) dressed.onFocusChange(true);
    }
    void focusOutEvent(QFocusEvent* event) override {
        Base::focusOutEvent(event);
        if (dressed.onFocusChange && !isPassing(event->reason())) dressed.onFocusChange(false);
    }

    bool composing = false;

   private:
    void tell() {
        if (composing || this->signalsBlocked() || written() == dressed.text.get()) return;
        FocusToken::next();                        // whoever types stays here: ends older wishes
        dressed.text.set(written());
    }

    void takeKeyboardSoon() {
        onMain([self = QPointer<TextWidget>(this)] {
            if (!self || !self->isVisible() || !std::exchange(self->wantsKeyboard, false)) return;
            giveFocus(self);
            self->keyboardGiven();
        });
    }

    Dress dressed{.text = {}, .font = {}, .placeholder = {}, .name = {}, .focusToken = {}, .onFocusChange = {}};
    FocusWishes wishes;
    bool wantsKeyboard = false;
};

}  // namespace qorv
