/*
 * Turns simple gestures into the events that a platform plugin would report, by feeding Qt's
 * window system interface, and runs the event loop after each so that its effects are done on
 * return. Mouse gestures go through pointer, which notes in the shared hand where the last event
 * went; keys go through key, and composed text alone goes straight to the focus object. Times come
 * from a counter instead of a clock, so how slowly a test runs has no bearing on what counts as a
 * double click. Once a window has closed halfway, pointer and key do nothing more.
 */
#include "platform/testing/robot.h"

#include "platform/input/drag.h"
#include "platform/input/keytable.h"
#include "platform/testing/fakes.h"
#include "platform/text/text.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QMimeData>
#include <QPointer>
#include <QScopedValueRollback>
#include <QWidget>
#include <QWindow>

#include <QtGui/private/qhighdpiscaling_p.h>
#include <QtGui/qpa/qplatformdrag.h>
#include <QtGui/qpa/qwindowsysteminterface.h>

#include <utility>

namespace qorv::robot {

namespace {

using System = QWindowSystemInterface;

ulong now() {                                      // each press far enough from the one before to be a click of its own
    static ulong time = 1'000'000;
    return time += 1;
}

// Moves the counter on by 1000 milliseconds, from 1'000'000 to 1'001'000 if nothing has asked for
// a time before. That is more than the usual double-click interval, so a press at this time is not
// counted with an earlier one.
ulong later() {
    ulong time = 0;
    for (int i = 0; i < 1000; i++) time = now();
    return time;
}

using Target = QPointer<QWidget>;                  // what a press closes is gone before the release

// The window system counts in pixels where Qt has been told to scale.
struct Native {
    Native(QWidget& window, QPointF at)
        : local(QHighDpi::toNativeLocalPosition(at, window.windowHandle())),
          global(QHighDpi::toNativeGlobalPosition(window.mapToGlobal(at), window.windowHandle())) {}
    QPointF local, global;
};

// The guarded pointer turns null when the window is destroyed, which is how move and click notice
// that the old place means nothing any more.
struct Hand {
    Target window;
    QPointF at;
    bool operator==(const Hand&) const = default;
};
Hand hand;                                         // where the last event has left it

// Delivered before anything else that waits, which could put another thing below the pointer.
void pointer(const Target& window, QPointF at, QEvent::Type type, Qt::MouseButton button, Qt::MouseButtons held, Mods mods,
             ulong time) {
    if (!window || !window->windowHandle()) return;
    hand = {window, at};
    Native place(*window, at);
    // The held buttons are those after the event: a press lists its own button, a release no
    // longer does.
    System::handleMouseEvent<System::SynchronousDelivery>(window->windowHandle(), time, place.local, place.global, held, button,
                                                          type, qtModifiers(mods));
    QCoreApplication::processEvents();
}

void letGo(const Target& window, QPointF at, const QMimeData& data) {
    if (!window || !window->windowHandle()) return;
    QPoint place = Native(*window, at).local.toPoint();
    // Qt hands a drop to the widget that a drag has entered, so the drag must come first.
    System::handleDrag(window->windowHandle(), &data, place, Qt::CopyAction, Qt::LeftButton, {});
    System::handleDrop(window->windowHandle(), &data, place, Qt::CopyAction, Qt::LeftButton, {});
    QCoreApplication::processEvents();
}

void key(const Target& window, int qtKey, Mods mods, const QString& text) {
    for (auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        // Asked anew for the release, because the press may have closed the window, as Escape does
        // with a dialog.
        if (!window || !window->windowHandle()) return;
        System::handleKeyEvent(window->windowHandle(), type, qtKey, qtModifiers(mods), text);
        QCoreApplication::processEvents();
    }
}

}  // namespace

void press(QWidget* window, const QString& keys) {
    auto chord = parseShortcut(keys);
    Q_ASSERT(chord);
    int qtKey = qtKeyOf(chord->key);
    bool shifted = chord->mods & Mod::Shift;
    // Qt reports Shift+Tab as a key of its own, and moving the focus backwards depends on that
    // one.
    if (qtKey == Qt::Key_Tab && shifted) qtKey = Qt::Key_Backtab;
    // Qt numbers keys without a character from 0x1000000 up, and a shortcut types nothing. So
    // Shift with K gives the text "K", while ⌘ with K gives none.
    bool types = qtKey < 0x1000000 && !(chord->mods & ~Mods(Mod::Shift));
    key(window, qtKey, chord->mods, types ? shifted ? upper(chord->key) : chord->key : QString());
}

void type(QWidget* window, const QString& text) {
    Target target = window;
    for (auto& range : characters(text)) {
        QString character = text.mid(range.at, range.length);
        if (character == u"\n") {
            key(target, Qt::Key_Return, {}, {});
        } else {
            // The code is taken from the capital and the text is left as it is: "a" arrives as
            // Qt::Key_A with the text "a". A character of several units gives only its first to
            // the code but arrives whole as text.
            key(target, upper(character)[0].unicode(), {}, character);
        }
    }
}

// The composed text stays provisional in the focus object until a later call replaces or commits
// it. Without a focus nothing is sent.
void compose(const QString& composed, const QString& committed) {
    QInputMethodEvent event(composed, {});
    event.setCommitString(committed);
    if (QObject* focused = QGuiApplication::focusObject()) QCoreApplication::sendEvent(focused, &event);
    QCoreApplication::processEvents();
}

void move(QWidget* window, QPointF to) {
    const auto moveTo = [&](QPointF at) { pointer(window, at, QEvent::MouseMove, Qt::NoButton, Qt::NoButton, {}, now()); };
    if (!hand.window) moveTo({-1, -1});            // Qt would hear no move to where it was in a window that has gone
    moveTo(to);
}

void click(QWidget* window, QPointF at, int count, Mods mods, Qt::MouseButton button) {
    Target target = window;
    if (hand != Hand{target, at}) move(window, at);
    // All presses share this one time, so two at the same place make a double click.
    ulong time = later();
    for (int i = 0; i < count; i++) {
        pointer(target, at, QEvent::MouseButtonPress, button, button, mods, time);
        pointer(target, at, QEvent::MouseButtonRelease, button, Qt::NoButton, mods, now());
    }
}

void drag(QWidget* window, QPointF from, QPointF to, Mods mods) {
    Target target = window;
    // The desktop would wait for a pointer of its own, and without a screen nobody carries anything.
    QScopedValueRollback carry(fakes().dragOut, {[&](const QMimeData* data) { letGo(target, to, *data); }});
    move(window, from);
    pointer(target, from, QEvent::MouseButtonPress, Qt::LeftButton, Qt::LeftButton, mods, later());
    // Several moves let a drag threshold be crossed on the way: from x 0 to 100 they come at 10,
    // 20 and so on. If one of them starts a drag, letGo drops its data at the destination within
    // that very event, and the remaining moves and the release still follow.
    constexpr int steps = 10;
    for (int i = 1; i <= steps; i++) {
        pointer(target, from + (to - from) * i / steps, QEvent::MouseMove, Qt::NoButton, Qt::LeftButton, mods, now());
    }
    pointer(target, to, QEvent::MouseButtonRelease, Qt::LeftButton, Qt::NoButton, mods, now());
}

void scroll(QWidget* window, QPointF at, QPointF notches, Mods mods) {
    Native place(*window, at);
    // Qt counts a wheel in eighths of a degree, 120 to a notch of 15 degrees, so half a notch
    // gives 60.
    System::handleWheelEvent(window->windowHandle(), now(), place.local, place.global, {}, (notches * 120).toPoint(),
                             qtModifiers(mods));
    QCoreApplication::processEvents();
}

void pressMenuKey(QWidget* window) {
    // False says that it was not the mouse that asked, so Qt goes by the keyboard focus and the
    // places can stay empty.
    System::handleContextMenuEvent(window->windowHandle(), false, {}, {}, {});
    QCoreApplication::processEvents();
}

void drop(QWidget* window, QPointF at, const QStringList& files) {
    QMimeData data;
    data.setData(QStringLiteral("text/uri-list"), uriListOf(files));
    letGo(window, at, data);
}

}  // namespace qorv::robot
