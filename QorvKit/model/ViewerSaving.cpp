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
        if (!finishWriting() && (!editor || !editor->isDirty() || editor->version == version)) return false;
    }
    if (!editor->isDirty()) return true;
    writing = std::make_shared<TextWrite>(*editor);
    return finishWriting();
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

// True: the file holds the text that was to be written, or will on its host. Else the user hears why not.
bool ViewerModel::finishWriting() {
    const auto write = std::exchange(writing, nullptr);
    const auto& [canBeEncoded, bytes, digest, file] = write->outcome();
    if (!canBeEncoded) {
        toast(say("Not saved: the text cannot be written in the file's encoding", "没有保存：内容无法用文件原来的编码写入"));
        return false;
    }
    if (!file && digest.fingerprint == editor->diskFingerprint && !LostAnswers::areLeft(editor->root.child(editor->path))) {
        editor->savedVersion = write->version;     // typed and taken back
        updateDirty();
        return true;
    }
    if (file) return finishLocally(*write);
    saveRemotely(editor, *write);
    noteWritten();
    return true;
}

void ViewerModel::noteWritten() {
    // Before anybody hears of the write, or the next refresh would load the file again below the caret.
    signature = signatureOf(HostFiles::stamp(editor->path, editor->root), loadedStamp);
    updateDirty();
    if (*annotating) annotateSoon();
}

bool ViewerModel::finishLocally(TextWrite& write) {
    const files::InPlaceResult& result = *write.outcome().file;
    switch (result.state) {
        case files::InPlace::Written:
            editor->markSaved(write.outcome().digest, write.version);
            noteWritten();
            if (onFileWritten) onFileWritten(editor->root);
            return true;
        case files::InPlace::Changed:
            if (editor->marked || mustWait(*editor))       // not in the middle of a word; the next save finds it too
                saveSoon();
            else
                adoptOutsideChange(result.info.size > write.limit ? SideBytes{SideBytes::State::tooLarge}
                                                                  : SideBytes{SideBytes::State::read, result.onDisk, result.info.size});
            return false;
        case files::InPlace::Gone: toast(fileIsGone()); return false;
        case files::InPlace::Failed: break;
    }
    // Should the old text not have come back either, the next save has to replace what stands there now.
    if (!result.onDisk.isEmpty()) editor->diskFingerprint = EditInfo::fingerprintOf(result.onDisk);
    toast(result.problem);
    return false;
}

// ---------------------------------------------------------------------------------------------------- Files on hosts

// The text counts as saved as soon as it is on its way, until the host says otherwise.
void ViewerModel::saveRemotely(const std::shared_ptr<EditorSession>& session, TextWrite& write) {
    const auto& outcome = write.outcome();
    const Location place = session->root.child(session->path);
    const auto expected = HostFiles::Expected::checksum(session->diskChecksum.value_or(posixChecksum({})));
    session->markSaved(outcome.digest, write.version);
    const int number = ++session->remoteWritesSent;
    remoteWritesOnTheirWay.append(place.name());

    spawn(weak_from_this(), [=, this, digest = outcome.digest, sent = HostFiles::startWriteInPlace(outcome.bytes, place, expected)]() mutable -> Task<> {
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
    remoteWritesRefused.append(lastName(session->path));
    if (session != editor) {
        if (auto unsaved = session->unsaved()) keepUnsaved(*session, std::move(*unsaved), true);
        return;
    }
    updateDirty();
    const bool isKnown = std::exchange(session->waitsForHost, outcome.isUnanswered);
    if (outcome.kind == Kind::failed) {
        if (!isKnown || !outcome.isUnanswered) toast(fill(say("Not saved: %1", "保存失败：%1"), outcome.message));
    } else if (outcome.kind == Kind::gone) {
        toast(fileIsGone());
    } else if (confirmed && EditInfo::fingerprintOf(outcome.bytes) == confirmed->fingerprint) {
        saveSoon();                                // it had waited for a write that was refused
    } else {
        adoptOutsideChange({SideBytes::State::read, outcome.bytes, outcome.bytes.size()});
    }
}

}  // namespace qorv
