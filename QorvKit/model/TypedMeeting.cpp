// A text and its file: what `meet` has found is done here, whether the text is being typed or was left.

#include "git/comparing/SideBytes.h"
#include "model/RepositoryWork.h"
#include "model/SpareCopy.h"
#include "model/TextAsTyped.h"
#include "model/TextFile.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/HooksThere.h"

#include <algorithm>
#include <utility>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr double longestUntold = 3.5;              // seconds that a text waits for stashed changes
constexpr std::chrono::seconds longestSilence(2);  // of a disk, for somebody who wants his text saved
constexpr std::chrono::seconds beforeNextTry(5);   // on a disk that has refused a text
constexpr int mostTries = 5;                       // beside a program that writes the file all the time

struct Reply {
    std::optional<Met> met;                        // none: the file's encoding lacks a letter
    std::optional<FileDigest> typed;               // the text, if it was to be written
    int version = 0;                               // of it
};

Task<Reply> ask(std::shared_ptr<TextFile> file, std::shared_ptr<EditorSession> text, bool isAsked, bool isToBeWritten) {
    const int version = text->version;
    auto typed = isToBeWritten && text->isDirty() ? std::optional(TextAsTyped::of(*text)) : std::nullopt;
    const bool isSaved = !text->isDirty(), isGoingOn = file->isGoingOn();
    Encounter encounter{.known = text->disk.bytes,
                        .isAsked = isAsked,
                        .isGoingOn = isGoingOn || !isSaved,
                        .isAsRead = isGoingOn && isSaved,
                        .unanswered = text->unanswered};
    const auto copy = UnsavedTexts::all().copyOf(text);
    const qint64 own = RepositoryWork::of(text->root)->endedForUs();
    co_return co_await background([=, typed = std::move(typed)]() mutable {
        Reply reply{.version = version};
        if (typed && !(encounter.text = typed->encode())) return reply;
        reply.met = file->meet(encounter, own, [&](const QByteArray& bytes) {
            if (copy) copy->expect(sha256Digest(bytes));
        });
        if (typed) reply.typed = FileDigest::of(*encounter.text);
        return reply;
    });
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Again and again

void TypedText::bringTogether(const Text& text) {
    const bool isPursued = pursued.contains(text);
    if (isPursued && sent.peek().count(text) > 1) return;      // its disk doesn't answer
    if (!isPursued) pursued.append(text);
    spawn(viewer.weak_from_this(), [=, this, way = onItsWay(text)]() mutable -> Task<> {
        const bool isUnsettled = co_await isToBeMetAgain(text, std::move(way));
        if (isPursued) co_return;                  // it has only been asked before its time
        const auto ended = guard(viewer.shared_from_this(), [this, text] { pursued.removeOne(text); });
        if (!isUnsettled) co_return;
        const std::chrono::milliseconds longest = text->root.isRemote() ? 1s : 400ms;
        for (auto pause = text->root.isRemote() ? longest : 50ms;; pause = std::min(pause * 2, longest)) {
            co_await sleepFor(pause);
            if (!co_await isToBeMetAgain(text, onItsWay(text))) co_return;
        }
    });
}

Task<bool> TypedText::isToBeMetAgain(Text text, Way way) {
    const auto isOurs = [&] { return text == session || UnsavedTexts::all().left.contains(text); };
    if (!isOurs()) co_return false;                // another window has taken it over
    const Outcome outcome = co_await meet(text, Asked::No, std::move(way));
    const bool isOver = outcome == Outcome::Settled || (outcome == Outcome::Refused && !text->isDirty());
    if (isOver && text != session && isOurs()) finishLeft(text);
    co_return outcome == Outcome::Again;
}

// Ends with its last copy. Whoever changes files or quits waits for it.
TypedText::Way TypedText::onItsWay(const Text& text) {
    if (!text->isDirty()) return {};
    sent.modify([&](auto& all) { all.append(text); });
    noteState(text);
    const std::function<void()> arrive = weakly(viewer.shared_from_this(), [this, text] {
        sent.modify([&](auto& all) { all.removeOne(text); });
        if (text == session) updateDirty();
        else if (!UnsavedTexts::all().left.contains(text)) noteState(text);      // else `finishLeft` tells first
    });
    return {nullptr, [arrive, awaited = RepositoryWork::of(text->root)->awaitText()](void*) mutable {
        arrive();
        awaited.reset();                           // what is captured lives on while `tellIfSilent` looks at the way
    }};
}

// Takes in what others have written. A word that is being typed is not written half for that.
void TypedText::look() {
    if (!session || session->marked || looks > 1) return;      // one reads, and the next one waits
    ++looks;
    spawn(viewer.weak_from_this(), [this, text = session]() -> Task<> {
        const auto ended = guard(viewer.shared_from_this(), [this] { --looks; });
        if (co_await meet(text, Asked::No, {}) == Outcome::Again && text == session) bringTogether(text);
    });
}

// ---------------------------------------------------------------------------------------------------- Once

Task<TypedText::Outcome> TypedText::meet(Text text, Asked asked, Way way) {
    const auto file = TextFile::of(text->root, text->path);
    if (asked == Asked::Yes) {
        text->waitsForHost = false;                // whoever asks is to hear of it once more
        text->refusedVersion = -1;
        if (!text->root.isRemote()) tellIfSilent(way, file);     // whose line tells by itself
    }
    const Outcome outcome = co_await meetInTurn(text, file, asked, way.use_count() > 0);
    way.reset();
    if (text == session) updateDirty();
    co_return outcome;
}

Task<TypedText::Outcome> TypedText::meetInTurn(Text text, std::shared_ptr<TextFile> file, Asked asked,
                                                     bool isToBeWritten) {
    const auto alone = co_await file->gate.enter();
    for (int tries = 0; tries < mostTries; ++tries) {
        if (const auto reason = whatHinders(*text)) co_return *reason;
        const Reply reply = co_await ask(file, text, asked == Asked::Yes, isToBeWritten);
        if (!reply.met) co_return refuse(text, cannotBeEncoded());
        const Met& met = *reply.met;
        if (file->lastMeeting().isUnanswered && reply.typed) text->unanswered.append(reply.typed->fingerprint);
        const auto gitThere = file->lastMeeting().git;
        if (met.state == Met::State::Unclear && gitThere) co_return waitForGitThere(*text, *gitThere);
        const bool isTogether = met.state == Met::State::Together && met.theirs.isEmpty();
        if (isTogether) text->unanswered.clear();
        if (isTogether && reply.typed) text->markSaved(*reply.typed, reply.version);
        const bool hasMoved = met.state == Met::State::Gone && file != TextFile::of(text->root, text->path);
        if (hasMoved) co_return Outcome::Again;    // its new name has become known meanwhile
        note(text, *file, met);
        if (met.theirs.isEmpty()) co_return follow(text, met, asked, file->lastMeeting().isUnanswered);
        if (const auto reason = whatHinders(*text)) co_return *reason;   // then this is no version of the user's
        if (!takeIn(text, met)) co_return Outcome::Refused;
    }
    if (asked == Asked::Yes)
        viewer.toast(say("Not saved: another program keeps writing this file", "没有保存：其他程序一直在写这个文件"));
    co_return Outcome::Again;
}

// Neither is half a word written, nor do others write into it.
std::optional<TypedText::Outcome> TypedText::whatHinders(const EditorSession& text) {
    if (mustWait(text)) return Outcome::Waits;
    return text.marked ? std::optional(Outcome::Again) : std::nullopt;
}

// A hook has put aside what is not committed, say.
TypedText::Outcome TypedText::waitForGitThere(const EditorSession& text, pid_t git) {
    const auto work = RepositoryWork::of(text.root);
    holdUntilEnded(work->keepStill(RepositoryWork::Whose::Others), git, *text.root.sshTarget());
    return Outcome::Waits;
}

// Before anybody hears of it.
void TypedText::note(const Text& text, TextFile& file, const Met& met) {
    file.noteSaves(met.file);
    const bool isNoText = met.state == Met::State::Refused && !file.lastMeeting().isUnanswered;
    if (isNoText) file.hasYoungSaves = false;
    const bool isKnown = met.theirs.isEmpty() && met.state != Met::State::Aside && met.state != Met::State::Unclear;
    if (isKnown && text == session) viewer.noteFile(file.lastMeeting().stamp);
    text->waitsForHost &= file.lastMeeting().isUnanswered;
    if (text == session) seesStashed = met.hasStashed;
    if (met.isWritten) text->hasGitWorked = false;
    if (met.isWritten && onFileWritten) onFileWritten(text->root);
    // No host tells of a change by itself. Whatever comes later than this look has read what was saved.
    if (file.isOnHost && file.hasYoungSaves && text == session) settling = after(6s, [this] { look(); });
}

TypedText::Outcome TypedText::follow(const Text& text, const Met& met, Asked asked, bool isUnanswered) {
    if (met.state != Met::State::Aside) stashedSince = 0;
    switch (met.state) {
        case Met::State::Together:
            if (text->isDirty() && text != session) return Outcome::Again;             // it was typed in meanwhile
            if (text->isDirty() && !saveTimer.running()) saveSoon();
            return met.file.isInDoubt() ? Outcome::Again : Outcome::Settled;
        case Met::State::Aside:
            if (text != session && !text->isDirty()) return Outcome::Settled;          // all of it is in the stash
            if (text == session && text->isDirty()) tellOfStash();
            return Outcome::Again;
        case Met::State::Unclear:
            if (asked == Asked::Yes)
                viewer.toast(say("Not saved yet: another program is still writing this file", "还没有保存：其他程序还在写这个文件"));
            return Outcome::Again;
        case Met::State::Gone:
            if (text != session && !text->isDirty() && !met.file.isInDoubt()) return Outcome::Settled;
            return followGone(text);
        case Met::State::Refused: break;
    }
    if (met.problem.isEmpty() && text == session) viewer.adoptOutsideChange({SideBytes::State::tooLarge});
    return refuse(text, met.problem, isUnanswered);
}

TypedText::Outcome TypedText::followGone(const Text& text) {
    if (text == session) {
        text->isDirty() ? tellGone() : viewer.noteGone();
    } else if (UnsavedTexts::all().found(text)) {
        UnsavedTexts::all().left.removeOne(text);
        throwAway(text);
    } else {
        keepUnsaved(text, Announce::Yes);
    }
    return Outcome::Refused;
}

TypedText::Outcome TypedText::refuse(const Text& text, const QString& problem, bool isUnanswered) {
    if (isUnanswered && !text->isDirty()) return Outcome::Refused;       // nothing is missing there
    ++refusals[text->root];
    const bool waited = std::exchange(text->waitsForHost, isUnanswered);
    const bool isKnown = std::exchange(text->refusedVersion, text->version) == text->version || (isUnanswered && waited);
    if (text != session) return keepUnsaved(text, Announce::Yes), Outcome::Refused;
    if (!text->isDirty() || problem.isEmpty()) return Outcome::Refused;
    if (!isKnown) viewer.toast(problem);
    if (!text->root.isRemote()) saveIn(beforeNextTry);     // the disk may have room by then
    return Outcome::Refused;
}

// False: some typed lines had to give way, or nobody is there to see which.
bool TypedText::takeIn(const Text& text, const Met& met) {
    bool isWhole = true;
    for (const auto& [before, now] : met.theirs) {
        if (text != session) {
            if (joinUnseen(*text, now, before)) continue;
            if (before != text->disk.bytes) text->savedVersion = -1;     // it was saved, and written over
            if (text->isDirty()) keepUnsaved(text, Announce::Yes);
            return false;
        }
        // A text in which nobody has typed is shown anew. While its changes are stashed, only we still have them.
        if (!text->hasEdits && met.state != Met::State::Aside) {
            viewer.reload();
            return false;
        }
        const bool isWrittenOver = before != text->disk.bytes;       // what was saved goes back at once: a commit may follow
        isWhole &= viewer.adoptOutsideChange({SideBytes::State::read, now, now.size()}, before);
        if (isWrittenOver && text == session && text->isDirty()) bringTogether(text);
    }
    return isWhole;
}

// ---------------------------------------------------------------------------------------------------- What its user hears

QString TypedText::cannotBeEncoded() {
    return say("Not saved: the text cannot be written in the file's encoding", "没有保存：内容无法用文件原来的编码写入");
}

void TypedText::tellOfStash() {
    if (stashedSince == 0) stashedSince = seconds();
    if (stashedSince < 0 || seconds() - stashedSince < longestUntold) return;
    stashedSince = -1;                             // told
    viewer.toast(fill(say("Another program has stashed the changes of this file · what you type is saved when they "
                          "are back, or with %1",
                          "其他程序贮藏了这个文件的改动 · 改动回来后会保存你输入的内容，也可以按 %1 立即保存"),
                      shownKeys("⌘S")));
}

Task<bool> TypedText::saveWhole(Location root, std::chrono::seconds longest) {
    co_return co_await stashedAreBack(root, longest) && co_await saveAndWait({root});
}

Task<bool> TypedText::stashedAreBack(Location root, std::chrono::seconds longest) {
    viewer.finishComposition();
    const double begun = seconds();
    for (bool isTold = false; session && session->root == root && (session->isDirty() || seesStashed);) {
        const Outcome outcome = co_await meet(session, Asked::No, onItsWay(session));
        if (outcome != Outcome::Again || !seesStashed) co_return outcome != Outcome::Refused;
        if (seconds() - begun >= double(longest.count())) co_return false;
        if (!isTold && seconds() - begun > longestUntold) {
            isTold = true;
            viewer.toast(say("Another program has stashed some of these changes · waiting until they are back",
                             "其他程序贮藏了其中一部分改动 · 正在等它们回来"));
        }
        co_await sleepFor(100ms);
    }
    co_return true;
}

void TypedText::tellIfSilent(const std::weak_ptr<void>& way, const std::shared_ptr<TextFile>& file) {
    spawn(viewer.weak_from_this(), [this, file, way]() -> Task<> {
        co_await sleepFor(longestSilence);
        if (way.expired()) co_return;
        viewer.toast(file->lastMeeting().isAskingGit ? say("Not saved yet: Git doesn't answer", "还没有保存：Git 没有响应")
                                                     : say("Not saved yet: the disk doesn't answer", "还没有保存：磁盘没有响应"));
    });
}

// ---------------------------------------------------------------------------------------------------- Files on hosts

void TypedText::askHostAgain() {
    if (session && session->waitsForHost && !session->marked) saveUnasked();
}

}  // namespace qorv
