// What Qt's text widgets share when a view shows them: the view's text and theirs follow each other, an input method is left
// alone while it composes, and a wish for the keyboard that comes while they are hidden is met when they can be seen.

#pragma once

#include "platform/input/drag.h"
#include "platform/tasks/tasks.h"
#include "platform/windows/focus.h"
#include "platform/windows/keyboardnews.h"
#include "ui/controls/TextColors.h"
#include "view/focus.h"
#include "view/view.h"

#include <QDropEvent>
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
        if (!composing) known = wanted;
        if (!composing && this->font() != dressed.font) this->setFont(dressed.font);
        this->setPlaceholderText(dressed.placeholder);
        if (this->accessibleName() != dressed.name) this->setAccessibleName(dressed.name);       // readers are told each time
        colorText(*this);
        if (!wishes.asks(dressed.focusToken)) return;
        wantsKeyboard = true;
        takeKeyboardSoon();
    }

    virtual QString written() const = 0;
    virtual void write(const QString&) = 0;
    virtual void keyboardGiven() = 0;              // by a wish: where the caret goes

    void inputMethodEvent(QInputMethodEvent* event) override {
        composing = true;                          // what changes on the way is told at the end
        Base::inputMethodEvent(event);
        composing = !event->preeditString().isEmpty();
        if (composing) return;
        giveWay();
        tell();
    }
    void showEvent(QShowEvent* event) override {
        Base::showEvent(event);
        takeKeyboardSoon();
    }

    void dragEnterEvent(QDragEnterEvent* event) override {
        Base::dragEnterEvent(event);
        leaveWithOthers(*event);
    }
    void dragMoveEvent(QDragMoveEvent* event) override {
        Base::dragMoveEvent(event);
        leaveWithOthers(*event);
    }
    void dropEvent(QDropEvent* event) override {
        Base::dropEvent(event);
        leaveWithOthers(*event);
    }

    bool composing = false;

   private:
    // Text may be moved inside the window. What comes from another program stays there as well.
    static void leaveWithOthers(QDropEvent& event) {
        if (!event.source() && event.isAccepted()) takeCopy(event);
    }

    void tell() {
        if (composing || this->signalsBlocked() || written() == dressed.text.get()) return;
        FocusToken::next();                        // typing keeps the keyboard here: it ends older wishes
        known = written();
        dressed.text.set(known);
    }

    // What was taken off the text's beginning while somebody composed at its end goes here, too:
    // a message that is committed by then.
    void giveWay() {
        const QString now = dressed.text.get(), mine = written();
        if (now != known && known.endsWith(now) && mine.startsWith(known)) write(now + mine.sliced(known.size()));
    }

    void takeKeyboardSoon() {
        view::afterTurn(*this, [this] {
            if (!this->isVisible() || !std::exchange(wantsKeyboard, false)) return;
            giveFocus(this);
            keyboardGiven();
        });
    }

    Dress dressed{.text = {}, .font = {}, .placeholder = {}, .name = {}, .focusToken = {}, .onFocusChange = {}};
    QString known;                                 // the view's text when it was last the same as ours
    FocusWishes wishes;
    bool wantsKeyboard = false;
    KeyboardNews news{*this, [this](bool has) { if (dressed.onFocusChange) dressed.onFocusChange(has); },
                      [this] { return view::keepsKeyboard(*this); }};
};

}  // namespace qorv
