/*
 * Fills the blame column of the viewer and remembers the last answer, so that the same text is not
 * asked for twice in a row. `toggle`, `update` and the delayed `updateSoon` lead to `annotate`,
 * which finds out the target, keeps the room free and asks Git in a task. The answer counts only
 * if the document and the edit count of the canvas are still those of the question.
 */
#include "model/BlameColumn.h"

#include "canvas/CodeScrollContainer.h"
#include "git/history/LineAnnotations.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/BrokenLine.h"

namespace qorv {

namespace {

constexpr std::chrono::milliseconds delayAfterSaving(350);

}  // namespace

BlameColumn::BlameColumn(ViewerModel& viewer) : viewer(viewer) {}

void BlameColumn::toggle() {
    isOn.set(!isOn);
    if (isOn) return annotate(Report::Yes);
    timer.stop();
    clear();
    // Without a width, turning the column on again keeps no room free until the answer is there.
    // The answer itself stays in `last`.
    lastWidth.reset();
    if (viewer.container) viewer.container->canvas->setAnnotations({});
}

void BlameColumn::clear() {
    asking.cancel();
    isAsking.set(false);
    hover.set({});
}

std::optional<BlameColumn::Target> BlameColumn::target() const {
    using Kind = FileChange::Kind;
    const std::optional<DiffRequest>& shown = *viewer.shown;
    if (!shown || !*viewer.document || !viewer.document->isText()) return {};
    if (std::holds_alternative<DiffRequest::Staged>(shown->source)) return {};
    // A file that the commit deleted is not in that commit, so there is nothing to ask about.
    if (const auto* commit = std::get_if<DiffRequest::Commit>(&shown->source))
        return shown->kind == Kind::deleted ? std::nullopt : std::optional(Target{shown->path, commit->hash});
    if (std::holds_alternative<DiffRequest::Worktree>(shown->source)) {
        const bool isUncommitted = shown->kind == Kind::untracked || (shown->kind == Kind::added && shown->comparesLocalChange());
        if (isUncommitted || shown->kind == Kind::deleted) return {};
    }
    return Target{shown->path, {}};
}

void BlameColumn::update() {
    hover.set({});
    annotate(Report::No);
}

void BlameColumn::updateSoon() {
    if (!isOn.peek()) return;
    // A new timer takes the place of the former one, so several saves in quick succession lead to
    // one question.
    timer = after(delayAfterSaving, [this] {
        if (!viewer.isLoading.peek()) annotate(Report::No);              // the next document asks once it is there
    });
}

void BlameColumn::annotate(Report report) {
    const std::optional<DiffRequest>& shown = *viewer.shown;
    if (!isOn || !shown || !*viewer.document || !viewer.container) return;
    CodeCanvasView& canvas = *viewer.container->canvas;
    const auto asked = target();
    if (!asked) {
        asking.cancel();
        canvas.setAnnotations({});
        isAsking.set(false);
        const bool isNew = shown->kind == FileChange::Kind::added || shown->kind == FileChange::Kind::untracked;
        if (report == Report::Yes && isNew)
            viewer.toast(say("Not committed yet · nothing to annotate", "这个文件还没有提交过 · 没有可追溯的记录"));
        return;
    }
    // This question covers what a waiting `updateSoon` would have asked.
    timer.stop();
    const int lineCount = viewer.document->right->lineCount();
    // The text of a commit does not change, so path and revision are enough. In the working tree
    // the signature tells one state of the text from another.
    const Blamed text{shown->root, *asked, asked->revision ? QString() : viewer.textSignature()};
    if (last && last->of == text && last->column->lines.size() == lineCount) {
        asking.cancel();
        isAsking.set(false);
        return canvas.setAnnotations(last->column);    // as when an edited file becomes a comparison
    }
    // While Git is at work the column keeps its place, so that the text does not jump.
    if (!canvas.annotations && lastWidth) canvas.setAnnotations(std::make_shared<LineAnnotations>(*lastWidth));
    isAsking.set(true);
    asking.replace(viewer.weak_from_this(), [=, this, blamed = *viewer.document, edits = canvas.editCount]() -> Task<> {
        using Column = std::shared_ptr<const LineAnnotations>;
        const auto explain = [this](const QString& problem) {
            viewer.toast(fill(say("Could not annotate this file: %1", "无法追溯这个文件：%1"), problem.section('\n', 0, 0)));
        };
        const auto tellBreak = [=, this](const QString& problem) {
            isAsking.set(false);
            if (report == Report::Yes) explain(problem);
        };
        const auto read = [=]() -> std::pair<Column, QString> {
            // The error becomes part of the answer, so that a failure passes the same checks below
            // as a column does.
            try {
                const auto& [path, revision] = text.target;
                return {std::make_shared<LineAnnotations>(Git::blame(path, revision, text.root), lineCount), {}};
            } catch (const Error& error) {
                return {nullptr, error.text};
            }
        };
        // Git reads the file of the working tree, so what was typed must be in it first. A
        // revision does not depend on it.
        if (!text.target.revision) co_await viewer.typed->saveWhole(text.root);
        const auto [column, problem] = co_await untilAnswered(text.root, read, tellBreak);
        if (blamed != *viewer.document || !viewer.container) co_return;  // another document has come, which asks for itself
        isAsking.set(false);
        CodeCanvasView& canvas = *viewer.container->canvas;
        if (canvas.editCount != edits) co_return;      // somebody has typed, so the lines have moved; the next save asks again
        if (column) {
            lastWidth = column->columns;
            last = {text, column};
        }
        // After a failure this is null and takes away the room that was kept free.
        canvas.setAnnotations(column);
        if (column || report == Report::No) co_return;
        // Only a failure that the user asked for turns the column off. After an automatic one it
        // stays on, and the next update tries again.
        isOn.set(false);
        explain(problem);
    });
}

}  // namespace qorv
