// Writing the edited text back, in place and in the file's own format, but never over a version that somebody else wrote.

#include "canvas/CodeScrollContainer.h"
#include "git/comparing/SideBytes.h"
#include "markdown/editor/MarkdownView.h"
#include "model/TextWrite.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"
#include "remote/LostAnswers.h"

namespace qorv {

namespace {

constexpr double saveDelay = 1, longestDelay = 10;         // seconds after the last key, and after the first

QString fileIsGone() { return say("Not saved: the file is gone", "没有保存：文件已经不在了"); }

}  // namespace

// Whoever changed it: typed in one of the views, undone, or written by another program.
void ViewerModel::textChanged(const QList<EditorSession::Outcome>& outcomes) {
    if (outcomes.isEmpty()) return;
    if (onLinesReplaced) {
        QList<LineEdit> edits;
        for (const auto& outcome : outcomes) edits.append(outcome.change);
        onLinesReplaced(edits);
    }
    if (editor->marked) return;                    // half a word is no edit yet
    updateDirty();
    refreshConflicts();
    hunksChanged();
    saveSoon();
    compareSoon();
    saveWhenWindowIsLeft();
    caretShown = after({}, [this] { showCaretInBothPanes(); });   // when the writer's own view has scrolled
}

void ViewerModel::updateDirty() { isDirty.set(editor && editor->isDirty()); }

bool ViewerModel::hasUnsavedEdits(const Location& root, const QString& path) const {
    return editor && editor->hasEdits && *request && request->root == root && request->path == path;
}

// Whoever types without a pause is saved now and then too: no power cut should cost minutes.
void ViewerModel::saveSoon() {
    if (!saveTimer.running()) firstUnsaved = seconds();
    const double left = std::clamp(firstUnsaved + longestDelay - seconds(), 0.0, saveDelay);
    saveTimer = after(std::chrono::milliseconds(qRound(left * 1000)), [this] { saveInBackground(); });
}

// A menu or the list of an input method takes no window's keyboard.
void ViewerModel::saveWhenWindowIsLeft() {
    windowLeft.track([this] {
        const Window* window = container ? windowOf(container) : nullptr;
        return window && window->key.get();
    });
}

// Whatever an input method still composes becomes text like any other.
void ViewerModel::finishComposition() {
    if (markdownView) markdownView->text->commitMarkedText();
    if (container) return container->canvas->commitMarkedText();
    if (!editor || !editor->marked) return;
    const auto [row, range] = *editor->marked;     // the canvas went away in the middle of it
    const QString text = editor->lines()[row].mid(range.from, range.length());
    const TextPosition place{row, range.from};
    editor->setMarkedText({}, place);
    editor->edit({place, place, text}, EditorSession::Kind::typing, {place, place});
}

// Whoever asks for it goes on with what is on disk, or leaves: it is there when this returns.
bool ViewerModel::saveEdits() {
    if (!editor) return true;
    finishComposition();
    saveTimer.stop();
    if (mustWait(*editor)) return true;
    editor->waitsForHost = false;                  // whoever asks is to hear of it once more
    if (writing) {                                 // an older text, on its way already
        const int version = writing->version;
        if (finishWriting() == Written::No && (!editor || !editor->isDirty() || editor->version == version)) return false;
    }
    for (int tries = 0; editor->isDirty(); ++tries) {
        if (tries == mostTries) {
            toast(say("Not saved: another program keeps writing this file", "没有保存：其他程序一直在写这个文件"));
            return false;
        }
        writing = std::make_shared<TextWrite>(*editor);
        const Written written = finishWriting();
        if (written != Written::Joined) return written == Written::Yes;
    }
    return true;
}

// Somebody goes on typing: a worker saves the text as it is now.
void ViewerModel::saveInBackground() {
    if (!editor || !editor->isDirty() || mustWait(*editor)) return;
    if (writing || editor->marked) return saveSoon();      // half a word of Chinese is not to be written
    writing = std::make_shared<TextWrite>(*editor);
    spawn(weak_from_this(), [this, write = writing]() -> Task<> {
        co_await background([write] { write->outcome(); });
        if (write == writing) finishWriting();     // else somebody could not wait for the worker
        lookAtFile();                              // which nobody did while it was being written
    });
}

ViewerModel::Written ViewerModel::finishWriting() {
    const auto write = std::exchange(writing, nullptr);
    const auto& [canBeEncoded, digest, file] = write->outcome();
    if (!canBeEncoded) {
        toast(say("Not saved: the text cannot be written in the file's encoding", "没有保存：内容无法用文件原来的编码写入"));
        return Written::No;
    }
    if (!file && digest.fingerprint == editor->disk.fingerprint && !LostAnswers::areLeft(editor->root.child(editor->path))) {
        editor->savedVersion = write->version;     // typed and taken back
        updateDirty();
        return Written::Yes;
    }
    if (file) return finishLocally(*write);
    saveRemotely(editor, *write);
    noteWritten();
    return Written::Yes;
}

void ViewerModel::noteWritten() {
    // Before anybody hears of the write, or the next refresh would load the file again below the caret.
    signature = signatureOf(HostFiles::stamp(editor->path, editor->root), loadedStamp);
    updateDirty();
    if (*annotating) annotateSoon();
}

ViewerModel::Written ViewerModel::finishLocally(TextWrite& write) {
    const files::InPlaceResult& result = *write.outcome().file;
    switch (result.state) {
        case files::InPlace::Written:
            editor->markSaved(write.outcome().digest, write.version);
            noteWritten();
            if (onFileWritten) onFileWritten(editor->root);
            return Written::Yes;
        case files::InPlace::Changed:
            // Not in the middle of a word, be it the other program's; the next save finds it too.
            if (editor->marked || mustWait(*editor) || write.hasMetHalfAText()) {
                saveSoon();
                return Written::No;
            }
            return adoptOutsideChange(result.info.size > write.limit ? SideBytes{SideBytes::State::tooLarge}
                                                                     : SideBytes{SideBytes::State::read, result.onDisk, result.info.size})
                       ? Written::Joined
                       : Written::No;
        case files::InPlace::Gone: toast(fileIsGone()); return Written::No;
        case files::InPlace::Failed: break;
    }
    // Should the old text not have come back either, the next save has to replace what stands there now.
    if (!result.onDisk.isEmpty()) editor->disk.fingerprint = sha256Digest(result.onDisk);
    toast(result.problem);
    return Written::No;
}

// ---------------------------------------------------------------------------------------------------- Files on hosts

// The text counts as saved as soon as it is on its way, until the host says otherwise.
void ViewerModel::saveRemotely(const std::shared_ptr<EditorSession>& session, TextWrite& write) {
    const auto& outcome = write.outcome();
    const Location place = session->root.child(session->path);
    const auto expected = HostFiles::Expected::checksum(session->disk.checksum, session->disk.bytes);
    session->markSaved(outcome.digest, write.version);
    const int number = ++session->remoteWritesSent;
    remoteWritesOnTheirWay.append(place.name());

    spawn(weak_from_this(), [=, this, digest = outcome.digest, sent = HostFiles::startWriteInPlace(outcome.digest.bytes, place, expected)]() mutable -> Task<> {
        const HostFiles::WriteOutcome answer = co_await std::move(sent);
        remoteWritesOnTheirWay.removeOne(place.name());
        if (answer.kind == HostFiles::WriteOutcome::Kind::written) {
            session->confirmed = digest;
            session->waitsForHost = false;
            if (onFileWritten) onFileWritten(session->root);
        } else if (number == session->remoteWritesSent) {  // a later write carries this text too
            remoteWriteFailed(session, answer);
        }
    });
}

void ViewerModel::remoteWriteFailed(const std::shared_ptr<EditorSession>& session, const HostFiles::WriteOutcome& outcome) {
    using Kind = HostFiles::WriteOutcome::Kind;
    const auto confirmed = session->confirmed;
    session->revertToConfirmed();
    if (session == editor) writing.reset();        // what follows decides about this text too
    if (mustWait(*session)) {                      // at the end it is saved again
        if (session != editor) waiting.append(session);
        return updateDirty();
    }
    const bool hasWaited = confirmed && outcome.bytes == confirmed->bytes;             // for a write that was refused
    if (outcome.kind == Kind::changed && !hasWaited) {
        const SideBytes onHost{SideBytes::State::read, outcome.bytes, outcome.bytes.size()};
        // Whoever waits for the text waits for the joined one.
        if (session != editor && joinLeft(*session, outcome.bytes)) return saveLeft(session);
        if (session == editor && adoptOutsideChange(onHost)) return void(saveEdits());
    }
    remoteWritesRefused.append(lastName(session->path));
    if (session != editor) {
        if (auto unsaved = session->unsaved()) keepUnsaved(session, std::move(*unsaved), true);
        return;
    }
    updateDirty();
    const bool isKnown = std::exchange(session->waitsForHost, outcome.isUnanswered);
    if (outcome.kind == Kind::failed) {
        if (!isKnown || !outcome.isUnanswered) toast(fill(say("Not saved: %1", "保存失败：%1"), outcome.message));
    } else if (outcome.kind == Kind::gone) {
        toast(fileIsGone());
    } else if (hasWaited) {
        saveSoon();
    }
}

}  // namespace qorv
