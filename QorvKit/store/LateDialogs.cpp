/*
 * Takes each request for a dialog and answers it from keys already typed, opens it, or puts it in
 * a list that waits. `present` fills in the errand's place, cancels waiting reports that the new
 * one outdates, and ends in `show`, `keep` or a direct answer. `shown` describes the dialog opened
 * last and `waiting` holds the others; a request moves between them through `take` and
 * `waitAgain`. Two listeners drive the rest: when a dialog closes, the next one that need not wait
 * opens, and when the selection moves, the open one makes room.
 */
#include "store/LateDialogs.h"

#include "model/Project.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/CommandKeys.h"
#include "store/GoneOn.h"
#include "store/Groups.h"
#include "view/access.h"

namespace qorv {

constexpr double tooSoonToRead = 0.25;             // seconds

// Both listeners get the value from before the write. A write that leaves the selection as it was
// is ignored, and `selectionMoved` gets null when nothing was selected or the store no longer
// finds that project.
LateDialogs::LateDialogs(AppStore& store)
    : store(store),
      closing(store.popup.onWrite([this](const auto& before) {
          if (before == Popup::dialog && !isOpen()) openWhatIsWanted();
      })),
      selecting(store.selectedProjectID.onWrite([this](const auto& before) {
          if (before != this->store.selectedProjectID.peek()) selectionMoved(before ? this->store.project(*before) : nullptr);
      })) {}

// An earlier report about the same matter. Who has given a dialog a tag takes it back himself.
static bool isOlder(const Errand& errand, const Errand& now, const DialogRequest& request) {
    // The same errand may report several times without making its own dialogs old; only another
    // errand about the same matter does that.
    return errand.matter == now.matter && !errand.isSameAs(now) && !request.tag;
}

static void tellCancelled(const DialogRequest& request) {
    if (request.onCancel) request.onCancel();
}

// Whether a new report with this title makes an earlier dialog untrue.
static bool isOutdated(const Errand& errand, const DialogRequest& request, const Errand& now, const QString& title) {
    // When the new matter names no work, matching matters prove too little, so the titles must
    // agree as well.
    return (!now.matter.work.isEmpty() || request.title == title) && isOlder(errand, now, request);
}

// Both halves are needed: `cancelOpen` empties the request while the popup is still set, and from
// then on no dialog counts as open.
bool LateDialogs::isOpen() const { return store.popup.peek() == Popup::dialog && store.dialog.peek(); }

// ---------------------------------------------------------------------------------------------------- Where it belongs

// The repository that a dialog is about. Actions name it (`Activity::errand`); else it is the one that was selected when the user
// asked.
QString LateDialogs::placeOf(const Errand& errand) const {
    if (!errand.matter.place.isEmpty()) return errand.matter.place;
    if (const auto group = Groups::activeGroup(store)) return *group;        // whichever of its repositories is selected
    // `left` is in order of time, so the first repository left after the question was the one
    // selected when it was asked. With A left at 8, B at 12 and C at 15, an errand asked at 10
    // belongs to B.
    const auto next = std::ranges::find_if(left, [&](const Left& each) { return each.at > errand.askedAt(); });
    if (next != left.end()) return next->place;
    return store.selectedProject() ? store.selectedProject()->url.projectKey() : QString();
}

std::optional<QString> LateDialogs::elsewhere(const Errand& errand) const {
    // The errand that brought the user to this repository needs no hint about another place.
    if (selectedBy && selectedBy->isSameAs(errand)) return {};
    for (const auto& project : *store.projects) {
        if (project->url.projectKey() != errand.matter.place) continue;
        return project.get() == store.selectedProject() ? std::nullopt : std::optional(*project->name);
    }
    // No listed project has this place, so there is no name to show.
    return {};
}

const LateDialogs::Waiting* LateDialogs::firstOf(const Project& project) const {
    const auto placeOfOne = [](const Waiting& late) { return late.errand.matter.place; };
    const auto found = std::ranges::find(*waiting, project.url.projectKey(), placeOfOne);
    return found == waiting->end() ? nullptr : &*found;
}

QString LateDialogs::withPlace(const Errand& errand, const QString& text) const {
    const auto name = store.selectedProject() ? elsewhere(errand) : std::nullopt;
    return name ? fill(say("%1: %2", "%1：%2"), *name, text) : text;
}

QString LateDialogs::titleOf(const Waiting& late) const { return withPlace(late.errand, late.request.title); }

// ---------------------------------------------------------------------------------------------------- Opening

void LateDialogs::present(DialogRequest request) {
    Errand errand = Errand::current();
    // The place is part of the matter, so it has to be filled in before `outdate` compares matters
    // and before the errand is stored.
    errand.matter.place = placeOf(errand);
    outdate(errand, request.title);
    auto keys = AwaitedDialog::keysOf(store, errand, request.input.has_value());
    // The user has already called it off with the keys pressed while waiting, so the dialog is
    // cancelled without being opened.
    if (keys && keys->isCancelled()) return tellCancelled(request);
    const auto text = keys && request.input ? keys->answer(*request.input) : std::nullopt;
    if (text) {
        // The callbacks may let go of the store; this reference keeps it alive until they have
        // returned.
        const auto kept = store.shared_from_this();
        if (const auto answer = request.answer(text)) return request.onConfirm(*answer);
        // The typed text was not accepted. It goes into the field, wholly selected, and the keys
        // are dropped so that they are not used a second time. Since `text` is set, the dialog
        // then no longer counts as prompt.
        request.input->text = *text;
        request.input->selection = {text->size(), 0};
        keys.reset();
    }
    // A question that comes at once was asked for by the last key. A failure was not, however fast it comes, and an answer that
    // cannot be accepted comes as one.
    const bool isEarly = seconds() - errand.askedAt() < tooSoonToRead;
    // A question with a cancel button, asked at 10.0 and here at 10.2, is prompt; at 10.3 it comes
    // by itself, unless keys for its field were collected. A failure without a cancel button comes
    // by itself even at 10.2.
    const bool isPrompt = (keys && request.input) || (!text && request.cancelTitle && isEarly);
    // Has to be worked out before the next statement, which moves the request away.
    const bool comesByItself = !isPrompt && !isUpdate(request);
    Waiting next{++lastID, std::move(request), std::move(errand), std::move(keys), comesByItself};
    if (!mustWait(next)) return show(std::move(next));
    // The open dialog already says the same about the same matter, so the second one is cancelled
    // instead of joining the list.
    const bool isAskedTwice = isOpen() && store.dialog.peek()->title == next.request.title &&
                              isOlder(shown->errand, next.errand, next.request);
    if (!isAskedTwice) return keep(std::move(next));
    tellCancelled(next.request);
}

// The new dialog replaces the open one, as a second password question does. What is typed next is meant for it, and never for the
// view behind.
bool LateDialogs::isUpdate(const DialogRequest& next) const {
    return isOpen() && next.tag && store.dialog.peek()->tag == next.tag;
}

bool LateDialogs::mustWait(const Waiting& next) const {
    if (isUpdate(next.request)) return false;
    if (hasGoneOn(store, next.errand)) return true;
    // If the open dialog came at 20, one asked for at 18 waits, while one asked for at 21 was
    // wanted with that dialog in view and may replace it.
    return isOpen() && shown && next.errand.askedAt() < shown->openedAt;
}

void LateDialogs::show(Waiting next) {
    // Keys that come before its field is built, in the next frame, are kept for it.
    if (next.request.input && !next.keys) next.keys = AwaitedDialog::withField(store, Errand());
    // Keys without a field mean that the user is still waiting for this question. Fields are left
    // out because the line above gives them keys in any case.
    const bool isAwaited = next.keys && !next.request.input;
    const bool updates = isUpdate(next.request);
    // An update replaces the old request without running its cancel action. Any other dialog is
    // cancelled if it is outdated, or else makes room through `leave`. This comes before `shown`
    // is overwritten, as `waitAgain` still reads the old id and errand from it.
    if (isOpen() && !updates) {
        const bool isOver = shown && isOutdated(shown->errand, *store.dialog.peek(), next.errand, next.request.title);
        isOver ? cancelOpen() : leave();
    }
    next.request.repository = elsewhere(next.errand);
    shown = {next.id, next.errand, next.byItself, seconds(), seconds(), isAwaited};
    // The request is set before the popup is written, so the closing listener finds a dialog open
    // and does not fetch another one.
    store.dialog.set(std::move(next.request));
    store.showPopup(Popup::dialog);
    store.dialogFocusToken.set(FocusToken::next());
    // Watchers of the dialog before must not act on this one.
    pressed = activated = {};
    firstKey.reset();
    // Returns false so that the key still reaches the dialog; it is only noted, for
    // `isBeingAnswered`.
    anyKey = std::make_unique<EventMonitor>(InputEvent::KeyDown, [this](const InputEvent& key) {
        if (shown && key.window == store.window) shown->hasKeys = true;
        return false;
    });
    if (!store.window) return;
    // With a field, letters belong in it. Without one, the first letter typed may send the dialog
    // back to the list.
    if (!store.dialog.peek()->input && !updates)
        firstKey = std::make_unique<EventMonitor>(InputEvent::KeyDown,
                                                  [this](const InputEvent& key) { return stepBackFrom(key); });
    if (!next.byItself) return;
    // While somebody waits for the question, early presses are left to `stepBackFrom`, which drops
    // answer keys.
    if (!isAwaited) pressed = store.window->pressed.listen([this] { pressedTooSoon(); });
    // The click that brings the window forward was meant for the window, not for the dialog.
    activated = store.window->active.onWrite([this](bool) { shown->seenAt = seconds(); });
}

void LateDialogs::openWhatIsWanted() {
    // Runs later, so another popup may have opened by then. With none open, `mustWait` comes down
    // to whether the user has gone on.
    onMain(weakly(store.shared_from_this(), [this] {
        if (store.popup.peek()) return;
        const auto next = std::ranges::find_if(waiting.peek(), [this](const Waiting& late) { return !mustWait(late); });
        if (next == waiting.peek().end()) return;
        Waiting late = *take(next->id);
        late.byItself = true;
        show(std::move(late));
    }));
}

// ---------------------------------------------------------------------------------------------------- Waiting

void LateDialogs::keep(Waiting late) {
    const QString keys = CommandKeys::shortcutLabel(store, "view.openWaiting");
    const QString how = keys.isEmpty() ? say("waits at the foot of the window", "在窗口底部等待")
                                       : fill(say("%1 opens it", "按 %1 打开"), keys);
    view::announce(store.window, titleOf(late) + say(", ", "，") + how);
    // Has to read `late` before it is moved into the list below.
    followWhetherOver(late);
    waiting.modify([&](auto& all) { all.append(std::move(late)); });
}

void LateDialogs::followWhetherOver(const Waiting& late) {
    if (!late.request.isOver) return;
    spawn(store.weak_from_this(), [this, id = late.id, isOver = late.request.isOver]() -> Task<> {
        // Also ends when the dialog has left the list, be it opened, cancelled or withdrawn;
        // `cancel` then finds nothing to do. If it waits again, `keep` starts a new watch.
        co_await until([&] { return isOver() || std::ranges::find(*waiting, id, &Waiting::id) == waiting->end(); });
        cancel(id);
    });
}

std::optional<LateDialogs::Waiting> LateDialogs::take(int id) {
    const auto& all = waiting.peek();
    const auto found = std::ranges::find(all, id, &Waiting::id);
    if (found == all.end()) return {};
    // Copied first, because `found` points into the list that is changed next.
    const Waiting late = *found;
    waiting.modify([id](auto& rest) { rest.removeIf([id](const Waiting& each) { return each.id == id; }); });
    return late;
}

void LateDialogs::open(int id) {
    auto late = take(id);
    if (!late) return;
    late->errand.renew();
    show(std::move(*late));
    // The user has just asked for it, so neither an early press nor a letter may send it back to
    // the list.
    pressed = {};
    firstKey.reset();
}

void LateDialogs::openNext() {
    if (!waiting.peek().isEmpty()) open(waiting.peek().first().id);
}

bool LateDialogs::openRefusal(int since) {
    // A dialog without a cancel button counts as a failure. If `latest()` gave 7 before an action,
    // a failure with id 8 is found, but a question with id 8 is not. One that is open already
    // needs no opening.
    if (isOpen() && shown && shown->id > since && !store.dialog.peek()->cancelTitle) return true;
    const auto isNew = [since](const Waiting& late) { return late.id > since && !late.request.cancelTitle; };
    const auto told = std::ranges::find_if(waiting.peek(), isNew);
    if (told == waiting.peek().end()) return false;
    open(told->id);
    return true;
}

void LateDialogs::cancel(int id) {
    if (const auto late = take(id)) tellCancelled(late->request);
}

void LateDialogs::outdate(const Errand& now, const QString& title) {
    // The ids are gathered first, since `cancel` changes the list and runs actions that may change
    // it too.
    QList<int> old;
    for (const Waiting& late : waiting.peek())
        if (isOutdated(late.errand, late.request, now, title)) old.append(late.id);
    for (int id : old) cancel(id);
}

void LateDialogs::withdraw(const QString& tag) {
    waiting.modify([&](auto& all) { all.removeIf([&](const Waiting& late) { return late.request.tag == tag; }); });
    if (!isOpen() || store.dialog.peek()->tag != tag) return;
    store.dialog.set({});
    store.closePopup(false);
}

// ---------------------------------------------------------------------------------------------------- The open one

Errand LateDialogs::answered() const {
    // `shown` stays set after its dialog has closed, so the errand can still be renewed then. That
    // is also why other methods ask `isOpen` as well.
    if (!shown) return Errand::current();
    shown->errand.renew();
    return shown->errand;
}

bool LateDialogs::isBeingAnswered() const {
    return isOpen() && shown && shown->hasKeys;
}

bool LateDialogs::canBeRead() const { return !isOpen() || !shown->byItself || seconds() - shown->seenAt > tooSoonToRead; }

void LateDialogs::leave() {
    if (!isOpen()) return;
    // One that came by itself counts as unread however long it has stood there. Only a question
    // waits again; a failure without a cancel button is cancelled.
    const bool isUnread = shown && (shown->byItself || seconds() - shown->seenAt < tooSoonToRead);
    if (isUnread && store.dialog.peek()->cancelTitle) return waitAgain();
    cancelOpen();
}

void LateDialogs::cancelOpen() {
    const auto kept = store.shared_from_this();
    // Copied out before the request is emptied, and run afterwards, so that the action no longer
    // finds this dialog open. The popup itself is left to the caller.
    const Action cancel = store.dialog.peek()->onCancel;
    store.dialog.set({});
    if (cancel) cancel();
}

void LateDialogs::waitAgain() {
    // Keeps its id, so comparisons with `latest()` still hold, but not its keys.
    Waiting late{shown->id, *store.dialog.peek(), shown->errand, {}, true};
    store.dialog.set({});
    keep(std::move(late));
}

void LateDialogs::pressedTooSoon() {
    // This runs inside the listener held by `pressed`; `guard` keeps that alive until the return.
    // Only the first press is looked at, early or not.
    const auto guard = std::exchange(pressed, {});
    if (canBeRead()) return;
    waitAgain();
    store.closePopup(true);
}

bool LateDialogs::stepBackFrom(const InputEvent& key) {
    if (key.window != store.window) return false;
    // `firstKey` stays in place here, so further answer keys in the same quarter of a second are
    // dropped too.
    if (shown && shown->isAwaited && !canBeRead() && AwaitedDialog::isAnswer(key)) return true;
    // From here on one key decides. The monitor that is calling is kept until the function
    // returns.
    const auto once = std::move(firstKey);
    // Shift alone still makes a letter, as in Shift+A; with Control or another modifier the key is
    // a command and leaves the dialog open.
    const bool types = !key.text.isEmpty() && !(key.mods & ~Mods(Mod::Shift));
    // A dialog that the user has asked for is seen after two seconds, even if he has typed on at first.
    const bool isSeen = shown && !shown->byItself && seconds() - shown->openedAt > 2;
    if (!types || isSeen || !isOpen()) return false;
    waitAgain();
    store.closePopup(true);
    return false;
}

// A command such as "Next Project" works behind a dialog. The question is about the repository before, so it closes: nobody
// should answer it while he looks at another one.
void LateDialogs::selectionMoved(const Project* from) {
    // Noted before the early return below, since `elsewhere` needs it even when no dialog is open.
    selectedBy = Errand::current();
    if (from) left.append({seconds(), from->url.projectKey()});
    if (left.size() > 20) left.removeFirst();
    // A selection that moves without a press in the window since the dialog opened leaves the
    // dialog where it is.
    if (!isOpen() || !store.window || store.window->pressedAt < shown->openedAt) return;
    leave();
    store.closePopup(from != nullptr);             // else it has gone by itself, as a deleted folder
}

void LateDialogs::windowGone() {
    QList<Action> tell;
    // Answers whether the request has such an action and collects it on the way, so it is asked
    // once for each request. Those without one stay.
    const auto moves = [&](const DialogRequest& request) {
        if (request.onWindowGone) tell.append(request.onWindowGone);
        return bool(request.onWindowGone);
    };
    waiting.modify([&](auto& all) { all.removeIf([&](const Waiting& late) { return moves(late.request); }); });
    if (isOpen() && moves(*store.dialog.peek())) {
        store.dialog.set({});
        store.closePopup(true);
    }
    // Run last, when the list and the popup are settled, because an action may present a new
    // dialog.
    for (const Action& each : tell) each();
}

}  // namespace qorv
