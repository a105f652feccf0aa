/*
 * Moves the keyboard between lists that are painted and widgets that are real. A KeyCatcher hosts
 * an invisible Catcher, whose `update` links it to the ListFocus it was handed and asks
 * FocusWishes whether the token is a new wish. If so, the catcher takes the keyboard by way of
 * `afterTurn`. Keys then reach `onKey` before Qt sees them. A view that got the keyboard through
 * `takeUnasked` carries a property until a key or the loss of focus clears it, and `focusedList`
 * doesn't name it before that.
 */
#include "view/focus.h"

#include "platform/windows/focus.h"
#include "platform/input/keytable.h"
#include "platform/windows/keyboardnews.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"
#include "view/access.h"
#include "view/host.h"

#include <QKeyEvent>

namespace qorv {

namespace {

int latestToken = 0;
double latestTokenAt = 0;                          // seconds()

}  // namespace

// Counts up before it hands out, so the first token is 1 and 0 stays the one that wishes nothing.
FocusToken FocusToken::next() {
    FocusToken token;
    token.value = ++latestToken;
    latestTokenAt = seconds();
    return token;
}

// Half a second is left to those who type ahead.
bool FocusToken::isOpen() const {
    // With a token made at 10.0 s, a press at 10.4 leaves it open and one at 10.5 closes it. A
    // move of the keyboard by the user gets no such grace.
    return value != 0 && value == latestToken && keyboardMovedByUser() <= latestTokenAt && lastPressedAt() < latestTokenAt + 0.5;
}

// A new widget has no `last` and follows only a token that is still open; after that any other
// token counts, open or not. Made with an outdated 7 it stays quiet, 8 then asks, and 8 again
// doesn't. An empty token is remembered too, so 8 after it would ask once more.
bool FocusWishes::asks(FocusToken now) {
    auto before = std::exchange(last, now);
    return now && (before ? *before != now : now.isOpen());
}

namespace view {

// The pointer is null until a catcher has been updated, and again once that widget is gone. Asking
// the window for its focus widget keeps the answer true while another window is in front.
bool ListFocus::hasKeyboard() const {
    auto* catcher = share()->data();
    return catcher && catcher->window()->focusWidget() == catcher;
}

// `hasKeyboard` comes first: it rules out the null pointer that is dereferenced next.
bool ListFocus::hasItUnasked() const { return hasKeyboard() && hasUnasked(*share()->data()); }

namespace {

// Watches the views that have got the keyboard unasked. The first key or the loss of it ends that.
class Unasked : public QObject {
   protected:
    bool eventFilter(QObject* view, QEvent* event) override {
        const bool isKey = event->type() == QEvent::KeyPress;
        // A loss for a passing reason leaves the mark and the filter in place.
        const bool loses = event->type() == QEvent::FocusOut && !isPassing(static_cast<QFocusEvent*>(event)->reason());
        if (!isKey && !loses) return false;
        // An invalid value removes the property, so `hasUnasked` is false from here on. The event
        // itself still goes on to the view.
        view->setProperty(qorv::hasItUnasked, {});
        view->removeEventFilter(this);
        if (isKey) keyboardAccepted();
        return false;
    }
};

class Catcher : public QWidget, public KeyView, public KeysOfPainted {
   public:
    Catcher() {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setAttribute(Qt::WA_NoSystemBackground);
    }

    void update(const KeyCatcher& now) {
        onKey = now.onKey;
        onFocusChange = now.onFocusChange;
        onSelectAll = now.onSelectAll;
        menuPlace = now.menuPlace;
        home = now.home;
        isMessage = now.isMessage;
        // Without Tab focus the host's `stopIn` passes it by as well, so neither Tab nor
        // `comeHome` leads to it.
        setFocusPolicy(now.takesTab ? Qt::StrongFocus : Qt::ClickFocus);
        if (now.focus.widget) *now.focus.widget = this;
        // Not at once: during an update the widget may not have its place yet.
        if (wishes.asks(now.focusToken)) afterTurn(*this, [this] { take(); });
    }

    Home home = Home::None;
    bool isMessage = false;

    bool canPerform(StandardEdit edit) const override { return edit == StandardEdit::SelectAll && onSelectAll; }
    void perform(StandardEdit edit) override {
        if (canPerform(edit)) call(onSelectAll);
    }

    void take() {
        giveFocus(this);
    }

   protected:
    bool event(QEvent* event) override {
        // Here, since Qt would take Tab before `keyPressEvent`.
        if (event->type() == QEvent::KeyPress && onKey) {
            auto& key = static_cast<QKeyEvent&>(*event);
            auto* real = currentEvent();
            // The platform's own event is preferred, but only if it is a key press; otherwise the
            // input is built from Qt's event. False lets Qt go on with Tab and the rest.
            if (call(onKey, real && real->type == InputEvent::KeyDown ? *real : inputOf(key))) return true;
        }
        return QWidget::event(event);
    }
    // Menus open there when the keyboard asks for one.
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override {
        if (query != Qt::ImCursorRectangle) return QWidget::inputMethodQuery(query);
        return menuPlace ? QRectF(call(menuPlace), QSizeF(1, 1)) : served();
    }

   private:
    // The frame of the control that it stands behind.
    QRectF served() const {
        // Climbs past elements that hold nothing but the catcher to the first with two children,
        // which holds the control too. `-pos()` makes the frame relative to this widget.
        const auto* host = dynamic_cast<const Host*>(parentWidget());
        const Element* at = host ? host->elementOf(this) : nullptr;
        while (at && at->children.size() < 2) at = at->parent;
        return at ? at->frameInWindow().translated(-pos()) : QRectF(rect());
    }

    std::function<bool(const InputEvent&)> onKey;
    std::function<void(bool)> onFocusChange;
    Action onSelectAll;
    std::function<QPointF()> menuPlace;
    FocusWishes wishes;
    // Looks up `onFocusChange` when the news comes, so it calls the handler of the latest update.
    KeyboardNews news{*this, [this](bool has) { if (onFocusChange) call(onFocusChange, has); }};
};

}  // namespace

void ListFocus::take() const {
    // The cast relies on the pointer having been set by `Catcher::update`.
    if (auto* catcher = share()->data()) static_cast<Catcher*>(catcher)->take();
}

View KeyCatcher::body() {
    // The name is given only when the widget is made; a later change of `name` doesn't reach it.
    auto make = [name = name] {
        auto* catcher = new Catcher;
        catcher->setObjectName(name);
        return catcher;
    };
    return Hosted<Catcher>(make, [this](Catcher& catcher) { catcher.update(*this); }).frame({1, 1});
}

std::optional<QString> focusedList(const Window* window) {
    auto* catcher = dynamic_cast<Catcher*>(focusedView(window));
    return catcher && !hasUnasked(*catcher) ? std::optional(catcher->objectName()) : std::nullopt;
}

bool keepsKeyboard(const QWidget& view) {
    const QWidget* around = view.parentWidget();
    while (around && !dynamic_cast<const Host*>(around)) around = around->parentWidget();
    return around ? static_cast<const Host*>(around)->keepsKeyboard(view) : focusInside(&view);
}

// A direct child of a host waits until that host has laid out its views. Any other goes through
// the main queue, where the QPointer drops the call if the view has gone.
void afterTurn(QWidget& view, const Action& take) {
    if (auto* host = dynamic_cast<Host*>(view.parentWidget())) return host->afterTurn(view, take);
    onMain([view = QPointer(&view), take] { if (view) take(); });
}

Home homeOf(const QWidget& widget) {
    auto* catcher = dynamic_cast<const Catcher*>(&widget);
    return catcher ? catcher->home : Home::None;
}

bool isMessage(const QWidget& widget) {
    auto* catcher = dynamic_cast<const Catcher*>(&widget);
    return catcher && catcher->isMessage;
}

bool hasUnasked(const QWidget& view) { return view.property(qorv::hasItUnasked).toBool(); }

void takeUnasked(QWidget& view) {
    view.setFocus(Qt::TabFocusReason);             // as Tab does it: an edited text is only read until somebody goes on with it
    giveFocus(&view);
    // One watcher serves all views, as its filter works on the view it is handed. Installing it
    // twice on one view doesn't make it run twice.
    static Unasked watch;
    view.installEventFilter(&watch);
    view.setProperty(qorv::hasItUnasked, true);
}

}  // namespace view
}  // namespace qorv
