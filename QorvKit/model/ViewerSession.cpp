// The editing session of the shown file: its beginning and end, and the comparison that follows the text while it is edited.
// What a session leaves behind is kept here: the history of a saved text, and any text that could not be saved.

#include "canvas/CodeScrollContainer.h"
#include "diff/InlineDiff.h"
#include "git/comparing/LineDiff.h"
#include "git/comparing/UnseenChange.h"
#include "markdown/editor/MarkdownView.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/input/keys.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr std::chrono::milliseconds comparisonDelay(150);
constexpr qsizetype mostHistories = 8;

QString keyOf(const Location& root, const QString& path) { return root.projectKey() + QChar(0) + path; }

template <class Kept>
std::optional<Kept> take(QList<Kept>& list, const QString& key) {
    const auto found = std::ranges::find(list, key, &Kept::key);
    if (found == list.end()) return {};
    return list.takeAt(found - list.begin());
}

// What was typed and gave way to another program's version, which has given way itself by now.
EditorSession::Unsaved hiddenText(EditorSession& session) {
    if (session.undoStack.last().hidesUnsaved) session.undo();
    return {session.lines(), session.format, session.crlf, session.undoStack, session.redoStack, session.disk.fingerprint};
}

struct Comparison {
    QList<Hunk> hunks;
    std::optional<QString> note;
    std::optional<Side> withoutEnd = {};
};

// What is needed to compare an edited text, so that the rest can happen on a worker. That includes letting go of the lines: there
// may be a hundred thousand, and the next key copies them all if somebody else still holds them.
struct EditedText {
    QStringList left, lines;
    TextFormat format;
    std::optional<QList<bool>> crlf;
    std::optional<QByteArray> base;
    bool ignoreWhitespace;

    std::optional<Comparison> compare() {
        lines.detach();
        const auto comparison = compareLines();
        lines = {};                                // `clear` would keep the room
        return comparison;
    }

    std::optional<Comparison> compareLines() const {
        const auto bytes = EditableText::encode(lines, format, crlf);
        if (!bytes) return {};
        if (!base) return Comparison{bytes->isEmpty() ? QList<Hunk>() : QList<Hunk>{{.rightCount = int(lines.size())}}, {}};
        std::optional<QList<Hunk>> hunks = Git::diff(base, bytes, ignoreWhitespace);
        if (!hunks) return {};
        if (hunks->isEmpty()) return Comparison{{}, Git::identityNote(*bytes == *base, ignoreWhitespace)};
        InlineDiff::annotateHunks(*hunks, left, lines, ignoreWhitespace);
        return Comparison{*hunks, unseenChange(*base, *bytes, *hunks, left, lines), sideWithoutEnd(*base, *bytes)};
    }
};

}  // namespace

// ---------------------------------------------------------------------------------------------------- Comparing after edits

void ViewerModel::compareSoon() {
    diffTimer = after(comparisonDelay, [this] { compareAgain(); });
}

void ViewerModel::compareAgain() {
    if (!editor) return;
    if (editor->marked) return compareSoon();
    if (document->isPlainFile) return searchAgain();
    const auto text = std::make_shared<EditedText>(EditedText{document->left->lines, editor->lines(), editor->format, editor->crlf,
                                                              editor->base, editor->ignoreWhitespace});
    diffTask.replace(weak_from_this(), [this, text, session = editor, version = editor->version]() -> Task<> {
        const auto comparison = co_await background([text] { return text->compare(); });
        if (!comparison || session != editor || version != session->version) co_return;
        document->sideWithoutEnd = comparison->withoutEnd;
        applyHunks(comparison->hunks, comparison->note);
    });
}

void ViewerModel::applyHunks(const QList<Hunk>& hunks, const std::optional<QString>& note) {
    const auto swap = [&] { document->realign(hunks); };
    if (container)
        container->canvas->replaceDocumentKeepingPosition(swap);
    else
        swap();
    document->note = note;
    hunksChanged();
    syncMarkdown();
    diffRevision.set(diffRevision + 1);
    documentChanged();
    searchAgain();
}

void ViewerModel::hunksChanged() {
    hunkCount.set(*document ? int(document->hunks.size()) : 0);
    if (*focusedHunk && **focusedHunk >= hunkCount) setFocusedHunk({});
}

// ---------------------------------------------------------------------------------------------------- Beginning and end

void ViewerModel::beginEditing(const std::optional<EditorSession::Selection>& selection) {
    readOnlyReason.set(document->editing ? document->editing->readOnlyReason : std::nullopt);
    if (!container) return;
    const QString key = keyOf(request->root, request->path);
    const auto session = EditorSession::open(*document, request->root, request->path, request->ignoreWhitespace);
    if (!session) {
        if (*readOnlyReason && keepsUnsavedText(request->root, request->path))
            toast(fill(say("Your unsaved changes to this file are still kept, but it cannot be edited now: %1",
                           "这个文件没保存成功的修改还保留着，但它现在不能编辑：%1"),
                       **readOnlyReason));
        return;
    }
    auto unsaved = take(unsavedTexts, key);
    if (unsaved && unsaved->session && session->lines() != unsaved->unsaved.lines) {
        session->disk = unsaved->session->disk;    // whatever has come there since is joined with it by the next save
        if (session->confirmed) session->confirmed = session->disk;
    }
    if (const auto waited = takeWaiting(request->root, request->path)) {
        session->disk = waited->disk;              // the version that comes back when Git has ended
        session->confirmed = waited->confirmed;    // or its host's answer would count as that to a write that was refused
        unsaved = UnsavedText{key, {}, *waited->unsaved()};
    }
    const auto history = take(histories, key);
    // A session that has a history takes no unsaved text.
    const bool isPassed = history && !unsaved && !session->restoreHistory(history->history);
    if (isPassed && history->session) unsaved = UnsavedText{key, {}, hiddenText(*history->session)};

    session->isReading = !wantsToEdit;
    editor = session;
    container->canvas->setEditor(session);
    textListener = session->changed.listen([this](const auto& outcomes) { textChanged(outcomes); });
    if (selection) session->select(selection);
    if (unsaved) restoreUnsaved(*unsaved);
}

void ViewerModel::restoreUnsaved(const UnsavedText& kept) {
    const auto selection = editor->selection.value_or(EditorSession::Selection());
    EditorSession::Restored restored;
    editor->change(selection.head.row, [&] {
        restored = editor->restoreUnsaved(kept.unsaved, selection);
        editor->selection = selection;
        return restored.outcomes;
    });
    if (restored.changedOnDisk)
        toast(fill(say("Changed by another program after your changes could not be saved · its version is loaded; "
                       "%1 brings yours back",
                       "修改没保存成功之后，文件被其他程序改了，已载入新版本；%1 找回你的修改"),
                   shownKeys("⌘Z")));
    else if (kept.announced && !restored.outcomes.isEmpty())
        toast(say("Your unsaved changes are back · saving again", "没保存成功的修改已恢复，正在重新保存"));
}

void ViewerModel::endEditing() {
    if (writing) finishWriting();
    if (editor) {
        finishComposition();
        if (*request && (*request)->root == editor->root && (*request)->path == editor->path) wantsToEdit = !editor->isReading;
        if (editor->isDirty() && mustWait(*editor)) waiting.append(editor);
        else keep(editor, !isShown(*editor));
    }
    saveTimer.stop();
    diffTimer.stop();
    diffTask.cancel();
    editor.reset();
    textListener = {};
    if (container) container->canvas->setEditor(nullptr);
    if (markdownView) markdownView->text->setEditor(nullptr);
    updateDirty();
}

void ViewerModel::keep(const std::shared_ptr<EditorSession>& session, bool announce) {
    if (auto history = session->history()) {
        const QString key = keyOf(session->root, session->path);
        take(histories, key);
        histories.append({key, std::move(*history), session->holdsOnlyCopy() ? session : nullptr});
        if (histories.size() <= mostHistories) return;
        const auto oldest = std::ranges::find(histories, nullptr, &KeptHistory::session);
        if (oldest != histories.end()) histories.erase(oldest);
    } else if (auto unsaved = session->unsaved()) {
        keepUnsaved(session, std::move(*unsaved), announce);
    }
}

bool ViewerModel::keepsUnsavedText(const Location& root, const QString& path) const {
    return std::ranges::find(unsavedTexts, keyOf(root, path), &UnsavedText::key) != unsavedTexts.end();
}

void ViewerModel::keepUnsaved(const std::shared_ptr<EditorSession>& session, EditorSession::Unsaved unsaved, bool announce) {
    const QString key = keyOf(session->root, session->path), name = lastName(session->path);
    take(histories, key);
    take(unsavedTexts, key);
    unsavedTexts.append({key, name, std::move(unsaved), announce || session->isKnownUnsaved, session});
    if (announce && !std::exchange(session->isKnownUnsaved, true))
        toast(fill(say("Changes to %1 could not be saved · they are kept and come back when you open it again",
                       "“%1”的修改没能保存，已保留；再次打开它时会恢复"),
                   shownPath(name)));
}

}  // namespace qorv
