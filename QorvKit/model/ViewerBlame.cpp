// The column that tells who last changed each line.

#include "canvas/CodeScrollContainer.h"
#include "git/history/LineAnnotations.h"
#include "model/AnnotationHover.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv {

namespace {

// Fetches line annotations from Git in the background and puts them on the canvas. toggleBlame
// asks at once and reports problems, while annotateSoon asks quietly after a pause; both end in
// annotate. That lets annotationRevision choose path and revision, then reuses lastBlame or starts
// blameTask. A result counts only while the same document is shown and the canvas has seen no
// further edits.
constexpr std::chrono::milliseconds delayAfterSaving(350);

// Keeps the column's place while Git is at work, so that the text does not jump.
std::shared_ptr<const LineAnnotations> emptyColumn(int columns, int lineCount) {
    auto column = std::make_shared<LineAnnotations>();
    column->lines = QList<int>(lineCount, -1);
    column->columns = columns;
    return column;
}

}  // namespace

void ViewerModel::toggleBlame() {
    annotating.set(!annotating);
    if (annotating) return annotate(Report::Yes);
    // Timer and task both end before the column is cleared, or a late result would put it back.
    // lastBlame stays, so switching on again can show it at once if it still fits.
    blameTimer.stop();
    blameTask.cancel();
    isBlaming.set(false);
    setAnnotationHover({});
    annotationColumns.reset();
    if (container) container->canvas->setAnnotations({});
}

void ViewerModel::setAnnotationHover(std::shared_ptr<const AnnotationHover> hover) { annotationHover.set(std::move(hover)); }

std::optional<ViewerModel::BlameTarget> ViewerModel::annotationRevision() const {
    using Kind = FileChange::Kind;
    if (!*shown || !*document || !document->isText()) return {};
    // Staged content is neither a commit nor the file in the work tree, so there is no target for
    // it.
    if (std::holds_alternative<DiffRequest::Staged>(shown->source)) return {};
    if (const auto* commit = std::get_if<DiffRequest::Commit>(&shown->source))
        return shown->kind == Kind::deleted ? std::nullopt : std::optional(BlameTarget{shown->path, commit->hash});
    if (std::holds_alternative<DiffRequest::Worktree>(shown->source)) {
        // An added file counts as uncommitted only when local changes are compared; otherwise it
        // can still be annotated.
        const bool isUncommitted = shown->kind == Kind::untracked || (shown->kind == Kind::added && shown->comparesLocalChange());
        if (isUncommitted || shown->kind == Kind::deleted) return {};
    }
    return BlameTarget{shown->path, {}};
}

void ViewerModel::annotateSoon() {
    blameTimer = after(delayAfterSaving, [this] {
        if (!isLoading.peek()) annotate(Report::No);       // the document on its way asks for itself
    });
}

void ViewerModel::annotate(Report report) {
    if (!annotating || !*shown || !*document || !container) return;
    CodeCanvasView& canvas = *container->canvas;
    const auto target = annotationRevision();
    if (!target) {
        blameTask.cancel();
        canvas.setAnnotations({});
        isBlaming.set(false);
        const bool isNew = shown->kind == FileChange::Kind::added || shown->kind == FileChange::Kind::untracked;
        if (report == Report::Yes && isNew) toast(say("Not committed yet · nothing to annotate", "这个文件还没有提交过 · 没有可追溯的记录"));
        return;
    }
    // Without a revision the file itself is annotated, so typed text has to be saved first. This
    // also comes before signature is read below. If saving is refused, the present column stays.
    if (!target->revision && typed->save() == TextState::refused) return;
    blameTimer.stop();
    const int lineCount = document->right->lineCount();
    // A commit's text cannot change, so its key needs no signature. Work tree text does need one,
    // or an old result would pass for the saved text.
    const BlamedText asked{shown->root, *target, target->revision ? QString() : signature};
    if (lastBlame && lastBlame->of == asked && lastBlame->column->lines.size() == lineCount) {
        blameTask.cancel();
        isBlaming.set(false);
        return canvas.setAnnotations(lastBlame->column);   // as when an edited file becomes a comparison
    }
    // A placeholder needs a width from an earlier result; the very first request has none and
    // leaves the canvas as it is.
    if (!canvas.annotations && annotationColumns) canvas.setAnnotations(emptyColumn(*annotationColumns, lineCount));
    isBlaming.set(true);
    blameTask.replace(weak_from_this(), [=, this, blamed = *document, edits = canvas.editCount]() -> Task<> {
        using Column = std::shared_ptr<const LineAnnotations>;
        const auto [column, problem] = co_await background([=]() -> std::pair<Column, QString> {
            try {
                const auto& [path, revision] = asked.target;
                return {std::make_shared<LineAnnotations>(Git::blame(path, revision, asked.root), lineCount), {}};
            } catch (const Error& error) {
                return {nullptr, error.text};
            }
        });
        if (blamed != *document || !container) co_return;   // the next document asks for itself
        isBlaming.set(false);
        if (container->canvas->editCount != edits) co_return;          // lines have moved; the next save asks again
        if (column) {
            annotationColumns = column->columns;
            lastBlame = {asked, column};
        }
        // After a failure column is null, which clears the placeholder too. Only a request with
        // Report::Yes goes on to switch annotating off and show the first line of the error.
        container->canvas->setAnnotations(column);
        if (column || report == Report::No) co_return;
        annotating.set(false);
        toast(fill(say("Could not annotate this file: %1", "无法追溯这个文件：%1"), problem.section('\n', 0, 0)));
    });
}

}  // namespace qorv
