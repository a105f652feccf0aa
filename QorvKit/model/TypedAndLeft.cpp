// Texts that were left: their files are shown no more, or show anew. Those that could not be saved are tried again, and come back
// when their file is opened.

#include "diff/splice.h"
#include "editing/TextJoin.h"
#include "git/files/Moving.h"
#include "model/KnownSince.h"
#include "model/LatelyTyped.h"
#include "model/RepositoryWork.h"
#include "model/TextWrite.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/files/trash.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <ranges>

namespace qorv {

using namespace std::chrono_literals;

namespace {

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

std::optional<TypedText::Returning> TypedText::begin(const std::shared_ptr<EditorSession>& opened) {
    session = opened;
    isFileAway = false;
    KnownSince::noteRead(opened->root.child(opened->path), opened->document->loadMilliseconds / 1000);
    session->hasGitWorked = RepositoryWork::of(session->root)->isStillForUs();
    isAskedOfHost = false;
    textListener = session->changed.listen([this](const auto& outcomes) { textChanged(outcomes); });
    const auto steps = histories.take(opened->root, opened->path);

    goOnBesideGit(opened);
    auto& texts = UnsavedTexts::all();
    if (const auto text = texts.take(opened->root, opened->path)) {
        auto typed = returning(text, *opened);
        texts.goOn(text, opened);
        // The file has it already, but a window that has closed may have saved it beside a Git that is still at work.
        if (!opened->root.isRemote() && opened->lines() == text->lines()) {
            opened->earlier = text->earlier;
            awaitGit(opened, text->disk);
        }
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
    histories.add(std::exchange(other.histories, {}));
    for (const auto& text : std::exchange(other.besideGit, {})) lookAfterGit(text);
}

void TypedText::leave(Leaving how) {
    if (writing) finishWriting(shortWait);
    writing.reset();
    if (how == Leaving::File) stashed.reset();
    if (session) {
        viewer.finishComposition();
        if (session->isDirty() && (isLate(*session) || mustWait(*session))) UnsavedTexts::all().leave(session);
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
    histories.keep(text);
}

void TypedText::keepUnsaved(const std::shared_ptr<EditorSession>& text, Announce announce) {
    histories.take(text->root, text->path);
    UnsavedTexts::all().leave(text);
    if (announce == Announce::Yes && !std::exchange(text->isKnownUnsaved, true))
        viewer.toast(fill(say("Changes to %1 could not be saved · they are kept and come back when you open it again",
                              "“%1”的修改没能保存，已保留；再次打开它时会恢复"),
                          shownPath(lastName(text->path))));
}

// ---------------------------------------------------------------------------------------------------- Saved later

// False: both changed the same lines, and nobody is there to see it.
bool TypedText::joinUnseen(EditorSession& session, const QByteArray& onDisk) {
    const auto text = EditableText::decode(onDisk);
    const bool isJoined = text && session.join(*text, onDisk, EditorSession::Contested::Refuse);
    if (isJoined) KnownSince::noteRead(session.root.child(session.path));
    return isJoined;
}

void TypedText::catchUp(const RepositoryWork& moved) {
    const auto isMoved = [&](const auto& text) { return RepositoryWork::of(text->root).get() == &moved; };
    saveLeftWhere(isMoved);
    if (session && isMoved(session) && session->isDirty()) saveBetweenWords();
}

void TypedText::saveLeft(const std::optional<Location>& root) {
    saveLeftWhere([&](const auto& text) { return (!root || text->root == *root) && !mustWait(*text); });
}

void TypedText::saveLeftWhere(const std::function<bool(const std::shared_ptr<EditorSession>&)>& isMeant) {
    QList<std::shared_ptr<EditorSession>> meant;
    UnsavedTexts::all().left.removeIf([&](const auto& text) {
        const bool isIt = isMeant(text) && !isLate(*text);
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
        noteJoined(text, *write, before);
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
    histories.fileMoved(root, from, to);
}

// ---------------------------------------------------------------------------------------------------- Not in its file yet

bool TypedText::isMissing(const Location& root, const QString& path) const {
    return std::ranges::any_of(UnsavedTexts::all().left, [&](const auto& text) { return text->isOf(root, path); });
}

std::optional<QStringList> TypedText::lastText(const Location& root, const QString& path) const {
    if (session && session->hasEdits && session->isOf(root, path)) return session->lines();
    const auto& left = UnsavedTexts::all().left;
    const auto waiting = std::ranges::find_if(left, [&](const auto& text) { return text->isOf(root, path); });
    if (waiting != left.end()) return (*waiting)->lines();
    return histories.lines(root, path);
}

std::optional<QByteArray> TypedText::typedLately(const Location& root, const QString& path) const {
    const auto saved = LatelyTyped::find(root, path);
    const bool isPause = saved && appActive() && seconds() - std::max(lastChange, saved->time) < longestPause;
    return isPause ? std::optional(saved->contents) : std::nullopt;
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
    for (const auto& text : UnsavedTexts::all().left) add(text, stateOf(*text));
    if (session && session->isDirty()) add(session, stateOf(*session));
    for (const auto& file : viewer.awaitedFiles()) all.append({file.root, file.path, TextState::onItsWay});
    return all;
}

}  // namespace qorv
