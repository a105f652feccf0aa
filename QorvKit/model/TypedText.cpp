#include "model/TypedText.h"

#include "canvas/CodeScrollContainer.h"
#include "git/comparing/SideBytes.h"
#include "model/KnownSince.h"
#include "model/LatelyTyped.h"
#include "model/RepositoryWork.h"
#include "model/TextWrite.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/tasks/until.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"
#include "remote/LostAnswers.h"

#include <algorithm>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr double saveDelay = 1, longestDelay = 10;         // seconds after the last key, and after the first
constexpr double longestHalf = 3;                          // seconds that a program may take for its text
constexpr double longestWrite = 10;                        // seconds that a program may take before nobody waits for it any more
constexpr double longestLoading = 15;                      // of a file for which somebody has typed

}  // namespace

TypedText::TypedText(ViewerModel& viewer) : viewer(viewer) {
    activityListener = appActivityChanged().listen([this] {
        if (!appActive()) userLeft();
    });
    // A worker that has much to do might else write in the midst of Git's work, which would take the text back.
    stilledListener = RepositoryWork::stilled().listen([this](const RepositoryWork& still) {
        const auto isIts = [&](const Location& root) { return RepositoryWork::of(root).get() == &still; };
        const auto isThere = [&](const auto& text) { return isIts(text->root); };
        for (const auto& text : UnsavedTexts::all().left) text->hasGitWorked |= isThere(text) && still.isStillForUs();
        if (still.isStillForUs()) LatelyTyped::forget(isIts);
        if (!session || !isThere(session)) return;
        if (writing) finishWriting(longWait);
        session->hasGitWorked |= still.isStillForUs();
    });
    movedListener = RepositoryWork::moved().listen([this](const RepositoryWork& moved) { catchUp(moved); });
}

// What the window leaves behind belongs to the others.
TypedText::~TypedText() {
    QList<std::shared_ptr<EditorSession>> rest = sent.peek() + besideGit;
    for (const auto& text : sent.peek()) text->revertToConfirmed();
    for (const auto& text : besideGit) text->mayBeSetBack();
    if (session && session->isDirty()) rest.append(session);
    for (const auto& text : rest) UnsavedTexts::all().leave(text);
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

void TypedText::noteState(const std::shared_ptr<EditorSession>& text) const {
    const bool isSafe = !text->isDirty() && !sent.peek().contains(text) && !besideGit.contains(text);
    isSafe ? UnsavedTexts::all().settle(text) : UnsavedTexts::all().keep(text);
}

// Whoever types without a pause is saved now and then too: no power cut should cost minutes.
void TypedText::saveSoon() {
    if (!saveTimer.running()) firstUnsaved = seconds();
    const double rest = std::clamp(firstUnsaved + longestDelay - seconds(), 0.0, saveDelay);
    saveTimer = after(std::chrono::milliseconds(qRound(rest * 1000)), [this] { saveInBackground(); });
}

TextState TypedText::save() {
    TextState state = saveWithin(longWait);
    if (state == TextState::refused && beforeStash) {      // who asks wants in the file what he sees
        stashed = std::exchange(session->disk, FileDigest::of(*beforeStash, false));
        KnownSince::forget(session->root.child(session->path));
        state = saveWithin(longWait);
    }
    isAskedOfHost = state == TextState::onItsWay;
    if (state == TextState::onItsWay && !session->root.isRemote()) {
        viewer.toast(writing && writing->asksGit() ? say("Not saved yet: Git doesn't answer", "还没有保存：Git 没有响应")
                                                   : say("Not saved yet: the disk doesn't answer", "还没有保存：磁盘没有响应"));
        return TextState::refused;
    }
    if (state == TextState::refused && meetsHalfAText)
        viewer.toast(say("Not saved yet: another program is still writing this file", "还没有保存：其他程序还在写这个文件"));
    return state;
}

TextState TypedText::saveUnasked() { return saveWithin(shortWait); }

// His sentence has ended too: a stash is now his own, and no longer one that a script makes for a moment beside him.
void TypedText::userLeft() {
    lastChange = 0;
    saveUnasked();
}

void TypedText::fileIsThere() {
    if (std::exchange(isFileAway, false)) saveUnasked();
}

TextState TypedText::saveWithin(std::chrono::milliseconds patience) {
    meetsHalfAText = false;
    beforeStash.reset();
    if (!session) return TextState::saved;
    viewer.finishComposition();
    saveTimer.stop();
    if (mustWait(*session)) return session->isDirty() ? TextState::waits : TextState::saved;
    session->waitsForHost = false;                 // whoever asks is to hear of it once more
    if (writing) {                                 // an older text, on its way already
        const int version = writing->version;
        const Written written = finishWriting(patience);
        if (written == Written::Late) return TextState::onItsWay;
        if (written == Written::No && (!session || !session->isDirty() || session->version == version))
            return TextState::refused;
    }
    if (session->isDirty() && isLate(*session)) {          // from before the file was left and opened again
        saveSoon();
        return TextState::onItsWay;
    }
    for (int tries = 0; session->isDirty(); ++tries) {
        if (tries == mostTries) {
            viewer.toast(say("Not saved: another program keeps writing this file", "没有保存：其他程序一直在写这个文件"));
            return TextState::refused;
        }
        writing = newWrite();
        const Written written = finishWriting(patience);
        if (written == Written::Late) return TextState::onItsWay;
        if (written == Written::No) return TextState::refused;
        if (written == Written::Yes) break;
    }
    updateDirty();
    return sent.peek().contains(session) ? TextState::onItsWay : TextState::saved;
}

Task<bool> TypedText::saveAndWait(std::optional<Location> repository) {
    const auto isMeant = [&](const Location& root) { return !repository || root == *repository; };
    const auto isOnItsWay = [&] {
        return std::ranges::any_of(*sent, isMeant, [](const auto& text) { return text->root; });
    };
    const auto refused = [&] {
        int count = 0;
        for (const auto& [root, times] : refusals.asKeyValueRange()) count += isMeant(root) ? times : 0;
        return count;
    };
    for (const double limit = seconds() + longestLoading; viewer.awaitsTyped(repository) && seconds() < limit;)
        co_await sleepFor(20ms);
    for (const double limit = seconds() + longestHalf;;) {
        const bool isLast = seconds() > limit, isOther = session && !isMeant(session->root);
        const TextState state = isLast ? save() : saveUnasked();
        if (isOther || state != TextState::refused) {
            const int refusedBefore = refused();
            co_await until([&] { return !isOnItsWay(); });
            const bool hasMore = state == TextState::onItsWay && session && isMeant(session->root) && !session->root.isRemote() &&
                                 session->isDirty();
            if (hasMore && !isLast) continue;      // typed since the write began that was late
            if (refused() == refusedBefore) co_return true;
        }
        if (isLast || !meetsHalfAText) co_return false;    // the user has heard why
        co_await sleepFor(50ms);
    }
}

// Some programs keep a file open for writing for ever, such as a log.
std::shared_ptr<TextWrite> TypedText::newWrite() const {
    const bool isForEver = halfSince && seconds() - *halfSince > longestWrite;
    return std::make_shared<TextWrite>(*session, UnsavedTexts::all().copyOf(session),
                                       isForEver ? TextWrite::Writers::Ignored : TextWrite::Writers::Awaited);
}

// Somebody goes on typing: a worker saves the text as it is now.
void TypedText::saveInBackground() {
    if (!session || !session->isDirty() || mustWait(*session)) return;
    if (writing || session->marked || isLate(*session)) return saveSoon();     // half a word of Chinese is not to be written
    writing = newWrite();
    spawn(viewer.weak_from_this(), [this, write = writing]() -> Task<> {
        co_await background([write] { write->outcome(); });
        const bool isMine = write == writing;      // else somebody could not wait for the worker
        if (isMine && finishWriting({}) == Written::Joined) saveSoon();
        viewer.lookAtFile();                       // which nobody did while it was being written
    });
}

TypedText::Written TypedText::finishWriting(std::chrono::milliseconds patience) {
    if (!writing->endsWithin(writing->isLate ? 0ms : patience)) {
        awaitDisk(session, writing);
        return Written::Late;
    }
    const auto write = std::exchange(writing, nullptr);
    const auto& [canBeEncoded, digest, file, unstashed] = write->outcome();
    if (!canBeEncoded) {
        viewer.toast(say("Not saved: the text cannot be written in the file's encoding", "没有保存：内容无法用文件原来的编码写入"));
        return Written::No;
    }
    if (!file && digest.fingerprint == session->disk.fingerprint && !LostAnswers::areLeft(session->root.child(session->path))) {
        session->savedVersion = write->version;    // typed and taken back
        updateDirty();
        return Written::Yes;
    }
    if (file) return finishLocally(*write);
    send(session, *write);
    updateDirty();
    viewer.noteWritten();
    return Written::Yes;
}

TypedText::Written TypedText::finishLocally(TextWrite& write) {
    const files::InPlaceResult& result = *write.outcome().file;
    if (write.hasMetHalfAText() && !halfSince) halfSince = seconds();
    if (write.outcome().beforeStash && !session->hasGitWorked) {
        awaitStashed(result.state == files::InPlace::Changed ? write.outcome().beforeStash : std::nullopt);
        return Written::No;
    }
    switch (result.state) {
        case files::InPlace::Written:
            stashed.reset();
            markWritten(session, write);
            session->hasGitWorked = false;
            timesStashed = 0;
            halfSince.reset();
            updateDirty();
            viewer.noteWritten();                  // before anybody hears of it, or the next refresh would load the file again
            if (onFileWritten) onFileWritten(session->root);
            return Written::Yes;
        case files::InPlace::Changed: {
            // Not in the middle of a word, be it the other program's; the next save finds it too.
            meetsHalfAText = write.hasMetHalfAText();
            if (session->marked || mustWait(*session) || meetsHalfAText) {
                saveSoon();
                return Written::No;
            }
            if (stashed && stashed->bytes == result.onDisk) session->disk = *stashed;      // it has just come back
            const auto onDisk = result.info.size > write.limit
                                    ? SideBytes{SideBytes::State::tooLarge}
                                    : SideBytes{SideBytes::State::read, result.onDisk, result.info.size};
            const auto text = session;
            const FileDigest before = text->disk;
            if (!viewer.adoptOutsideChange(onDisk)) return Written::No;
            noteJoined(text, write, before);
            return Written::Joined;
        }
        case files::InPlace::Gone:
            isFileAway = true;
            viewer.noteGone();
            tellGone();
            return Written::No;
        case files::InPlace::Failed: break;
    }
    // Should the old text not have come back either, the next save has to replace what stands there now.
    if (!result.onDisk.isEmpty()) session->disk.fingerprint = sha256Digest(result.onDisk);
    viewer.toast(result.problem);
    return Written::No;
}

bool TypedText::isLate(const EditorSession& text) const {
    const auto isIts = [&](const auto& other) { return other->isOf(text.root, text.path); };
    return !text.root.isRemote() && std::ranges::any_of(sent.peek(), isIts);
}

void TypedText::tellGone() const { viewer.toast(say("Not saved: the file is gone", "没有保存：文件已经不在了")); }

void TypedText::awaitDisk(const std::shared_ptr<EditorSession>& text, const std::shared_ptr<TextWrite>& write) {
    if (std::exchange(write->isLate, true)) return;
    sent.modify([&](auto& all) { all.append(text); });
    noteState(text);
    spawn(viewer.weak_from_this(), [=, this]() -> Task<> {
        co_await background([write] { write->outcome(); });
        sent.modify([&](auto& all) { all.removeOne(text); });
        if (write == writing) {
            if (finishWriting({}) == Written::No) ++refusals[text->root];
            if (session && session->isDirty()) saveSoon();
        } else if (text != session) {              // it was left meanwhile
            const auto& [canBeEncoded, digest, file, unstashed] = write->outcome();
            const bool isWritten = file && file->state == files::InPlace::Written;
            const QByteArray before = text->disk.fingerprint;
            if (isWritten && text->savedVersion < write->version) markWritten(text, *write);
            // The file was opened again: what has come to the disk is no other program's.
            const auto goesOn = [&](const auto& later) {
                const bool isIts = later && later != text && later->isOf(text->root, text->path);
                return isWritten && isIts && later->disk.fingerprint == before;
            };
            if (goesOn(session)) session->disk = digest;
            QList<std::shared_ptr<EditorSession>> after;           // which has been left since, too
            std::ranges::copy_if(UnsavedTexts::all().left, std::back_inserter(after), goesOn);
            for (const auto& later : after) later->disk = digest;
            // Where everything takes long, a new attempt would only be late again.
            const auto ended = write->version == text->version ? write : nullptr;
            if (!sent.peek().contains(text) && UnsavedTexts::all().left.removeOne(text)) saveLeftText(text, ended);
            saveLeftWhere([&](const auto& later) { return after.contains(later) && !mustWait(*later); });
        }
        viewer.lookAtFile();
    });
}

void TypedText::saveBetweenWords() { session->marked ? saveSoon() : void(saveUnasked()); }

}  // namespace qorv
