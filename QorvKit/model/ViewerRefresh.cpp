// Notices what other programs do to the shown file and to the commit that it is compared with.

#include "canvas/CodeScrollContainer.h"
#include "editing/KeptSelection.h"
#include "git/stashes/Stash.h"
#include "git/comparing/SideBytes.h"
#include "git/comparing/SideText.h"
#include "model/BlameColumn.h"
#include "model/MarkdownPanes.h"
#include "model/RepositoryWork.h"
#include "model/SavedThere.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "markdown/editor/MarkdownView.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/tasks/tasks.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/FilesAsideThere.h"
#include "remote/HooksThere.h"
#include "remote/LostAnswers.h"

#include <algorithm>

namespace qorv {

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
    const auto isStill = [this] { return RepositoryWork::of(request.peek()->root)->isStill(); };
    if (isStill()) return;                         // at its end this is called again
    spawn(weak_from_this(), [this, isStill, shown = *request.peek()]() -> Task<> {
        const QString stamp = co_await background([shown] { return HostFiles::stamp(shown.path, shown.root); });
        if (request.peek() != shown || isStill()) co_return;             // another one is being loaded
        if (isLoading.peek()) co_return lookAtFile();
        const QString now = signatureOf(stamp, baseStamp.peek());
        if (now == signature) co_return;
        if (!editor) co_return reload();
        if (editor->marked) co_return;             // not while a word is being composed: when it is saved, this is called again
        if (editor->root.isRemote()) co_return co_await lookThere(shown, now);
        baseStamp.peek() != loadedStamp ? reload() : typed->look();
    });
}

Task<> ViewerModel::lookThere(DiffRequest shown, QString now) {
    if (typed->isOnItsWay()) co_return;
    const auto session = editor;
    const QByteArray known = session->disk.fingerprint;
    const auto sent = session->remoteWritesSent;
    const auto file = shown.root.child(shown.path);
    const bool isGoingOn = typed->isGoingOn();
    const auto saved = SavedThere::about(shown.root, shown.path);
    const auto [onDisk, fingerprint, isAside, gitThere, readBy] = co_await background([=, bytes = session->disk.bytes] {
        const qint64 limit = std::max(mostEditedBytes, qint64(bytes.size()));
        const auto read = [&] { return readWorkingFile(file, LinkContents::None, limit); };
        // Git there may have put the text aside a moment ago. It will bring it back, be it while it is asked.
        for (int looks = 1;; ++looks) {
            const SideBytes found = read();
            const QByteArray fingerprint = sha256Digest(found.bytes);
            const bool isChanged = fingerprint != known && found.state != SideBytes::State::failed;
            const auto gitThere = isChanged ? whoHasFilesAside(file) : std::nullopt;
            const bool mayBeStashed = isChanged && isGoingOn;
            const bool isAside = gitThere || (mayBeStashed && Git::beforeStash(shown.path, bytes, found.ifRead(), shown.root));
            if (isChanged && !isAside && isGoingOn && looks < 5 && read().bytes != found.bytes) continue;
            const auto readBy = isChanged && !isAside ? saved.readBy(bytes, found.bytes) : std::nullopt;
            return std::tuple(found, fingerprint, isAside, gitThere, readBy);
        }
    });
    if (gitThere) {
        const auto work = RepositoryWork::of(shown.root);
        holdUntilEnded(work->keepStill(RepositoryWork::Whose::Others), *gitThere, *shown.root.sshTarget());
    }
    if (isAside && isGoingOn) nextLook = after(std::chrono::seconds(1), [this] { lookAtFile(); });
    if (isAside || session != editor || isLoading.peek() || RepositoryWork::of(session->root)->isStill()) co_return;
    const bool wasWritten = known != session->disk.fingerprint || sent != session->remoteWritesSent;
    wasWritten || session->marked ? lookAtFile() : compareWithHost(onDisk, fingerprint, now, readBy);
}

void ViewerModel::compareWithHost(const SideBytes& onDisk, const QByteArray& fingerprint, const QString& now,
                                  const std::optional<QByteArray>& readBy) {
    using State = SideBytes::State;
    if (onDisk.state == State::failed) return;     // the host was not reached: nothing is known
    const bool baseMoved = baseStamp.peek() != loadedStamp;
    if (onDisk.state == State::read && fingerprint == editor->disk.fingerprint) {
        signature = now;
        if (baseMoved) reload();
    } else if (LostAnswers::explains(editor->root.child(editor->path), onDisk.bytes)) {
        editor->confirmWrite(onDisk.bytes);        // it is our own text, which has arrived after all
        editor->revertToConfirmed();
        signature = now;
        typed->saveUnasked();
    } else if (!editor->hasEdits) {
        reload();
    } else if (onDisk.exists()) {
        adoptOutsideChange(onDisk, readBy);
        signature = now;
        if (baseMoved && !isLoading) reload();
    } else {
        signature = now;
        noteGone();
    }
}

// Its text is shown on as long as only that has what was typed.
void ViewerModel::noteGone() {
    if (!editor->holdsOnlyCopy()) return reload();
    toast(say("The file was deleted · your changes are kept here, not written", "文件已被删除 · 修改还在这里，没有写入"));
}

bool ViewerModel::adoptOutsideChange(const SideBytes& onDisk, const std::optional<QByteArray>& before) {
    const auto text = onDisk.state == SideBytes::State::read ? EditableText::decode(onDisk.bytes) : std::nullopt;
    const bool wasOnlyCopy = editor->holdsOnlyCopy();
    if (!text || textProblem(onDisk.bytes, text, EditLimits::with(editor->lines()))) {
        if (wasOnlyCopy) {
            const auto session = editor;
            session->isKnownUnsaved = true;
            endEditing();                          // keeps the text for when the file can be edited again
            toast(say("The file was changed by another program and can no longer be edited here · your changes are kept",
                      "文件被其他程序改成了无法在这里编辑的内容 · 你的修改已保留"));
            if (!isShown(*session)) return false;
        }
        reload();
        return false;
    }
    finishComposition();
    const auto selection = editor->selection.value_or(EditorSession::Selection());
    const auto typed = editor->isDirty() ? std::optional(UnsavedTexts::textOf(*editor)) : std::nullopt;
    std::optional<EditorSession::Joined> joined;
    editor->change(selection.head.row, [&] {
        const QByteArray known = editor->disk.fingerprint;
        const auto then = editor->selection;
        joined = editor->join(*text, onDisk.bytes, before);
        if (joined && !editor->isDirty())
            editor->selection = selectionIn(editor->disk.fingerprint, editor->selection, known, then);
        if (joined) return joined->outcomes;
        const auto kept = keptSelection(selection, editor->lines(), text->lines);
        const auto outcome = editor->adoptDiskText(*text, onDisk.bytes, selection);
        editor->selection = kept;
        return QList{outcome};
    });
    blame->updateSoon();
    if (!joined && !wasOnlyCopy) {                 // nothing of what was typed could be taken back in such a text
        editor->undoStack.clear();
        editor->redoStack.clear();
        return true;
    }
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
