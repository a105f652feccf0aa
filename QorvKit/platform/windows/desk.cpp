/*
 * Keeps the list of windows and works out which is key, which are seen, and whether the program is
 * active or hidden. Qt's signals and expose events lead to `update`, which compares the present
 * state with what was last told and reports only differences. Keyboard focus takes a separate
 * path, `checkFocus`, which also notes when the user moved it. Listeners may close or open windows
 * while being told, so both walk over a copy of the list and check that each window is still in
 * it.
 */
#include "platform/windows/desk.h"

#include "platform/input/input.h"
#include "platform/testing/fakes.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"

#include <QApplication>
#include <QWindow>

#include <algorithm>

namespace qorv {

namespace {

// The handle is null until Qt has made the native window.
bool isSeen(const Window& window) {
    // A minimised window still counts as exposed.
    return window.isVisible() && !window.isMinimized() && window.windowHandle() && window.windowHandle()->isExposed();
}

template <class T>
void tell(Observed<T>& field, T value) {
    if (field.peek() != value) field.set(value);
}

}  // namespace

Desk& desk() {
    static QPointer<Desk> only;
    if (!only) {
        only = new Desk;
        only->setParent(qApp);
    }
    return *only;
}

// A click into the view that has the keyboard already says that it is to stay there.
static bool isInFocusedView(const InputEvent& click) {
    const QWidget* focused = focusedView(click.window);
    const QWidget* clicked = click.window ? viewAt(click.window, click.pos) : nullptr;
    // The click may land on a child of the focused view, which counts as that view.
    return focused && clicked && (focused == clicked || focused->isAncestorOf(clicked));
}

Desk::Desk()
    : clicks(InputEvent::MouseDown, [this](const InputEvent& click) {
          if (isInFocusedView(click)) movedByUser = click.time;
          // The monitor only watches; the click goes on to its view.
          return false;
      }) {
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this] { update(); });
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this] { focusMoved(); });
    connect(qApp, &QApplication::focusChanged, this, [this] { checkFocus(); });
    // Without this the first `update` would report a change that nobody has seen.
    toldActive = isActive();
}

void Desk::add(Window* window) {
    windows.push_back(window);
    // At the back: a new window is not preferred until it is shown or gets the keyboard.
    byUse.push_back(window);
}

void Desk::remove(Window* window) {
    std::erase(windows, window);
    std::erase(byUse, window);
    focused.erase(window);
    // Comes last, so that the leaving window is no longer in the lists that `update` walks.
    update();
}

void Desk::shown(Window* window) {
    window->windowHandle()->installEventFilter(this);
    // With no focus window, the one just shown becomes the most recent. Otherwise the order waits
    // for `focusMoved`.
    if (!QGuiApplication::focusWindow()) {
        std::erase(byUse, window);
        byUse.insert(byUse.begin(), window);
    }
    update();
}

bool Desk::eventFilter(QObject*, QEvent* event) {
    // The window's own record changes while the event is handled.
    if (event->type() == QEvent::Expose) QMetaObject::invokeMethod(this, &Desk::update, Qt::QueuedConnection);
    return false;
}

void Desk::focusMoved() {
    // If the active window is none of ours, the order stays, and `keyWindow` still names the last
    // one used.
    if (auto* window = windowOf(QApplication::activeWindow())) {
        std::erase(byUse, window);
        byUse.insert(byUse.begin(), window);
    }
    update();
}

bool Desk::isActive() const {
    if (auto fake = fakes().appActive) return *fake;
    // Counts as active until Qt has reported it active once; from then on Qt's state decides.
    return !everActive || QGuiApplication::applicationState() == Qt::ApplicationActive;
}

// True only if some window is visible and all visible ones are minimised. With no visible window
// it is false.
bool Desk::isHidden() const {
    bool any = false;
    for (Window* window : windows) {
        if (window->isVisible() && !window->isMinimized()) return false;
        any |= window->isVisible();
    }
    return any;
}

Window* Desk::keyWindow() const {
    auto found = std::ranges::find_if(byUse, [](Window* window) { return window->isVisible(); });
    return found == byUse.end() ? nullptr : *found;
}

void Desk::update() {
    // Must come before `isActive`, which reads it.
    everActive |= QGuiApplication::applicationState() == Qt::ApplicationActive;
    bool active = isActive();
    Window* key = keyWindow();
    for (Window* window : std::vector(windows)) {  // who hears of it may close or open some
        if (std::ranges::find(windows, window) == windows.end()) continue;
        bool seen = isSeen(*window);
        // A listener of one field may destroy the window, so this is checked before each further
        // one.
        QPointer<Window> still = window;
        tell(window->visible, seen);
        if (still) tell(window->fullScreen, window->isFullScreen());
        if (still) tell(window->active, seen && active);
        if (still) tell(window->key, window == key);
    }
    // Read after the loop, since listeners may have shown or closed windows.
    bool hidden = isHidden();
    if (active == toldActive && hidden == toldHidden) return;
    // Stored before posting, so that an update from within a listener does not tell the same news
    // again.
    toldActive = active;
    toldHidden = hidden;
    activityChanged.post();
}

void Desk::checkFocus() {
    for (Window* window : std::vector(windows)) {
        if (std::ranges::find(windows, window) == windows.end()) continue;
        QWidget* now = focusedView(window);
        auto& told = focused[window];
        if (told == now) continue;
        told = now;
        // Only a change made while an input event is handled counts as the user's; one made by the
        // program alone leaves the time as it was.
        if (auto* event = currentEvent()) movedByUser = event->time;
        window->focusChanged.post(now);
    }
}

std::vector<Window*> windows() { return desk().windows; }
Window* keyWindow() { return desk().keyWindow(); }
bool appActive() { return desk().isActive(); }
bool appHidden() { return desk().isHidden(); }
Signal<>& appActivityChanged() { return desk().activityChanged; }

}  // namespace qorv
