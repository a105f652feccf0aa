#include "model/TypedText.h"

#include "canvas/CodeScrollContainer.h"
#include "model/RepositoryWork.h"
#include "model/TextFile.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr double saveDelay = 1, longestDelay = 10;         // seconds after the last key, and after the first
constexpr double longestHalf = 3;                          // seconds that a program may take for its text
constexpr double longestLoading = 15;                      // of a file for which somebody has typed

}  // namespace

TypedText::TypedText(ViewerModel& viewer) : viewer(viewer) {
    activityListener = appActivityChanged().listen([this] {
        if (!appActive()) userLeft();
    });
    // What Git stashes for this program on a host is not meant to come back at once.
    stilledListener = RepositoryWork::stilled().listen([this](const RepositoryWork& still) {
        if (!still.isStillForUs()) return;
        const auto isIts = [&](const Location& root) { return RepositoryWork::of(root).get() == &still; };
        for (const auto& text : UnsavedTexts::all().left) text->hasGitWorked |= isIts(text->root);
        if (session) session->hasGitWorked |= isIts(session->root);
    });
    movedListener = RepositoryWork::moved().listen([this](const RepositoryWork& moved) { catchUp(moved); });
    closedListener = closed().listen([this](TypedText& other) {
        if (!this->viewer.weak_from_this().expired()) goOnFor(other);          // else it is closing, too
    });
}

// What the window leaves behind belongs to the others.
TypedText::~TypedText() {
    QList<Text> rest = sent.peek() + pursued;
    if (session) session->goOnUnseen();
    if (session && session->isDirty()) rest.append(session);
    else if (session && session->hasEdits) lookedAfter.append(session);
    for (const auto& text : rest) UnsavedTexts::all().leave(text);
    closedListener = {};
    closed().post(*this);
}

// Git works in the repository, and the files are not what the user has. A hook that finds them changed refuses the commit, and
// what it has put aside comes back over a text that was saved meanwhile.
bool TypedText::mustWait(const EditorSession& session) { return RepositoryWork::of(session.root)->isStill(); }

// ---------------------------------------------------------------------------------------------------- The text being typed

// Whoever changed it: typed in one of the views, undone, or written by another program.
void TypedText::textChanged(const QList<EditorSession::Outcome>& outcomes) {
    if (session->marked) return;                   // half a word is no edit yet
    updateDirty();
    if (outcomes.isEmpty()) return;
    lastChange = seconds();
    if (viewer.showsConflicts() && !session->undoStack.isEmpty()) session->undoStack.last().isInConflict = true;
    if (session->isDirty()) TextFile::of(session->root, session->path)->noteTyping();
    saveSoon();
    saveWhenWindowIsLeft();
}

// A menu or the list of an input method takes no window's keyboard.
void TypedText::saveWhenWindowIsLeft() {
    windowLeft.track([this] {
        const Window* window = viewer.container ? windowOf(viewer.container) : nullptr;
        return window && window->key.get();
    });
}

bool TypedText::isGoingOn() const {
    const bool isPause = appActive() && viewer.isBeingEdited() && seconds() - lastChange < longestPause;
    return session && !session->hasGitWorked && (session->isDirty() || isPause);
}

void TypedText::updateDirty() {
    isDirty.set(session && session->isDirty());
    if (session) noteState(session);
}

bool TypedText::isInDoubt(const EditorSession& text) { return TextFile::of(text.root, text.path)->mayComeBack.has_value(); }

void TypedText::noteState(const Text& text) const {
    const bool isSafe = !text->isDirty() && !sent.peek().contains(text) && !isInDoubt(*text);
    isSafe ? UnsavedTexts::all().settle(text) : UnsavedTexts::all().keep(text);
}

// Whoever types without a pause is saved now and then too: no power cut should cost minutes.
void TypedText::saveSoon() {
    if (!saveTimer.running()) firstUnsaved = seconds();
    const double rest = std::clamp(firstUnsaved + longestDelay - seconds(), 0.0, saveDelay);
    saveIn(std::chrono::milliseconds(qRound(rest * 1000)));
}

void TypedText::saveIn(std::chrono::milliseconds pause) {
    saveTimer = after(pause, [this] {
        if (!session || !session->isDirty()) return;
        session->marked ? saveSoon() : saveUnasked();      // half a word of Chinese is not to be written
    });
}

TextState TypedText::save() {
    if (!session) return TextState::saved;
    viewer.finishComposition();
    if (!session->isDirty()) return TextState::saved;
    if (mustWait(*session)) return TextState::waits;
    spawn(viewer.weak_from_this(), [this, text = session, way = onItsWay(session)]() mutable -> Task<> {
        if (co_await meet(text, Asked::Yes, std::move(way)) == Outcome::Again) bringTogether(text);
    });
    return TextState::onItsWay;
}

void TypedText::saveUnasked() {
    if (!session) return;
    viewer.finishComposition();
    saveTimer.stop();
    if (session->isDirty() && !mustWait(*session)) bringTogether(session);
}

// His sentence has ended too: a stash is now his own, and no longer one that a script makes for a moment beside him.
void TypedText::userLeft() {
    lastChange = 0;
    TextFile::noteLeaving();
    saveUnasked();
}

Task<bool> TypedText::saveAndWait(QList<Location> repositories) {
    const auto isMeant = [&](const Location& root) { return repositories.isEmpty() || repositories.contains(root); };
    const auto isOnItsWay = [&] {
        return std::ranges::any_of(*sent, isMeant, [](const auto& text) { return text->root; });
    };
    const auto refused = [&] {
        int count = 0;
        for (const auto& [root, times] : refusals.asKeyValueRange()) count += isMeant(root) ? times : 0;
        return count;
    };
    for (const double limit = seconds() + longestLoading; viewer.awaitsTyped(repositories) && seconds() < limit;)
        co_await sleepFor(20ms);
    const int refusedBefore = refused();
    viewer.finishComposition();
    if (const auto text = session; text && isMeant(text->root)) {
        for (const double limit = seconds() + longestHalf; text->isDirty();) {
            const Outcome outcome = co_await meet(text, Asked::Yes, onItsWay(text));
            if (outcome == Outcome::Refused) co_return false;
            if (outcome == Outcome::Again && !text->isDirty()) bringTogether(text);    // a Git may still write over it
            if (outcome != Outcome::Again || !text->isDirty()) break;
            if (seconds() > limit) co_return false;        // the user has heard why
            co_await sleepFor(50ms);
        }
    } else {
        save();
    }
    co_await until([&] { return !isOnItsWay(); });
    co_return refused() == refusedBefore;
}

void TypedText::tellGone() const { viewer.toast(say("Not saved: the file is gone", "没有保存：文件已经不在了")); }

}  // namespace qorv
