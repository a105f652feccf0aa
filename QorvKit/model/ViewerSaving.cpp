// Writing the edited text back, in place and in the file's own format, but never over a version that somebody else wrote.

#include "canvas/CodeScrollContainer.h"
#include "git/comparing/SideBytes.h"
#include "git/comparing/SideText.h"
#include "markdown/editor/MarkdownView.h"
#include "model/ViewerModel.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

namespace qorv {

namespace {

constexpr std::chrono::milliseconds saveDelay(1000);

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

void ViewerModel::saveSoon() {
    saveTimer = after(saveDelay, [this] {
        if (editor && editor->marked)
            saveSoon();                            // half a word of Chinese is not to be written
        else
            saveEdits();
    });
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

bool ViewerModel::saveEdits() {
    if (!editor) return true;
    finishComposition();
    saveTimer.stop();
    if (!editor->isDirty()) return true;

    const auto bytes = EditableText::encode(editor->lines(), editor->format, editor->crlf);
    if (!bytes) {
        toast(say("Not saved: the text cannot be written in the file's encoding", "没有保存：内容无法用文件原来的编码写入"));
        return false;
    }
    const bool canBeSame = editor->savedSize == 0 || editor->savedSize == bytes->size();      // or there is nothing to compute
    if (canBeSame && EditInfo::fingerprintOf(*bytes) == editor->diskFingerprint) {
        editor->savedVersion = editor->version;    // typed and taken back
        updateDirty();
        return true;
    }
    if (!editor->root.isRemote()) return saveLocally(*bytes);
    saveRemotely(*bytes);
    return true;
}

void ViewerModel::noteWritten() {
    // Before anybody hears of the write, or the next refresh would load the file again below the caret.
    signature = signatureOf(HostFiles::stamp(editor->path, editor->root), loadedStamp);
    updateDirty();
    if (*annotating) annotateSoon();
    if (onFileWritten) onFileWritten(editor->root);
}

bool ViewerModel::saveLocally(const QByteArray& bytes) {
    const QString path = join(editor->root.path(), editor->path);
    const QString expected = QString::fromLatin1(editor->diskFingerprint.toHex());
    const qint64 limit = std::max(mostEditedBytes, editor->savedSize);
    const files::InPlaceResult result = files::writeInPlace(path, bytes, expected, limit, files::Links::Refuse);
    switch (result.state) {
        case files::InPlace::Written:
            editor->markSaved(bytes);
            noteWritten();
            return true;
        case files::InPlace::Changed:
            adoptOutsideChange(result.info.size > limit ? SideBytes{SideBytes::State::tooLarge}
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
void ViewerModel::saveRemotely(const QByteArray& bytes) {
    const auto session = editor;
    const Location file = session->root.child(session->path);
    const auto expected = HostFiles::Expected::checksum(session->diskChecksum.value_or(posixChecksum({})));
    session->markSaved(bytes);
    const int number = ++session->remoteWritesSent;
    remoteWritesOnTheirWay.append(file.name());

    spawn(weak_from_this(), [=, this, write = HostFiles::startWriteInPlace(bytes, file, expected)]() mutable -> Task<> {
        const HostFiles::WriteOutcome outcome = co_await std::move(write);
        remoteWritesOnTheirWay.removeOne(file.name());
        if (outcome.kind == HostFiles::WriteOutcome::Kind::written)
            session->confirmWrite(bytes);
        else if (number == session->remoteWritesSent)      // a later write carries this text too
            remoteWriteFailed(session, outcome);
    });
    noteWritten();
}

void ViewerModel::remoteWriteFailed(const std::shared_ptr<EditorSession>& session, const HostFiles::WriteOutcome& outcome) {
    using Kind = HostFiles::WriteOutcome::Kind;
    const auto confirmed = session->confirmed;
    session->revertToConfirmed();
    remoteWritesRefused.append(lastName(session->path));
    if (session != editor) {
        if (auto unsaved = session->unsaved()) keepUnsaved(*session, std::move(*unsaved), true);
        return;
    }
    updateDirty();
    if (outcome.kind == Kind::failed) {
        toast(fill(say("Not saved: %1", "保存失败：%1"), outcome.message));
    } else if (outcome.kind == Kind::gone) {
        toast(fileIsGone());
    } else if (confirmed && EditInfo::fingerprintOf(outcome.bytes) == confirmed->fingerprint) {
        saveSoon();                                // it had waited for a write that was refused
    } else {
        adoptOutsideChange({SideBytes::State::read, outcome.bytes, outcome.bytes.size()});
    }
}

}  // namespace qorv
