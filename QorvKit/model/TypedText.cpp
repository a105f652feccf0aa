#include "model/TypedText.h"

#include "canvas/CodeScrollContainer.h"
#include "diff/splice.h"
#include "editing/TextJoin.h"
#include "git/comparing/SideBytes.h"
#include "git/files/Moving.h"
#include "git/stashes/Stash.h"
#include "model/AfterGit.h"
#include "model/RepositoryWork.h"
#include "model/TextWrite.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/files/trash.h"
#include "platform/input/keys.h"
#include "platform/tasks/until.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"
#include "remote/HooksThere.h"
#include "remote/LostAnswers.h"

#include <algorithm>
#include <ranges>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// For a disk: other work on a busy computer may hold it up, or its server on a network. Who has asked waits longer, since what he
// does next needs the file.
constexpr std::chrono::milliseconds shortWait = 500ms, longWait = 2s;
constexpr double saveDelay = 1, longestDelay = 10;         // seconds after the last key, and after the first
constexpr int mostTries = 5;                               // beside a program that writes the file all the time
constexpr double longestHalf = 3;                          // seconds that a program may take for its text
constexpr double longestPause = 30;                        // of somebody who is thinking about the next sentence
constexpr double longestLoading = 15;                      // of a file for which somebody has typed
constexpr double longestStash = 1;                         // of those that scripts take back at once
constexpr qsizetype mostHistories = 8;
constexpr qsizetype mostVersions = 8;                      // of a text that is saved again and again beside the same Git

QString fileIsGone() { return say("Not saved: the file is gone", "没有保存：文件已经不在了"); }

QString fileOf(const Location& root, const QString& path) { return root.projectKey() + QChar(0) + path; }
QString fileOf(const EditorSession& session) { return fileOf(session.root, session.path); }

bool isOf(const EditorSession& session, const Location& root, const QString& path) {
    return session.root == root && session.path == path;
}

// Git works in the repository, and the files are not what the user has. A hook that finds them changed refuses the commit, and
// what it has put aside comes back over a text that was saved meanwhile.
bool mustWait(const EditorSession& session) { return RepositoryWork::of(session.root)->isStill(); }

// What was typed and gave way to another program's version, which has given way itself by now.
EditorSession::Unsaved hiddenText(EditorSession& session) {
    if (session.undoStack.last().hidesUnsaved) session.undo();
    return {session.lines(), session.format, session.crlf, session.undoStack, session.redoStack, session.disk.fingerprint};
}

// What was typed in an earlier run and had to give way, in the text as it is now.
EditorSession::Unsaved withTyped(const EditorSession& opened, const QList<SpareText>& earlier) {
    QStringList lines = opened.lines();
    for (const SpareText& text : earlier) {
        const auto before = EditableText::decode(text.before);
        const auto changes = before ? theirChanges(before->lines, lines, text.typed.lines, {}) : std::nullopt;
        if (!changes) lines = text.typed.lines;    // it has too little in common with it
        else
            for (const auto& change : *changes | std::views::reverse)
                splice(lines, change.lines.start, change.lines.removed, change.text);
    }
    return {.lines = lines, .format = opened.format};
}

// False: the trash doesn't take it.
bool putTextInTrash(const QByteArray& bytes, const QString& place) {
    try {
        const QString copy = join(newLocalFolder(), lastName(place));
        files::createFile(copy, bytes, 0600);
        putInTrash(copy, place);
        return true;
    } catch (const Error&) {
        return false;
    }
}

// False: both changed the same lines, and nobody is there to see it.
bool joinUnseen(EditorSession& session, const QByteArray& onDisk) {
    const auto text = EditableText::decode(onDisk);
    return text && session.join(*text, onDisk, EditorSession::Contested::Refuse);
}

}  // namespace

TypedText::TypedText(ViewerModel& viewer) : viewer(viewer) {
    activityListener = appActivityChanged().listen([this] {
        if (!appActive()) saveUnasked();
    });
    // A worker that has much to do might else write in the midst of Git's work, which would take the text back.
    stilledListener = RepositoryWork::stilled().listen([this](const RepositoryWork& still) {
        const auto isThere = [&](const auto& text) { return RepositoryWork::of(text->root).get() == &still; };
        for (const auto& text : UnsavedTexts::all().left) text->hasGitWorked |= isThere(text) && still.isStillForUs();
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
        session->disk = FileDigest::of(*beforeStash, false);
        state = saveWithin(longWait);
    }
    isAskedOfHost = state == TextState::onItsWay;
    if (state == TextState::onItsWay && writing) {
        viewer.toast(say("Not saved yet: the disk doesn't answer", "还没有保存：磁盘没有响应"));
        return TextState::refused;
    }
    if (state == TextState::refused && meetsHalfAText)
        viewer.toast(say("Not saved yet: another program is still writing this file", "还没有保存：其他程序还在写这个文件"));
    return state;
}

TextState TypedText::saveUnasked() { return saveWithin(shortWait); }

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
    for (int tries = 0; session->isDirty(); ++tries) {
        if (tries == mostTries) {
            viewer.toast(say("Not saved: another program keeps writing this file", "没有保存：其他程序一直在写这个文件"));
            return TextState::refused;
        }
        writing = std::make_shared<TextWrite>(*session, UnsavedTexts::all().copyOf(session));
        const Written written = finishWriting(patience);
        if (written == Written::Late) return TextState::onItsWay;
        if (written == Written::No) return TextState::refused;
        if (written == Written::Yes) break;
    }
    updateDirty();
    return sent.peek().contains(session) ? TextState::onItsWay : TextState::saved;
}

Task<bool> TypedText::saveAndWait() {
    for (const double limit = seconds() + longestLoading; viewer.awaitsTyped() && seconds() < limit;) co_await sleepFor(20ms);
    for (const double limit = seconds() + longestHalf;;) {
        const bool isLast = seconds() > limit;
        if ((isLast ? save() : saveUnasked()) != TextState::refused) {
            const int refusedBefore = refusals;
            co_await until([this] { return !isOnItsWay(); });
            if (refusals == refusedBefore) co_return true;
        }
        if (isLast || !meetsHalfAText) co_return false;    // the user has heard why
        co_await sleepFor(50ms);
    }
}

// Somebody goes on typing: a worker saves the text as it is now.
void TypedText::saveInBackground() {
    if (!session || !session->isDirty() || mustWait(*session)) return;
    if (writing || session->marked) return saveSoon();     // half a word of Chinese is not to be written
    writing = std::make_shared<TextWrite>(*session, UnsavedTexts::all().copyOf(session));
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

// What is typed is saved when they are back, and a file that is gone cannot be written before.
void TypedText::awaitStashed(const std::optional<QByteArray>& before) {
    meetsHalfAText = true;
    beforeStash = before;
    if (++timesStashed == 5)
        viewer.toast(fill(say("Another program has stashed the changes of this file · what you type is saved when they "
                              "are back, or with %1",
                              "其他程序贮藏了这个文件的改动 · 改动回来后会保存你输入的内容，也可以按 %1 立即保存"),
                          shownKeys("⌘S")));
    saveSoon();
}

TypedText::Written TypedText::finishLocally(TextWrite& write) {
    const files::InPlaceResult& result = *write.outcome().file;
    if (write.outcome().beforeStash && !session->hasGitWorked) {
        awaitStashed(result.state == files::InPlace::Changed ? write.outcome().beforeStash : std::nullopt);
        return Written::No;
    }
    switch (result.state) {
        case files::InPlace::Written:
            markWritten(session, write);
            session->hasGitWorked = false;
            timesStashed = 0;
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
            const auto onDisk = result.info.size > write.limit
                                    ? SideBytes{SideBytes::State::tooLarge}
                                    : SideBytes{SideBytes::State::read, result.onDisk, result.info.size};
            return viewer.adoptOutsideChange(onDisk) ? Written::Joined : Written::No;
        }
        case files::InPlace::Gone:
            isFileAway = true;
            viewer.noteGone();
            viewer.toast(fileIsGone());
            return Written::No;
        case files::InPlace::Failed: break;
    }
    // Should the old text not have come back either, the next save has to replace what stands there now.
    if (!result.onDisk.isEmpty()) session->disk.fingerprint = sha256Digest(result.onDisk);
    viewer.toast(result.problem);
    return Written::No;
}

void TypedText::awaitDisk(const std::shared_ptr<EditorSession>& text, const std::shared_ptr<TextWrite>& write) {
    if (std::exchange(write->isLate, true)) return;
    sent.modify([&](auto& all) { all.append(text); });
    noteState(text);
    spawn(viewer.weak_from_this(), [=, this]() -> Task<> {
        co_await background([write] { write->outcome(); });
        sent.modify([&](auto& all) { all.removeOne(text); });
        if (write == writing) {
            if (finishWriting({}) == Written::No) ++refusals;
            if (session && session->isDirty()) saveSoon();
        } else if (text != session) {              // it was left meanwhile
            const auto& [canBeEncoded, digest, file, unstashed] = write->outcome();
            const bool isWritten = file && file->state == files::InPlace::Written;
            if (isWritten && text->savedVersion < write->version) markWritten(text, *write);
            // Where everything takes long, a new attempt would only be late again.
            const auto ended = write->version == text->version ? write : nullptr;
            if (!sent.peek().contains(text) && UnsavedTexts::all().left.removeOne(text)) saveLeftText(text, ended);
        }
        viewer.lookAtFile();
    });
}

// ---------------------------------------------------------------------------------------------------- Beside Git

void TypedText::markWritten(const std::shared_ptr<EditorSession>& text, TextWrite& write) {
    const FileDigest before = text->disk;
    text->markSaved(write.outcome().digest, write.version);
    if (write.isBesideGit()) awaitGit(text, before);
    else if (!besideGit.contains(text)) text->earlier.clear();
}

// A stash reads the files, and sets them back a moment later. What was saved in between would be nowhere, so it is looked for at
// the end.
void TypedText::awaitGit(const std::shared_ptr<EditorSession>& text, const FileDigest& before) {
    text->earlier.append(before);
    if (text->earlier.size() > mostVersions) text->earlier.remove(1);
    if (!besideGit.contains(text)) lookAfterGit(text);
}

void TypedText::lookAfterGit(const std::shared_ptr<EditorSession>& text) {
    besideGit.append(text);
    noteState(text);
    spawn(viewer.weak_from_this(), [this, text]() -> Task<> {
        AfterGit found;
        // To take a stash back may last long, say for a filter, and nothing is known before that has ended.
        std::optional<double> limit;
        const double start = seconds();
        while (found.state != AfterGit::State::Final && (!limit || seconds() < *limit)) {
            const bool isLong = seconds() - start > 10;    // a rebase waits for its editor
            co_await sleepFor(isLong ? 500ms : 50ms);
            found = co_await background([root = text->root, path = text->path, versions = text->knownVersions()] {
                return AfterGit::look(path, versions, root);
            });
            if (!besideGit.contains(text)) co_return;      // the file was opened anew
            if (mustWait(*text)) found = {};
            if (found.state == AfterGit::State::Working) limit.reset();
            else if (!limit) limit = seconds() + longestStash;
        }
        besideGit.removeOne(text);
        const bool wasLost = text->wasSetBack(found.bytes);
        text->earlier.clear();
        if (text != session) co_return wasLost ? saveLeftText(text) : noteState(text);
        updateDirty();
        if (session->isDirty()) saveBetweenWords();
    });
}

void TypedText::goOnBesideGit(const std::shared_ptr<EditorSession>& opened) {
    const auto found = std::ranges::find_if(besideGit, [&](const auto& text) { return isOf(*text, opened->root, opened->path); });
    if (found == besideGit.end()) return;
    const auto text = besideGit.takeAt(found - besideGit.begin());
    if (opened->disk.fingerprint == text->disk.fingerprint) {
        opened->earlier = std::exchange(text->earlier, {});
        UnsavedTexts::all().goOn(text, opened);
        lookAfterGit(opened);
    } else if (text->mayBeSetBack()) {
        UnsavedTexts::all().leave(text);
    }
}

// ---------------------------------------------------------------------------------------------------- Files on hosts

// The text counts as saved as soon as it is on its way, until the host says otherwise.
void TypedText::send(const std::shared_ptr<EditorSession>& text, TextWrite& write) {
    const auto& outcome = write.outcome();
    const auto expected = HostFiles::Expected::checksum(text->disk.checksum, text->disk.bytes);
    text->markSaved(outcome.digest, write.version);
    const int number = ++text->remoteWritesSent;
    sent.modify([&](auto& all) { all.append(text); });

    auto writes = HostFiles::startWriteInPlace(outcome.digest.bytes, text->root.child(text->path), expected);
    spawn(viewer.weak_from_this(), [=, this, digest = outcome.digest, writes = std::move(writes)]() mutable -> Task<> {
        const HostFiles::WriteOutcome answer = co_await std::move(writes);
        const auto before = number == text->remoteWritesSent ? co_await stashedThere(text, answer) : std::nullopt;
        sent.modify([&](auto& all) { all.removeOne(text); });
        if (answer.kind == HostFiles::WriteOutcome::Kind::written) {
            text->confirmed = digest;
            text->waitsForHost = false;
            if (!mustWait(*text)) text->hasGitWorked = false;
            if (text == session) {
                isAskedOfHost = false;
                timesStashed = 0;
                noteState(text);
            } else {
                finishLeft(text);
            }
            if (onFileWritten) onFileWritten(text->root);
        } else if (number == text->remoteWritesSent) {     // a later write carries this text too
            if (answer.hook > 0) {
                const auto work = RepositoryWork::of(text->root);
                holdUntilEnded(work->keepStill(RepositoryWork::Whose::Others), answer.hook, *text->root.sshTarget());
            }
            sendingFailed(text, answer, before);
        }
    });
}

// If a script has stashed the changes of the file there: what it was before them.
Task<std::optional<QByteArray>> TypedText::stashedThere(const std::shared_ptr<EditorSession>& text,
                                                        const HostFiles::WriteOutcome& outcome) const {
    using Kind = HostFiles::WriteOutcome::Kind;
    const bool isOther = outcome.kind == Kind::changed || outcome.kind == Kind::gone;
    if (!isOther || !text->confirmed || text->hasGitWorked) co_return std::nullopt;
    const auto now = outcome.kind == Kind::gone ? std::nullopt : std::optional(outcome.bytes);
    co_return co_await background([=, root = text->root, path = text->path, was = text->confirmed->bytes] {
        return Git::beforeStash(path, was, now, root);
    });
}

void TypedText::meetStashThere(const std::shared_ptr<EditorSession>& text, const std::optional<QByteArray>& before) {
    if (text != session) return finishLeft(text);
    if (std::exchange(isAskedOfHost, false) && before) {
        text->disk = FileDigest::of(*before, true);
        text->confirmed = text->disk;
        return void(saveUnasked());
    }
    ++refusals;
    awaitStashed(before);
    updateDirty();
}

void TypedText::sendingFailed(const std::shared_ptr<EditorSession>& text, const HostFiles::WriteOutcome& outcome,
                              const std::optional<QByteArray>& beforeStash) {
    using Kind = HostFiles::WriteOutcome::Kind;
    const auto confirmed = text->confirmed;
    text->revertToConfirmed();
    if (text == session) writing.reset();          // what follows decides about this text too
    if (mustWait(*text)) {                         // at the end it is saved again
        if (text != session) UnsavedTexts::all().leave(text);
        return updateDirty();
    }
    if (beforeStash) return meetStashThere(text, outcome.kind == Kind::changed ? beforeStash : std::nullopt);
    if (const auto* found = UnsavedTexts::all().found(text)) {
        if (outcome.kind == Kind::changed && found->isIn(outcome.bytes)) return UnsavedTexts::all().settle(text);
        if (outcome.kind == Kind::gone) return throwAway(text);
    }
    const bool hasWaited = confirmed && outcome.bytes == confirmed->bytes;             // for a write that was refused
    if (outcome.kind == Kind::changed && !hasWaited) {
        // Whoever waits for the text waits for the joined one.
        if (text != session && joinUnseen(*text, outcome.bytes)) return saveLeftText(text);
        if (text == session && viewer.adoptOutsideChange({SideBytes::State::read, outcome.bytes, outcome.bytes.size()}))
            return void(saveUnasked());
    }
    ++refusals;
    if (text != session) {
        if (text->isDirty()) keepUnsaved(text, Announce::Yes);
        return;
    }
    updateDirty();
    const bool isKnown = std::exchange(text->waitsForHost, outcome.isUnanswered);
    if (outcome.kind == Kind::failed) {
        if (!isKnown || !outcome.isUnanswered) viewer.toast(fill(say("Not saved: %1", "保存失败：%1"), outcome.message));
    } else if (outcome.kind == Kind::gone) {
        viewer.toast(fileIsGone());
    } else if (hasWaited) {
        saveSoon();
    }
}

void TypedText::askHostAgain() {
    if (session && session->waitsForHost && !isOnItsWay()) saveInBackground();
}

// ---------------------------------------------------------------------------------------------------- Texts that were left

std::optional<TypedText::Returning> TypedText::begin(const std::shared_ptr<EditorSession>& opened) {
    session = opened;
    isFileAway = false;
    session->hasGitWorked = RepositoryWork::of(session->root)->isStillForUs();
    isAskedOfHost = false;
    textListener = session->changed.listen([this](const auto& outcomes) { textChanged(outcomes); });
    const auto history = std::ranges::find(histories, fileOf(*opened), &History::file);
    const auto steps = history == histories.end() ? std::nullopt : std::optional(histories.takeAt(history - histories.begin()));

    goOnBesideGit(opened);
    auto& texts = UnsavedTexts::all();
    if (const auto text = texts.take(opened->root, opened->path)) {
        auto typed = returning(text, *opened);
        texts.goOn(text, opened);
        return typed;
    }
    if (steps && steps->session) texts.goOn(steps->session, opened);
    if (steps && (opened->restoreHistory(steps->steps) || !steps->session)) return {};
    if (steps) return Returning{hiddenText(*steps->session)};
    const auto hidden = texts.takeHidden(opened);
    if (hidden.isEmpty()) return {};
    return Returning{withTyped(*opened, hidden)};
}

// What has come to the disk since is joined with it by the next save. While Git works there, what is on the disk goes again.
std::optional<TypedText::Returning> TypedText::returning(const std::shared_ptr<EditorSession>& left,
                                                         EditorSession& opened) const {
    const auto* found = UnsavedTexts::all().found(left);
    if (found && found->isIn(opened.disk.bytes)) return {};
    const bool isOurs = found && found->older.contains(opened.disk.fingerprint);
    if (!isOurs && (mustWait(*left) || opened.lines() != left->lines())) {
        opened.disk = left->disk;
        opened.earlier = left->earlier;
        opened.hasGitWorked |= left->hasGitWorked;
        opened.confirmed = left->confirmed;        // or its host's answer would count as that to a write that was refused
    }
    auto typed = *left->unsaved();
    if (isOurs) typed.fingerprint = opened.disk.fingerprint;
    return Returning{typed, left->isKnownUnsaved || found};
}

void TypedText::bringBack(const Returning& returning, const EditorSession::Selection& selection) {
    EditorSession::Restored restored;
    session->change(0, [&] {
        restored = session->restoreUnsaved(returning.text, selection);
        session->selection = selection;
        return restored.outcomes;
    });
    if (mustWait(*session)) session->savedVersion = -1;    // be it what the disk holds now
    if (restored.changedOnDisk)
        viewer.toast(fill(say("Changed by another program after your changes could not be saved · its version is loaded; "
                              "%1 brings yours back",
                              "修改没保存成功之后，文件被其他程序改了，已载入新版本；%1 找回你的修改"),
                          shownKeys("⌘Z")));
    else if (returning.isKnown && !restored.outcomes.isEmpty())
        viewer.toast(say("Your unsaved changes are back · saving again", "没保存成功的修改已恢复，正在重新保存"));
}

void TypedText::takeOver(TypedText& other) {
    histories += std::exchange(other.histories, {});
    for (const auto& text : std::exchange(other.besideGit, {})) lookAfterGit(text);
}

void TypedText::leave(Leaving how) {
    const bool isLate = writing && finishWriting(shortWait) == Written::Late;
    writing.reset();
    if (session) {
        viewer.finishComposition();
        if (session->isDirty() && (isLate || mustWait(*session))) UnsavedTexts::all().leave(session);
        else keep(session, how == Leaving::File ? Announce::Yes : Announce::No);
    }
    saveTimer.stop();
    textListener = {};
    session.reset();
    updateDirty();
}

void TypedText::keep(const std::shared_ptr<EditorSession>& text, Announce announce) {
    noteState(text);
    if (text->isDirty()) return keepUnsaved(text, announce);
    auto steps = text->history();
    if (!steps) return;
    const QString file = fileOf(*text);
    histories.removeIf([&](const History& other) { return other.file == file; });
    histories.append({file, std::move(*steps), text->holdsOnlyCopy() ? text : nullptr});
    if (histories.size() <= mostHistories) return;
    const auto oldest = std::ranges::find(histories, nullptr, &History::session);
    if (oldest != histories.end()) histories.erase(oldest);
}

void TypedText::keepUnsaved(const std::shared_ptr<EditorSession>& text, Announce announce) {
    const QString file = fileOf(*text);
    histories.removeIf([&](const History& other) { return other.file == file; });
    UnsavedTexts::all().leave(text);
    if (announce == Announce::Yes && !std::exchange(text->isKnownUnsaved, true))
        viewer.toast(fill(say("Changes to %1 could not be saved · they are kept and come back when you open it again",
                              "“%1”的修改没能保存，已保留；再次打开它时会恢复"),
                          shownPath(lastName(text->path))));
}

void TypedText::catchUp(const RepositoryWork& moved) {
    const auto isMoved = [&](const auto& text) { return RepositoryWork::of(text->root).get() == &moved; };
    saveLeftWhere(isMoved);
    if (session && isMoved(session) && session->isDirty()) saveBetweenWords();
}

void TypedText::saveBetweenWords() { session->marked ? saveSoon() : void(saveUnasked()); }

void TypedText::saveLeft(const std::optional<Location>& root) {
    saveLeftWhere([&](const auto& text) { return (!root || text->root == *root) && !mustWait(*text); });
}

void TypedText::saveLeftWhere(const std::function<bool(const std::shared_ptr<EditorSession>&)>& isMeant) {
    QList<std::shared_ptr<EditorSession>> meant;
    UnsavedTexts::all().left.removeIf([&](const auto& text) {
        const bool isLate = !text->root.isRemote() && sent.peek().contains(text);
        const bool isIt = isMeant(text) && !isLate;
        if (isIt) meant.append(text);
        return isIt;
    });
    for (const auto& text : meant) saveLeftText(text);
}

void TypedText::saveLeftText(const std::shared_ptr<EditorSession>& text, std::shared_ptr<TextWrite> ended) {
    for (int tries = 0; text->isDirty() && tries < mostTries; ++tries) {
        const auto write =
            ended ? std::exchange(ended, {}) : std::make_shared<TextWrite>(*text, UnsavedTexts::all().copyOf(text));
        const bool isNews = !text->isKnownUnsaved || text->root.isRemote();      // else nobody expects it to be saved now
        if (!write->endsWithin(isNews ? shortWait : 0ms)) {
            UnsavedTexts::all().leave(text);
            return awaitDisk(text, write);
        }
        const auto& [canBeEncoded, digest, file, unstashed] = write->outcome();
        if (canBeEncoded && text->root.isRemote()) return send(text, *write);
        const bool isAway = unstashed && !text->hasGitWorked;      // a script has stashed its changes, and will bring them back
        if (file && file->state == files::InPlace::Gone && !isAway && UnsavedTexts::all().found(text)) return throwAway(text);
        const bool isWritten = file && file->state == files::InPlace::Written;
        if (canBeEncoded && (!file || isWritten)) markWritten(text, *write);
        if (isWritten && onFileWritten) onFileWritten(text->root);
        const bool isChanged = file && file->state == files::InPlace::Changed && file->info.size <= write->limit;
        const FileDigest before = text->disk;
        if (!isChanged || write->hasMetHalfAText() || isAway || !joinUnseen(*text, file->onDisk)) break;
        // The file had the text already. So it may have been saved beside this Git, in a window that has closed.
        if (!text->isDirty() && write->isBesideGit()) awaitGit(text, before);
    }
    finishLeft(text);
}

void TypedText::finishLeft(const std::shared_ptr<EditorSession>& text) {
    if (UnsavedTexts::all().found(text) && !text->isDirty())
        viewer.toast(fill(say("What you last typed into %1 had not been saved · it is now", "上次在“%1”里最后输入的内容没来得及保存，现在已保存"),
                          shownPath(lastName(text->path))));
    keep(text, Announce::Yes);
}

// Nobody will open the file again to find it.
void TypedText::throwAway(const std::shared_ptr<EditorSession>& text) {
    spawn(viewer.weak_from_this(), [this, text]() -> Task<> {
        const QString place = text->root.child(text->path).path();
        const auto bytes = EditableText::encode(text->lines(), text->format, text->crlf);
        const bool isThere = bytes && co_await background([place, bytes] { return putTextInTrash(*bytes, place); });
        if (!isThere) co_return keepUnsaved(text, Announce::No);
        UnsavedTexts::all().settle(text);
        viewer.toast(fill(say("%1 is gone · what you last typed into it lies in the trash", "“%1”已经不在了，上次在里面输入的内容放进了回收站"),
                          shownPath(lastName(text->path))));
    });
}

void TypedText::fileMoved(const Location& root, const QString& from, const QString& to) {
    const auto follow = [&](const std::shared_ptr<EditorSession>& text) {
        if (text && text->root == root) text->path = WorkingTree::movedPath(text->path, from, to);
    };
    follow(session);
    for (const auto& text : UnsavedTexts::all().left) follow(text);
    for (const auto& text : besideGit)
        if (text != session) follow(text);
    const QString folder = fileOf(root, {});
    for (History& history : histories) {
        follow(history.session);
        if (history.file.startsWith(folder))
            history.file = fileOf(root, WorkingTree::movedPath(history.file.sliced(folder.size()), from, to));
    }
}

// ---------------------------------------------------------------------------------------------------- Not in its file yet

bool TypedText::isMissing(const Location& root, const QString& path) const {
    return std::ranges::any_of(UnsavedTexts::all().left, [&](const auto& text) { return isOf(*text, root, path); });
}

std::optional<QStringList> TypedText::lastText(const Location& root, const QString& path) const {
    if (session && session->hasEdits && isOf(*session, root, path)) return session->lines();
    const auto& left = UnsavedTexts::all().left;
    const auto waiting = std::ranges::find_if(left, [&](const auto& text) { return isOf(*text, root, path); });
    if (waiting != left.end()) return (*waiting)->lines();
    const auto saved = std::ranges::find(histories, fileOf(root, path), &History::file);
    return saved == histories.end() ? std::nullopt : std::optional(saved->steps.lines);
}

// Of those that were left saved, only what undo needs was kept.
QList<WorkingTree::KnownFile> TypedText::files(const Location& root) const {
    QList<WorkingTree::KnownFile> all;
    const auto add = [&](const EditorSession& text) {
        if (text.root == root) all.append({text.path, text.disk.bytes});
    };
    if (session && session->hasEdits) add(*session);
    for (const auto& text : UnsavedTexts::all().left) add(*text);
    const QString folder = fileOf(root, {});
    for (const History& history : histories)
        if (history.file.startsWith(folder)) all.append({history.file.sliced(folder.size())});
    return all;
}

QList<TypedText::Missing> TypedText::missing() const {
    QList<Missing> all;
    const auto add = [&all](const std::shared_ptr<EditorSession>& text, TextState state) {
        const auto found = std::ranges::find_if(all, [&](const Missing& other) { return isOf(*text, other.root, other.path); });
        const bool isSafe = UnsavedTexts::all().isSafe(text);
        if (found == all.end()) all.append({text->root, text->path, state, isSafe});
        else found->isSafe &= isSafe;
    };
    const auto stateOf = [](const EditorSession& text) { return mustWait(text) ? TextState::waits : TextState::refused; };
    for (const auto& text : sent.peek()) add(text, TextState::onItsWay);
    for (const auto& text : UnsavedTexts::all().left) add(text, stateOf(*text));
    if (session && session->isDirty()) add(session, stateOf(*session));
    for (const auto& file : viewer.awaitedFiles()) all.append({file.root, file.path, TextState::onItsWay});
    return all;
}

}  // namespace qorv
