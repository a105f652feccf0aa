// The editing session of the shown file: its beginning and end, and the comparison that follows the text while it is edited.

#include "canvas/CodeScrollContainer.h"
#include "diff/InlineDiff.h"
#include "git/comparing/LineDiff.h"
#include "git/comparing/UnseenChange.h"
#include "markdown/editor/MarkdownView.h"
#include "model/BlameColumn.h"
#include "model/Find.h"
#include "model/MarkdownPanes.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "remote/HostFiles.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr std::chrono::milliseconds comparisonDelay(150);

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
    if (document->isPlainFile) return find->searchAgain();
    const auto text = std::make_shared<EditedText>(
        EditedText{document->left->lines, editor->lines(), editor->format, editor->crlf, editor->base, editor->ignoreWhitespace});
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
    markdown->sync();
    diffRevision.set(diffRevision + 1);
    documentChanged();
    find->searchAgain();
}

void ViewerModel::hunksChanged() {
    hunkCount.set(*document ? int(document->hunks.size()) : 0);
    if (*focusedHunk) findFocusedHunk();
}

// ---------------------------------------------------------------------------------------------------- Beginning and end

void ViewerModel::beginEditing(const std::optional<EditorSession::Selection>& before) {
    readOnlyReason.set(document->editing ? document->editing->readOnlyReason : std::nullopt);
    if (!container) return;
    const auto opened = EditorSession::open(*document, request->root, request->path, request->ignoreWhitespace);
    if (!opened) {
        if (*readOnlyReason && typed->isMissing(request->root, request->path))
            toast(fill(say("Your unsaved changes to this file are still kept, but it cannot be edited now: %1",
                           "这个文件没保存成功的修改还保留着，但它现在不能编辑：%1"),
                       **readOnlyReason));
        return;
    }
    const auto [text, hidden] = typed->begin(opened, request->ignoreWhitespace);
    if (text != opened) {                          // which has other lines
        showOnCanvas(true);
        hunksChanged();
    }
    text->isReading = !wantsToEdit;
    followEditing();
    if (hidden) typed->bringBack(*hidden, before.value_or(EditorSession::Selection()));
    if (text != opened) compareSoon();
}

void ViewerModel::followEditing() {
    if (container) container->canvas->setEditor(editor);
    textListener = editor->changed.listen([this](const auto& outcomes) { textChanged(outcomes); });
}

void ViewerModel::endEditing() {
    if (editor && *request && (*request)->root == editor->root && (*request)->path == editor->path)
        wantsToEdit = editor->selection && !editor->isReading;
    typed->leave();
    pauseEditing();
}

void ViewerModel::pauseEditing() {
    diffTimer.stop();
    diffTask.cancel();
    textListener = {};
    if (container) container->canvas->setEditor(nullptr);
    if (markdown->view) markdown->view->text->setEditor(nullptr);
}

bool ViewerModel::isEdited(const Location& root, const QString& path) const {
    return editor && editor->hasEdits && *request && request->root == root && request->path == path;
}

bool ViewerModel::isInHand(const Location& root, const QString& path) const {
    const bool isThis = *request && request->root == root && request->path == path;
    return isEdited(root, path) || (isThis && isBeingEdited());
}

// ---------------------------------------------------------------------------------------------------- While somebody types

// Whoever changed it: typed in one of the views, undone, or written by another program.
void ViewerModel::textChanged(const QList<EditorSession::Outcome>& outcomes) {
    if (outcomes.isEmpty()) return;
    if (onLinesReplaced) {
        QList<LineEdit> edits;
        for (const auto& outcome : outcomes) edits.append(outcome.change);
        onLinesReplaced(edits);
    }
    if (editor->marked) return;                    // half a word is no edit yet
    for (const auto& outcome : outcomes) focusedLine = outcome.raw.moved(focusedLine, focusedLine);
    refreshConflicts();
    hunksChanged();
    compareSoon();
    caretShown = after({}, [this] { markdown->showCaretInBoth(); });   // when the writer's own view has scrolled
}

void ViewerModel::finishComposition() {
    if (markdown->view) markdown->view->text->commitMarkedText();
    if (container) return container->canvas->commitMarkedText();
    if (!editor || !editor->marked) return;
    const auto [row, range] = *editor->marked;     // the canvas went away in the middle of it
    const QString text = editor->lines()[row].mid(range.from, range.length());
    const TextPosition place{row, range.from};
    editor->setMarkedText({}, place);
    editor->edit({place, place, text}, EditorSession::Kind::typing, {place, place});
}

void ViewerModel::noteFile(const QString& stamp) {
    const QString now = signatureOf(stamp, loadedStamp);
    if (std::exchange(signature, now) != now) blame->updateSoon();
}

}  // namespace qorv
