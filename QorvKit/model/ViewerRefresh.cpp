// Notices what other programs do to the shown file and to the commit that it is compared with.

#include "canvas/CodeScrollContainer.h"
#include "editing/KeptSelection.h"
#include "git/stashes/Stash.h"
#include "git/comparing/SideBytes.h"
#include "git/comparing/SideText.h"
#include "git/status/FilesAside.h"
#include "model/BlameColumn.h"
#include "model/HalfWritten.h"
#include "model/KnownSince.h"
#include "model/MarkdownPanes.h"
#include "model/RepositoryWork.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "markdown/editor/MarkdownView.h"
#include "model/ViewerModel.h"
#include "platform/files/writers.h"
#include "platform/input/keys.h"
#include "platform/tasks/tasks.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/FilesAsideThere.h"
#include "remote/HooksThere.h"
#include "remote/LostAnswers.h"

#include <algorithm>
#include <thread>

namespace qorv {

namespace {

// Reads a file that another program may just be writing, and waits until that is complete. None: the program takes longer. Where
// nobody is typing, a file that is always open, such as a log, is shown as it grows.
std::optional<SideBytes> readWhole(const Location& file, const QByteArray& known, qint64 limit, bool isTypedIn) {
    const auto read = [&] { return readWorkingFile(file, LinkContents::None, limit); };
    if (file.isRemote()) return read();
    for (int looks = 1; looks <= 50; ++looks) {
        const QString before = files::stamp(file.path());
        const SideBytes found = read();
        const auto info = found.state == SideBytes::State::read ? files::info(file.path()) : std::nullopt;
        const bool isHalf = info && isHalfWritten(found.bytes, known, *info);
        if (!isHalf && (!isTypedIn || files::isReadWhole(file.path(), before))) return found;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return {};
}

}  // namespace

void ViewerModel::setBaseStamp(const std::optional<QString>& stamp) { baseStamp.set(stamp); }

QString ViewerModel::signatureOf(const QString& fileStamp, const std::optional<QString>& base) {
    return fileStamp + '|' + base.value_or(QString());
}

void ViewerModel::refresh(const std::optional<QString>& stamp) {
    setBaseStamp(stamp);                           // documents from now on are loaded for this other side
    // The status has come, so the host answers again, and may take texts that could not be sent to it.
    typed->askHostAgain();
    lookAtFile();
    if (markdown->view) markdown->view->text->lookAtPictures();
}

void ViewerModel::lookAtFile() {
    if (!*request || std::holds_alternative<DiffRequest::Commit>(request->source)) return;
    wasToLook = isLoading;                         // the file may have changed after it was read: look again when it is loaded
    if (wasToLook) return;
    // When the write or the work of Git has ended, this is called again.
    const auto isMoving = [this] { return typed->isBeingWritten() || RepositoryWork::of(request.peek()->root)->isStill(); };
    if (isMoving()) return;
    spawn(weak_from_this(), [this, isMoving, shown = *request.peek()]() -> Task<> {
        const QString stamp = co_await background([shown] { return HostFiles::stamp(shown.path, shown.root); });
        if (request.peek() != shown || isMoving()) co_return;            // another one is being loaded
        if (isLoading.peek()) co_return lookAtFile();
        const QString now = signatureOf(stamp, baseStamp.peek());
        if (now == signature) co_return;
        if (!editor) co_return reload();
        // Not while a word is being composed. When it is saved, this is called again.
        if (editor->marked || typed->isOnItsWay()) co_return;

        const auto session = editor;
        const QByteArray known = session->disk.fingerprint;
        const auto sent = session->remoteWritesSent;
        const auto file = shown.root.child(shown.path);
        const bool isGoingOn = typed->isGoingOn() || !session->earlier.isEmpty();
        const bool isTypedIn = isBeingEdited();
        const auto [onDisk, fingerprint, isAside, gitThere] = co_await background([=, bytes = session->disk.bytes,
                                                                                   versions = session->knownVersions()] {
            if (isTypedIn) isThereSoon(file);
            const qint64 limit = std::max(mostEditedBytes, qint64(bytes.size()));
            bool isHalf = false;                   // in which nobody may go on typing: the rest would push his words elsewhere
            const auto read = [&] {
                const auto found = readWhole(file, bytes, limit, isGoingOn);
                isHalf = !found && isGoingOn;
                return found ? *found : readWorkingFile(file, LinkContents::None, limit);
            };
            // Git in a terminal may have put the text aside a moment ago, before `GitElsewhere` has noticed. It will bring it
            // back, be it while it is asked.
            for (int looks = 1;; ++looks) {
                const SideBytes found = read();
                const QByteArray fingerprint = sha256Digest(found.bytes);
                const auto isStashed = [&] {
                    return Git::beforeStash(shown.path, versions, found.ifRead(), shown.root).has_value();
                };
                const bool isChanged = fingerprint != known && found.state != SideBytes::State::failed;
                const auto gitThere = isChanged && file.isRemote() ? whoHasFilesAside(file) : std::nullopt;
                const bool isAside = isChanged && (isHalf || gitThere || (isGoingOn && isStashed()) ||
                                                   Git::filesAside(shown.root) == Git::FilesAside::Yes);
                if (!isChanged || isAside || !isGoingOn || looks == 5 || read().bytes == found.bytes)
                    return std::tuple(found, fingerprint, isAside, gitThere);
            }
        });
        if (gitThere) {
            const auto work = RepositoryWork::of(shown.root);
            holdUntilEnded(work->keepStill(RepositoryWork::Whose::Others), *gitThere, *shown.root.sshTarget());
        }
        if (isAside && isGoingOn) nextLook = after(std::chrono::seconds(1), [this] { lookAtFile(); });
        if (isAside || session != editor || isLoading.peek() || RepositoryWork::of(session->root)->isStill()) co_return;
        const bool wasWritten = typed->isBeingWritten() || known != session->disk.fingerprint ||
                                sent != session->remoteWritesSent;
        wasWritten || session->marked ? lookAtFile() : compareWithDisk(onDisk, fingerprint, now);
    });
}

void ViewerModel::compareWithDisk(const SideBytes& onDisk, const QByteArray& fingerprint, const QString& now) {
    using State = SideBytes::State;
    const bool baseMoved = baseStamp.peek() != loadedStamp;
    if (onDisk.state == State::failed && editor->root.isRemote()) return;          // the host was not reached: nothing is known
    if (onDisk.state == State::read && fingerprint == editor->disk.fingerprint) {
        if (!baseMoved) {
            signature = now;
            typed->fileIsThere();
        } else {
            reload();
        }
    } else if (LostAnswers::explains(editor->root.child(editor->path), onDisk.bytes)) {
        editor->confirmWrite(onDisk.bytes);        // it is our own text, which has arrived after all
        editor->revertToConfirmed();
        signature = now;
        typed->saveUnasked();
    } else if (!editor->hasEdits) {
        reload();
    } else if (onDisk.exists()) {
        adoptOutsideChange(onDisk);
        signature = now;
        if (baseMoved && !isLoading) reload();
    } else if (!editor->holdsOnlyCopy()) {
        reload();
    } else {
        signature = now;
        toast(say("The file was deleted · your changes are kept here, not written", "文件已被删除 · 修改还在这里，没有写入"));
    }
}

bool ViewerModel::adoptOutsideChange(const SideBytes& onDisk) {
    const auto text = onDisk.state == SideBytes::State::read ? EditableText::decode(onDisk.bytes) : std::nullopt;
    const bool wasOnlyCopy = editor->holdsOnlyCopy();
    if (!text || textProblem(onDisk.bytes, text, EditLimits::with(editor->lines())) || !container) {
        if (wasOnlyCopy) {
            const auto session = editor;
            endEditing();                          // keeps the text for when the file can be edited again
            toast(say("The file was changed by another program and can no longer be edited here · your changes are kept",
                      "文件被其他程序改成了无法在这里编辑的内容 · 你的修改已保留"));
            if (!isShown(*session)) return false;
        }
        loadsTextAnew = true;
        reload();
        return false;
    }
    finishComposition();
    const auto selection = editor->selection.value_or(EditorSession::Selection());
    const auto typed = editor->isDirty() ? std::optional(UnsavedTexts::textOf(*editor)) : std::nullopt;
    std::optional<EditorSession::Joined> joined;
    editor->change(selection.head.row, [&] {
        joined = editor->join(*text, onDisk.bytes);
        if (joined) return joined->outcomes;
        if (!wasOnlyCopy) return QList<EditorSession::Outcome>();
        const auto kept = keptSelection(selection, editor->lines(), text->lines);
        const auto outcome = editor->adoptDiskText(*text, onDisk.bytes, selection);
        editor->selection = kept;
        return QList{outcome};
    });
    if (joined) KnownSince::noteRead(editor->root.child(editor->path));
    if (!joined && !wasOnlyCopy) {
        loadsTextAnew = true;
        reload();
        return false;
    }
    blame->updateSoon();
    if (joined && !joined->hasGivenWay) return true;
    if (typed) UnsavedTexts::all().keepHidden(editor, *typed);
    if (!onWarning) return false;
    const QString news =
        joined ? say("Another program changed the same lines · its version of them is loaded; %1 brings yours back",
                     "其他程序也改了这几行，已载入它的版本；%1 找回你的修改")
               : say("Changed by another program · its version is loaded; %1 brings yours back",
                     "文件被其他程序改了，已载入新版本；%1 找回你的修改");
    onWarning(fill(news, shownKeys("⌘Z")));
    return false;
}

}  // namespace qorv
