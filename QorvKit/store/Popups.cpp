#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "platform/input/clipboard.h"
#include "platform/text/language.h"
#include "platform/windows/focus.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "store/Regions.h"
#include "store/Undo.h"
#include "store/graph/GitGraphModel.h"
#include "store/terminals/TerminalManager.h"
#include "view/access.h"
#include "view/focus.h"
#include "view/host.h"

namespace qorv {

using namespace std::chrono_literals;

// ---------------------------------------------------------------------------------------------------- Toasts

constexpr auto longToast = 6000ms;                 // time to press its button

void AppStore::showToast(const QString& text, std::optional<ToastAction> action) {
    const Errand errand = Errand::current();
    lateDialogs->outdate(errand);
    const QString message = lateDialogs->withPlace(errand, text);
    toastMustBeRead ? void(nextToast = {message, std::move(action)}) : putUpToast(message, std::move(action));
}

void AppStore::putUpToast(const QString& message, std::optional<ToastAction> action) {
    auto delay = action ? longToast : 2600ms;
    toastAction.set(std::move(action));
    view::animate(regionMotion, [&] { toast.set(message); });
    toastTimer = after(delay, [this] { hideToast(0.25); });
    const auto& button = toastAction.peek();
    const QString keys = button && button->undoes && !button->undoesCommit ? Undo::undoKeys(*this) : QString();
    view::announce(window, QStringList({message, button ? button->title : QString(), keys}).join(' ').trimmed());
}

// For what has to be read, such as that typed words are no longer shown. Messages that come right after it, such as the report of
// the commit that led to it, wait until it has gone.
void AppStore::showWarning(const QString& message) {
    toastMustBeRead = false;
    showToast(message);
    toastMustBeRead = true;
}

void AppStore::dismissToast() {
    toastTimer.stop();
    hideToast(0.2);
}

void AppStore::holdToast(bool holds) {
    if (holds) toastTimer.stop();
    else if (toast.peek()) toastTimer = after(longToast, [this] { hideToast(0.25); });
}

void AppStore::takeToastAction() {
    const auto action = toastAction.peek();
    if (!action) return;
    const auto kept = shared_from_this();
    dismissToast();                                // first: the action may show the next one
    action->handler();
}

void AppStore::hideToast(double seconds) {
    view::animate({.spring = false, .seconds = seconds}, [&] { toast.set({}); });
    toastAction.set({});
    toastMustBeRead = false;
    if (const auto next = std::exchange(nextToast, {})) putUpToast(next->first, next->second);
}

void AppStore::copyToPasteboard(const QString& text) {
    copyText(text);
    showToast(say("Copied", "已复制"));
}

// ---------------------------------------------------------------------------------------------------- Popups

// Fades in and out. One popup takes the place of another at once.
static void put(std::optional<Popup> next, Observed<std::optional<Popup>>& popup) {
    if (next.has_value() == popup.peek().has_value()) return popup.set(next);
    view::animate({.spring = false, .seconds = 0.1}, [&] { popup.set(next); });
}

// Closes all popups when the keyboard goes to a view behind them, as the command "Terminal" makes it. Else somebody would type
// into a view that is covered, below a question that he has left.
void AppStore::followKeyboard() {
    if (!window) return;
    const auto isInside = [this](const QWidget* view) {
        const auto* host = window ? dynamic_cast<view::Host*>(window->content()) : nullptr;
        return host && view ? host->isInCard(*view) : std::nullopt;
    };
    keyboard = window->focusChanged.listen([=, this, wasInside = std::make_shared<bool>(false)](const QWidget* now) {
        if (isInside(now) == true) *wasInside = true;
        onMain(weakly(shared_from_this(), [=, this] {
            if (isInside(focusedView(window)) != false || !*wasInside || !popup.peek()) return;
            lateDialogs->leave();
            while (popup.peek()) closePopup(false);        // the graph below a dialog, too
        }));
    });
}

void AppStore::showPopup(Popup next) {
    if (!popup.peek()) responderBeforePopup = focusedView(window);
    followKeyboard();
    if (next != Popup::dialog) lateDialogs->leave();

    // A dialog may lie above the graph; anything else takes the graph's place.
    if (next != Popup::dialog) {
        graphUnderDialog.set(false);
    } else if (popup.peek() == Popup::gitGraph) {
        graphUnderDialog.set(true);
    }
    if (popup.peek() == Popup::gitGraph && next != Popup::gitGraph && next != Popup::dialog) gitGraph->reset();
    put(next, popup);
}

void AppStore::closePopup(bool restoreFocus) {
    if (!popup.peek()) return;
    const auto kept = shared_from_this();
    bool backToGraph = popup.peek() == Popup::dialog && graphUnderDialog.peek();
    Action cancel = popup.peek() == Popup::dialog && dialog.peek() ? dialog.peek()->onCancel : Action();
    if (popup.peek() == Popup::gitGraph) gitGraph->reset();
    graphUnderDialog.set(false);
    dialog.set({});
    put(backToGraph ? std::optional(Popup::gitGraph) : std::nullopt, popup);

    if (restoreFocus) backToGraph ? gitGraph->focusGraph() : restoreResponder();
    if (!cancel) return;
    const ErrandScope whose(lateDialogs->answered());
    cancel();                                      // last, since it may open the next dialog
}

void AppStore::restoreResponder() {
    if (responderBeforePopup && responderBeforePopup->window() == window && responderBeforePopup->isVisible()) {
        giveFocus(responderBeforePopup);
    } else {
        Regions::focusFirstVisibleRegion(*this);
    }
}

// ---------------------------------------------------------------------------------------------------- The keyboard

// A terminal that fills the window makes room for what is wanted.
void AppStore::focusList() {
    terminals->isMaximized.set(false);
    if (!listVisible.peek()) view::animate(regionMotion, [this] { listVisible.set(true); });
    listFocusToken.set(FocusToken::next());
}

void AppStore::focusTree() {
    terminals->isMaximized.set(false);
    if (!sidebarVisible.peek()) view::animate(regionMotion, [this] { sidebarVisible.set(true); });
    if (auto* project = selectedProject()) project->files.reload();
    treeFocusToken.set(FocusToken::next());
}

std::optional<QString> AppStore::focusedListID() const { return view::focusedList(window); }

}  // namespace qorv
