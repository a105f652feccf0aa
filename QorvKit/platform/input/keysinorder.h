// Keeps letters in the order in which they were typed when the desktop uses ibus. ibus is asked about every key. Qt's plugin for
// it hands on a key as soon as that one is answered, so on a busy machine a key that is answered at once overtakes those before
// it.
//
// If ibus hangs, it holds up neither keys nor the window: what it doesn't answer soon is typed as it is.

#pragma once

#include "platform/tasks/timers.h"

#include <QLocale>
#include <QPointer>
#include <QRectF>

#include <QtGui/qpa/qplatforminputcontext.h>

#include <list>
#include <memory>

class QKeyEvent;
class QWindow;

namespace qorv {

class KeysInOrder {                                // has to live while the application object is made
   public:
    KeysInOrder();                                 // does nothing where the desktop asks for no ibus
    ~KeysInOrder();
    KeysInOrder(const KeysInOrder&) = delete;

   private:
    const bool isAsked;
};

// Wraps an input method that answers later. Tests give it one of their own.
class OrderedInputContext : public QPlatformInputContext {
   public:
    explicit OrderedInputContext(std::unique_ptr<QPlatformInputContext> method);

    bool filterEvent(const QEvent* event) override;

    bool isValid() const override { return method->isValid(); }
    bool hasCapability(Capability capability) const override { return method->hasCapability(capability); }
    void reset() override { method->reset(); }
    void commit() override;                        // when the keyboard leaves a field
    void update(Qt::InputMethodQueries queries) override { method->update(queries); }
    void invokeAction(QInputMethod::Action action, int cursor) override { method->invokeAction(action, cursor); }
    QRectF keyboardRect() const override { return method->keyboardRect(); }
    bool isAnimating() const override { return method->isAnimating(); }
    void showInputPanel() override { method->showInputPanel(); }
    void hideInputPanel() override { method->hideInputPanel(); }
    bool isInputPanelVisible() const override { return method->isInputPanelVisible(); }
    QLocale locale() const override { return method->locale(); }
    Qt::LayoutDirection inputDirection() const override { return method->inputDirection(); }
    void setFocusObject(QObject* object) override { method->setFocusObject(object); }

   private:
    enum class Answer { None, Taken, Typed };
    struct Key {
        std::shared_ptr<QKeyEvent> press;          // a press or a release
        QPointer<QWindow> window;
        Answer answer;
    };
    void answered(const std::shared_ptr<QKeyEvent>& key, Answer answer);
    void expectAnswer();
    void handOn();

    const std::unique_ptr<QPlatformInputContext> method;
    std::list<Key> waiting;                        // the first one waits for its answer, the others for their turn
    Timer patience;
    bool isSilent = false;                         // it has not answered the last time
};

}  // namespace qorv
