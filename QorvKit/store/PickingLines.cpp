// Hunks and single lines of the change in the viewer: which of them the next commit takes.

#include "canvas/CodeCanvasView.h"
#include "canvas/SelectedText.h"
#include "model/PickableChange.h"
#include "model/RememberedChanges.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/AppStore.h"

namespace qorv {

// The half that is shown, also while the file is on its way into the other one.
static bool isStaged(const FileChange& change) { return change.stage == FileChange::Stage::staged; }

void AppStore::toggleHunkInclusion(int hunk) {
    auto* project = selectedProject();
    // The file is read anew after each tick. What is clicked meanwhile is found again by its text.
    const auto& document = viewer->document.peek();
    if (viewer->isLoading.peek() && viewer->shown.peek() == viewer->request.peek() && document && document->isText()) {
        spawn(shared_from_this(), [this, hunk, then = RememberedChanges(*viewer)]() -> Task<> {
            while (viewer->isLoading.peek()) co_await sleepFor(std::chrono::milliseconds(10));
            const auto now = then.hunk(hunk, *viewer);
            now ? toggleHunkInclusion(*now) : showToast(say("That change is no longer there · Nothing was done", "这一处变更已经不在了 · 未做任何操作"));
        });
        return;
    }
    const auto shown = project ? PickableChange::shownIn(*viewer, *project) : std::nullopt;
    if (!shown || hunk < 0 || hunk >= shown->document->hunks.size()) return;
    if (project->isStaging()) return stageLines(shown->linesOfHunk(hunk), shown->change, *project, true);
    project->toggleHunk(hunk, *shown);
    viewer->typed->save();                         // what was picked is looked for on the disk
}

void AppStore::includeLines(bool include, const QSet<ChangeLine>& lines, Project& project) {
    const auto shown = PickableChange::shownIn(*viewer, project);
    if (!shown) return;
    if (!project.isStaging()) {
        project.includeLines(include, lines, *shown);
        viewer->typed->save();                     // what was picked is looked for on the disk
        return;
    }
    // Only across: what is staged already cannot be staged again.
    if (include != isStaged(shown->change)) stageLines(lines, shown->change, project, false);
}

void AppStore::updateViewerExclusions() {
    auto* canvas = viewer->canvas();
    if (!canvas || viewer->isLoading.peek()) return;
    auto* project = selectedProject();
    const auto shown = project ? PickableChange::shownIn(*viewer, *project) : std::nullopt;
    canvas->setCommitTicks(shown ? std::optional(project->commitTicks(*shown)) : std::nullopt);
}

// The next comparison finds the left-out lines again. Until then their ticks go along.
void AppStore::viewerLinesReplaced(const QList<LineEdit>& edits) {
    auto* canvas = viewer->canvas();
    if (canvas && canvas->commitTicks) canvas->setCommitTicks(canvas->commitTicks->after(edits));
}

// ---------------------------------------------------------------------------------------------------- In the viewer's menu

// Whoever has only placed the caret has selected no line.
QSet<ChangeLine> AppStore::selectedChangeLines(const PickableChange& shown) const {
    const auto* canvas = viewer->canvas();
    return canvas && selectsText(*canvas) ? shown.linesAt(canvas->selectedSourceLines()) : QSet<ChangeLine>();
}

bool AppStore::addInclusionItems(Menu& menu, Project& project) {
    const auto shown = PickableChange::shownIn(*viewer, project);
    if (!shown) return false;
    const bool isStaging = project.isStaging(), isIncluded = isStaged(shown->change);
    const auto leftOut = project.leftOutLines(*shown);
    const auto count = menu.size();
    const RememberedChanges then(*viewer);

    if (const auto lines = selectedChangeLines(*shown); !lines.isEmpty()) {
        const auto add = [&](bool include, const QString& title) {
            menu.push_back({.title = title, .run = [=, this, kept = project.shared_from_this()] {
                const auto now = then.lines(lines, *viewer);
                now ? includeLines(include, *now, *kept) : showToast(RememberedChanges::areGone());
            }});
        };
        if (isStaging) {
            add(!isIncluded, isIncluded ? say("Unstage Selected Lines", "取消暂存选中的行") : say("Stage Selected Lines", "暂存选中的行"));
            return true;
        }
        if (lines.intersects(leftOut)) add(true, say("Include Selected Lines in Commit", "提交选中的行"));
        if (!leftOut.contains(lines)) add(false, say("Exclude Selected Lines from Commit", "不提交选中的行"));
        return menu.size() > count;
    }

    const auto hunk = viewer->canvas() ? viewer->canvas()->contextHunk : std::nullopt;
    if (!hunk || *hunk >= shown->document->hunks.size()) return false;
    const QString title = isStaging
        ? isIncluded ? say("Unstage This Change", "取消暂存这一处变更") : say("Stage This Change", "暂存这一处变更")
        : leftOut.contains(shown->linesOfHunk(*hunk)) ? say("Include This Change in Commit", "提交这一处变更")
                                                      : say("Exclude This Change from Commit", "不提交这一处变更");
    menu.push_back({.title = title, .run = [this, then, hunk = *hunk] {
        const auto now = then.hunk(hunk, *viewer);
        now ? toggleHunkInclusion(*now) : showToast(RememberedChanges::areGone());
    }});
    return true;
}

}  // namespace qorv
