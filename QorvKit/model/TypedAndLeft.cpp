// Texts that were left: their files are shown no more. Those that could not be saved are tried again, and somebody who opens the
// file goes on in them.

#include "diff/splice.h"
#include "editing/TextJoin.h"
#include "git/files/Moving.h"
#include "model/RepositoryWork.h"
#include "model/TextFile.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/files/trash.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"
#include "remote/BrokenLine.h"

#include <algorithm>
#include <ranges>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr double longestFormatting = 6;            // seconds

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

}  // namespace

// ---------------------------------------------------------------------------------------------------- Coming and going

TypedText::Begun TypedText::begin(const std::shared_ptr<EditorSession>& opened, bool ignoresWhitespace) {
    const auto steps = histories.take(opened->root, opened->path);
    auto& texts = UnsavedTexts::all();
    const auto left = texts.take(opened->root, opened->path);
    const auto* found = left ? texts.found(left) : nullptr;
    const bool isThere = found && found->isIn(opened->disk.bytes);     // the last save of an earlier run has succeeded after all
    const bool isOurs = found && found->older.contains(opened->disk.fingerprint);
    if (isOurs) left->disk = opened->disk;
    const bool isMissing = left && left->isDirty();
    const bool isKnown = isMissing && (left->isKnownUnsaved || found);
    const bool goesOn = left && !isThere && left->goOnIn(opened->document, ignoresWhitespace);
    if (left && !goesOn) texts.goOn(left, opened);
    session = goesOn ? left : opened;
    session->isSeen = true;
    session->hasGitWorked |= RepositoryWork::of(session->root)->isStillForUs();
    session->isKnownUnsaved = false;
    stashedSince = 0;
    textListener = session->changed.listen([this](const auto& outcomes) { textChanged(outcomes); });
    if (goesOn) {
        if (isKnown) viewer.toast(say("Your unsaved changes are back · saving again", "没保存成功的修改已恢复，正在重新保存"));
        isMissing ? saveSoon() : bringTogether(session);
        return {session, {}};
    }
    // He has only looked at another file while a script has stashed what he had typed here.
    const auto file = TextFile::of(opened->root, opened->path);
    if (file->isGoingOn() || (file->isOnHost && file->hasYoungSaves)) bringTogether(opened);
    if (steps && steps->session) texts.goOn(steps->session, opened);
    if (steps && (opened->restoreHistory(steps->steps) || !steps->session)) return {session, {}};
    if (steps) return {session, hiddenText(*steps->session)};
    const auto hidden = texts.takeHidden(opened);
    if (hidden.isEmpty()) return {session, {}};
    return {session, withTyped(*opened, hidden)};
}

void TypedText::bringBack(const EditorSession::Unsaved& hidden, const EditorSession::Selection& selection) {
    EditorSession::Restored restored;
    session->change(0, [&] {
        restored = session->restoreUnsaved(hidden, selection);
        session->selection = selection;
        return restored.outcomes;
    });
    if (restored.changedOnDisk)
        viewer.toast(fill(say("Changed by another program after your changes could not be saved · its version is loaded; "
                              "%1 brings yours back",
                              "修改没保存成功之后，文件被其他程序改了，已载入新版本；%1 找回你的修改"),
                          shownKeys("⌘Z")));
}

void TypedText::takeOver(TypedText& other) {
    histories.add(std::exchange(other.histories, {}));
    goOnFor(other);
}

void TypedText::goOnFor(TypedText& other) {
    for (const Text& text : std::exchange(other.lookedAfter, {})) lookBack(text);
    saveLeft();
}

Signal<TypedText&>& TypedText::closed() {
    static auto& signal = *new Signal<TypedText&>;
    return signal;
}

// Its file gets what is missing while somebody does something else.
void TypedText::leave() {
    saveTimer.stop();
    textListener = {};
    if (!session) return;
    viewer.finishComposition();
    const Text text = std::exchange(session, nullptr);
    text->goOnUnseen();
    const bool isOnItsWay = sent.peek().contains(text) || (text->hasEdits && pursued.contains(text));
    const bool isSafe = !text->isDirty() && !isOnItsWay;
    if (isSafe) {
        keep(text, Announce::No);
    } else {
        UnsavedTexts::all().leave(text);
        if (!mustWait(*text)) bringTogether(text);
    }
    updateDirty();
}

void TypedText::keep(const Text& text, Announce announce) {
    noteState(text);
    if (text->isDirty()) return keepUnsaved(text, announce);
    histories.keep(text);
    if (text->hasEdits) lookBack(text);
}

// A formatter, say, has read the file before the last save, and writes it now that nobody looks at it any more. A host may tell
// of it long after that.
void TypedText::lookBack(const Text& text) {
    lookedAfter.append(text);
    spawn(viewer.weak_from_this(), [this, text]() -> Task<> {
        const auto ended = guard(viewer.shared_from_this(), [this, text] { lookedAfter.removeOne(text); });
        const auto file = TextFile::of(text->root, text->path);
        const qint64 last = file->lastSave;        // after the next one another text looks back
        const double end = seconds() + longestFormatting;
        const auto isSoon = [&] { return file->isOnHost ? file->hasYoungSaves : seconds() < end; };
        while (!text->isDirty()) {
            co_await sleepFor(file->isOnHost ? 2s : 400ms);
            if (!isSoon() || file->lastSave != last) break;
            if (co_await meet(text, Asked::No, {}) != Outcome::Refused) continue;
            if (!file->isOnHost) co_return;              // it is kept
            co_await hostAnswers(text->root);
        }
        if (!text->isDirty()) co_return;
        UnsavedTexts::all().leave(text);
        bringTogether(text);
    });
}

void TypedText::keepUnsaved(const Text& text, Announce announce) {
    if (!UnsavedTexts::all().leave(text)) return;
    histories.take(text->root, text->path);
    if (announce == Announce::Yes && !std::exchange(text->isKnownUnsaved, true))
        viewer.toast(fill(say("Changes to %1 could not be saved · they are kept and come back when you open it again",
                              "“%1”的修改没能保存，已保留；再次打开它时会恢复"),
                          shownPath(lastName(text->path))));
}

// ---------------------------------------------------------------------------------------------------- Saved later

// False: both changed the same lines, and nobody is there to see it.
bool TypedText::joinUnseen(EditorSession& text, const QByteArray& onDisk, const std::optional<QByteArray>& before) {
    const auto theirs = EditableText::decode(onDisk);
    bool isJoined = false;
    text.change(0, [&] {                           // another window may show it by now
        const auto joined = theirs ? text.join(*theirs, onDisk, before, EditorSession::Contested::Refuse) : std::nullopt;
        isJoined = joined.has_value();
        return joined ? joined->outcomes : QList<EditorSession::Outcome>();
    });
    return isJoined;
}

void TypedText::catchUp(const RepositoryWork& moved) {
    const auto isMoved = [&](const auto& text) { return RepositoryWork::of(text->root).get() == &moved; };
    saveLeftWhere(isMoved);
    if (session && isMoved(session) && session->isDirty()) session->marked ? saveSoon() : saveUnasked();
}

void TypedText::saveLeft(const std::optional<Location>& root) {
    saveLeftWhere([&](const auto& text) { return (!root || text->root == *root) && !mustWait(*text); });
}

void TypedText::saveLeftWhere(const std::function<bool(const Text&)>& isMeant) {
    const auto all = UnsavedTexts::all().left;
    for (const auto& text : all)
        if (isMeant(text)) bringTogether(text);
}

void TypedText::finishLeft(const Text& text) {
    if (UnsavedTexts::all().found(text) && !text->isDirty())
        viewer.toast(fill(say("What you last typed into %1 had not been saved · it is now", "上次在“%1”里最后输入的内容没来得及保存，现在已保存"),
                          shownPath(lastName(text->path))));
    if (!text->isDirty()) UnsavedTexts::all().left.removeOne(text);
    keep(text, Announce::Yes);
}

// Nobody will open the file again to find it.
void TypedText::throwAway(const Text& text) {
    text->savedVersion = text->version;            // another look at the file is still on its way
    spawn(viewer.weak_from_this(), [this, text]() -> Task<> {
        const QString place = text->root.child(text->path).path();
        const auto bytes = EditableText::encode(text->lines(), text->format, text->crlf);
        const bool isThere = bytes && co_await background([place, bytes] { return putTextInTrash(*bytes, place); });
        if (!isThere) {
            text->savedVersion = -1;
            co_return keepUnsaved(text, Announce::No);
        }
        UnsavedTexts::all().settle(text);
        viewer.toast(fill(say("%1 is gone · what you last typed into it lies in the trash", "“%1”已经不在了，上次在里面输入的内容放进了回收站"),
                          shownPath(lastName(text->path))));
    });
}

void TypedText::endConflicts(const Location& root) {
    for (const auto& text : UnsavedTexts::all().left + QList{session})
        if (text && text->root == root) endConflict(text->undoStack);
    histories.endConflicts(root);
}

void TypedText::fileMoved(const Location& root, const QString& from, const QString& to) {
    const auto follow = [&](const std::shared_ptr<EditorSession>& text) {
        if (text && text->root == root) text->path = WorkingTree::movedPath(text->path, from, to);
    };
    follow(session);
    for (const auto& text : UnsavedTexts::all().left) follow(text);
    histories.fileMoved(root, from, to);
}

// ---------------------------------------------------------------------------------------------------- Not in its file yet

bool TypedText::isMissing(const Location& root, const QString& path) const {
    return std::ranges::any_of(UnsavedTexts::all().left, [&](const auto& text) {
        return text->isOf(root, path) && text->isDirty() && !sent.peek().contains(text);
    });
}

std::optional<QStringList> TypedText::lastText(const Location& root, const QString& path) const {
    if (session && session->hasEdits && session->isOf(root, path)) return session->lines();
    const auto& left = UnsavedTexts::all().left;
    const auto waiting = std::ranges::find_if(left, [&](const auto& text) { return text->isOf(root, path); });
    if (waiting != left.end()) return (*waiting)->lines();
    return histories.lines(root, path);
}

bool TypedText::isBesideGit() const {
    return std::ranges::any_of(pursued, [](const Text& text) { return isInDoubt(*text); });
}

// Of those that were left saved, only what undo needs was kept.
QList<WorkingTree::KnownFile> TypedText::files(const Location& root) const {
    QList<WorkingTree::KnownFile> all;
    const auto add = [&](const EditorSession& text) {
        if (text.root == root) all.append({text.path, text.disk.bytes});
    };
    if (session && session->hasEdits) add(*session);
    for (const auto& text : UnsavedTexts::all().left) add(*text);
    for (const QString& path : histories.files(root)) all.append({path});
    return all;
}

QList<TypedText::Missing> TypedText::missing() const {
    QList<Missing> all;
    const auto add = [&all](const std::shared_ptr<EditorSession>& text, TextState state) {
        const auto found = std::ranges::find_if(all, [&](const Missing& other) { return text->isOf(other.root, other.path); });
        const bool isSafe = UnsavedTexts::all().isSafe(text);
        if (found == all.end()) all.append({text->root, text->path, state, isSafe});
        else found->isSafe &= isSafe;
    };
    const auto stateOf = [](const EditorSession& text) { return mustWait(text) ? TextState::waits : TextState::refused; };
    for (const auto& text : sent.peek()) add(text, TextState::onItsWay);
    for (const auto& text : UnsavedTexts::all().left)
        if (text->isDirty() || isInDoubt(*text)) add(text, stateOf(*text));
    if (session && session->isDirty()) add(session, stateOf(*session));
    for (const auto& file : viewer.awaitedFiles()) all.append({file.root, file.path, TextState::onItsWay});
    return all;
}

}  // namespace qorv
