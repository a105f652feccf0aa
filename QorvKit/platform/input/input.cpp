#include "platform/windows/dispatch.h"

#include "platform/input/keytable.h"
#include "platform/tasks/timers.h"
#include "platform/testing/fakes.h"
#include "platform/windows/window.h"

#include <QApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QNativeGestureEvent>
#include <QPointer>
#include <QScopedValueRollback>
#include <QStyleHints>
#include <QWindow>

#include <algorithm>
#include <vector>

namespace qorv {

namespace {

struct Monitor {
    int id;
    unsigned types;
    std::function<bool(const InputEvent&)> swallow;
};

// Counts presses in a row, since Qt stops at two.
class ClickCounter {
   public:
    int press(const QMouseEvent& event, const QWindow* window) {
        // Times of the window system, which do not depend on how busy we are. Events that a program made have none.
        double now = event.timestamp() ? double(event.timestamp()) / 1000 : seconds();
        bool again = event.button() == button && window == place &&
                     now - time < QGuiApplication::styleHints()->mouseDoubleClickInterval() / 1000.0 &&
                     (event.position() - at).manhattanLength() <= QGuiApplication::styleHints()->mouseDoubleClickDistance();
        clicks = again ? clicks + 1 : 1;
        button = event.button();
        place = window;
        at = event.position();
        time = now;
        return clicks;
    }
    int count() const { return clicks; }

   private:
    int clicks = 0;
    Qt::MouseButton button = Qt::NoButton;
    const void* place = nullptr;
    QPointF at;
    double time = 0;
};

// Acts only when a window receives an event: there each passes once, while the views on its way see it again.
class InputFilter : public QObject {
   public:
    using QObject::QObject;

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() == QEvent::InputMethod) return composition(receiver, static_cast<QInputMethodEvent&>(*event));
        if (!receiver->isWindowType()) return false;
        auto* window = static_cast<QWindow*>(receiver);
        if (composing && endsComposition(*event)) keepComposed();
        if (isClickOrKey(event->type())) {
            const QPointer still(window);
            notePress(window, *event);
            beforeInput().post();
            if (!still) return true;
        }
        switch (event->type()) {
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonRelease:
            case QEvent::MouseMove: return mouse(window, static_cast<QMouseEvent*>(event));
            case QEvent::MouseButtonDblClick: return swallowedPress || deliver(window, event, lastPress);
            case QEvent::Wheel: return wheel(window, static_cast<QWheelEvent*>(event));
            case QEvent::NativeGesture: return gesture(window, static_cast<QNativeGestureEvent*>(event));
            case QEvent::ShortcutOverride: return override(window, static_cast<QKeyEvent*>(event));
            case QEvent::KeyPress:
            case QEvent::KeyRelease: return key(window, static_cast<QKeyEvent*>(event));
            case QEvent::FocusOut:
            case QEvent::Hide: pressLost.post(); return false;
            default: return false;
        }
    }

    std::vector<Monitor> monitors;                 // the newest last
    const InputEvent* current = nullptr;
    QPointer<Window> pointerWindow;
    QPointF pointerPos;
    bool isPointerIdle = false;
    bool composing = false, composed = false;
    Signal<> pressLost;

   private:
    // Not moves and steps of the wheel: they come by the hundred, and a slow window would never catch up.
    static bool isClickOrKey(QEvent::Type type) {
        return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease || type == QEvent::KeyPress;
    }

    // Keys that the input method wants don't get here, so this one ends what is being composed. But not Escape, which may still
    // be meant for the composition.
    static bool endsComposition(const QEvent& event) {
        if (event.type() == QEvent::MouseButtonPress) return true;
        const auto* key = event.type() == QEvent::KeyPress ? static_cast<const QKeyEvent*>(&event) : nullptr;
        return key && !isModifierKey(*key) && key->key() != Qt::Key_Escape;
    }

    // Words that are still being composed (underlined) are part of what the key or click is about, such as a message that it
    // commits.
    void keepComposed() {
        QGuiApplication::inputMethod()->commit();
        if (!composing) return;
        QInputMethodEvent kept;                    // for input methods that drop their text here
        kept.setCommitString(preedit);
        if (QObject* focused = QGuiApplication::focusObject()) QCoreApplication::sendEvent(focused, &kept);
    }

    // Menus and the desktop's own dialogs are left to Qt: there Escape closes the panel, not the popup behind it.
    static bool isForeign(const QWidget* top) {
        return !top || QApplication::activePopupWidget() || (top->isModal() && !dynamic_cast<const Window*>(top));
    }
    static QWidget* widgetOf(const QWindow* window) {
        auto all = QApplication::topLevelWidgets();
        auto found = std::ranges::find(all, window, &QWidget::windowHandle);
        return found == all.end() ? nullptr : *found;
    }

    // Notes when the user last did something in the window. A held key is no new press, and neither is the second half of a
    // double click, though that may hit a view which the first half has brought.
    void notePress(const QWindow* window, const QEvent& event) {
        const bool isClick = event.type() == QEvent::MouseButtonPress;
        if (!isClick && event.type() != QEvent::KeyPress) return;
        const bool isAgain = isClick && clicks.press(static_cast<const QMouseEvent&>(event), window) > 1;
        const auto* key = isClick ? nullptr : static_cast<const QKeyEvent*>(&event);
        if (key && (isModifierKey(*key) || key->isAutoRepeat())) return;
        if (auto* pressed = windowOf(widgetOf(window))) tellPress(*pressed, isAgain);
    }
    static void tellPress(Window& window, bool isAgain = false) {
        if (!isAgain) window.pressedBefore = std::exchange(window.pressedAt, seconds());
        window.pressed.post();
    }

    // What is composed counts as a press. True: that has moved the keyboard to another view, which has got the event instead.
    bool composition(QObject* receiver, QInputMethodEvent& event) {
        const bool types = !event.preeditString().isEmpty() || !event.commitString().isEmpty();
        const QPointer focused = QGuiApplication::focusObject();
        auto* window = types && receiver->isWidgetType() ? windowOf(static_cast<QWidget*>(receiver)) : nullptr;
        if (window) tellPress(*window);
        if (window && focused == receiver && QGuiApplication::focusObject() != focused) {
            QCoreApplication::sendEvent(QGuiApplication::focusObject(), &event);
            return true;
        }
        noteComposition(event);
        return false;
    }

    void noteComposition(const QInputMethodEvent& event) {
        preedit = event.preeditString();
        composing = !preedit.isEmpty();
        composed |= composing;
    }

    bool ask(const InputEvent& input) {
        QScopedValueRollback<const InputEvent*> now(current, &input);
        auto all = monitors;                       // one may end itself or others
        for (auto monitor = all.rbegin(); monitor != all.rend(); ++monitor) {
            if (!(monitor->types & input.type) || std::ranges::find(monitors, monitor->id, &Monitor::id) == monitors.end())
                continue;
            if (monitor->swallow(input)) return true;
        }
        return false;
    }

    // Hands the event on ourselves, so that `currentEvent` stands exactly as long as it is handled, also around the loops that
    // run inside.
    bool deliver(const QPointer<QWindow>& window, QEvent* event, const InputEvent& input) {
        QScopedValueRollback<const InputEvent*> now(current, &input);
        if (window) static_cast<QObject*>(window)->event(event);       // a monitor may have closed it
        return true;
    }

    InputEvent make(InputEvent::Type type, const QWidget* top, QPointF pos, Qt::KeyboardModifiers modifiers) const {
        return {.type = type, .window = windowOf(top), .pos = pos, .mods = modsOf(modifiers), .time = seconds()};
    }

    bool pointer(const QPointer<QWindow>& window, QEvent* event, const QWidget* top, const InputEvent& input) {
        isPointerIdle = false;
        pointerWindow = input.window;
        pointerPos = pointerWindow && pointerWindow != top ? pointerWindow->mapFromGlobal(top->mapToGlobal(input.pos))
                                                           : input.pos;
        bool swallowed = !isForeign(top) && ask(input);
        if (input.type == InputEvent::MouseDown) {
            lastPress = input;
            swallowedPress = swallowed;
        }
        return swallowed || deliver(window, event, input);
    }

    bool mouse(QWindow* window, QMouseEvent* event) {
        auto* top = widgetOf(window);
        if (!top) return false;
        auto type = event->type() == QEvent::MouseButtonPress     ? InputEvent::MouseDown
                    : event->type() == QEvent::MouseButtonRelease ? InputEvent::MouseUp
                    : event->buttons()                            ? InputEvent::MouseDrag
                                                                  : InputEvent::MouseMove;
        InputEvent input = make(type, top, event->position(), event->modifiers());
        input.button = event->button();
        if (type != InputEvent::MouseMove) input.clicks = clicks.count();
        return pointer(window, event, top, input);
    }

    bool wheel(QWindow* window, QWheelEvent* event) {
        auto* top = widgetOf(window);
        if (!top) return false;
        InputEvent input = make(InputEvent::Wheel, top, event->position(), event->modifiers());
        input.precise = event->hasPixelDelta() && QGuiApplication::platformName() != u"xcb";     // there they are no pixels
        QPointF moved = input.precise ? QPointF(event->pixelDelta()) : QPointF(event->angleDelta()) / 120;
        bool sideways = std::abs(moved.x()) > std::abs(moved.y());
        double much = sideways ? moved.x() : moved.y();
        input.wheel = sideways || input.mods & Mod::Shift ? QPointF(much, 0) : QPointF(0, much);
        input.phase = phaseOf(event->phase());
        input.momentum = event->phase() == Qt::ScrollMomentum;
        if (input.mods == Mod::Command) {
            input.type = InputEvent::Pinch;
            input.pinch = input.precise ? much / 200 : much / 5;         // a notch is a step
        }
        return pointer(window, event, top, input);
    }

    static Phase phaseOf(Qt::ScrollPhase phase) {
        switch (phase) {
            case Qt::ScrollBegin: return Phase::Began;
            case Qt::ScrollUpdate:
            case Qt::ScrollMomentum: return Phase::Changed;
            case Qt::ScrollEnd: return Phase::Ended;
            default: return Phase::None;
        }
    }

    bool gesture(QWindow* window, QNativeGestureEvent* event) {
        auto* top = widgetOf(window);
        auto type = event->gestureType();
        bool pinch = type == Qt::ZoomNativeGesture || type == Qt::BeginNativeGesture || type == Qt::EndNativeGesture;
        if (!top || !pinch) return false;
        InputEvent input = make(InputEvent::Pinch, top, event->position(), event->modifiers());
        const bool begins = type == Qt::BeginNativeGesture, ends = type == Qt::EndNativeGesture;
        input.phase = begins ? Phase::Began : ends ? Phase::Ended : Phase::Changed;
        input.pinch = type == Qt::ZoomNativeGesture ? event->value() : 0;
        return pointer(window, event, top, input);
    }

    // Qt asks this before it looks for shortcuts of its own. Ours come with the key press; a menu bar wants to know of Alt.
    bool override(QWindow* window, QKeyEvent* event) {
        if (isModifierKey(*event) || isForeign(widgetOf(window))) return false;
        event->accept();
        return true;
    }

    bool key(const QPointer<QWindow>& window, QKeyEvent* event) {
        auto* top = widgetOf(window);
        if (isForeign(top)) return false;
        InputEvent input = inputOf(*event);
        input.window = windowOf(top);
        input.pos = pointerPos;
        isPointerIdle |= input.type == InputEvent::KeyDown;
        if (!composing && (ask(input) || (window && input.type == InputEvent::KeyDown && dispatch(input, *event)))) return true;
        return deliver(window, event, input);
    }
    bool dispatch(const InputEvent& input, const QKeyEvent& press) {
        QScopedValueRollback<const InputEvent*> now(current, &input);
        return dispatchKey(input, press);
    }

    QString preedit;
    ClickCounter clicks;
    InputEvent lastPress;
    bool swallowedPress = false;
};

InputFilter* filter() {
    static QPointer<InputFilter> only;
    if (!only && qApp) {
        only = new InputFilter(qApp);
        qApp->installEventFilter(only);
        QObject::connect(qApp, &QGuiApplication::focusObjectChanged, only, [] { only->composing = only->composed = false; });
    }
    return only;
}

int lastMonitor = 0;

}  // namespace

void startInput() { filter(); }

void compositionEnded() {
    if (auto* events = filter()) events->composing = false;
}

EventMonitor::EventMonitor(unsigned types, std::function<bool(const InputEvent&)> swallow) : id(++lastMonitor) {
    if (auto* events = filter()) events->monitors.push_back({id, types, std::move(swallow)});
}

EventMonitor::~EventMonitor() {
    if (auto* events = filter()) std::erase_if(events->monitors, [this](auto& monitor) { return monitor.id == id; });
}

Signal<>& beforeInput() {
    static auto& signal = *new Signal<>;           // never destroyed: windows may outlive main()
    return signal;
}

struct HeldPress::Inside {
    std::function<void(bool)> ended;
    Listening lost;
    std::unique_ptr<EventMonitor> monitor;

    bool end(bool released) {                      // false: it had ended before
        auto tell = std::exchange(ended, {});
        if (tell) tell(released);
        return bool(tell);
    }
};

HeldPress::HeldPress(std::function<void(bool released)> ended) : inside(std::make_shared<Inside>()) {
    inside->ended = std::move(ended);
    std::weak_ptr weak = inside;
    auto end = [weak](bool released) {
        auto press = weak.lock();
        return press && press->end(released);
    };
    if (auto* events = filter()) inside->lost = events->pressLost.listen([end] { end(false); });
    inside->monitor = std::make_unique<EventMonitor>(InputEvent::MouseUp | InputEvent::KeyDown, [end](const InputEvent& event) {
        if (event.type == InputEvent::MouseUp) end(true);
        return event.key == Key::Escape && end(false);
    });
}

const InputEvent* currentEvent() {
    if (auto& fake = fakes().currentEvent) return &*fake;
    auto* events = filter();
    return events ? events->current : nullptr;
}

PointerPlace lastPointerPlace() {
    auto* events = filter();
    if (!events || !events->pointerWindow) return {};
    return {events->pointerWindow, events->pointerPos, events->isPointerIdle};
}

bool hasComposed() {
    auto* events = filter();
    return events && events->composed;
}

bool isComposing() {
    auto* events = filter();
    return events && events->composing;
}

void setCursor(QWidget* view, Cursor cursor) {
    static constexpr Qt::CursorShape shapes[]{Qt::ArrowCursor,    Qt::IBeamCursor,    Qt::PointingHandCursor,
                                              Qt::SplitHCursor, Qt::SplitVCursor, Qt::ForbiddenCursor};
    auto shape = shapes[int(cursor)];
    if (!view->testAttribute(Qt::WA_SetCursor) || view->cursor().shape() != shape) view->setCursor(shape);
}

}  // namespace qorv
