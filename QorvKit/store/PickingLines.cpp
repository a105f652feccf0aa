// Hunks and single lines of the change in the viewer: which of them the next commit takes.

#include "store/PickingLines.h"

#include "canvas/CodeCanvasView.h"
#include "canvas/SelectedText.h"
#include "model/PickableChange.h"
#include "model/Project.h"
#include "model/ReadySeenChange.h"
#include "model/RememberedChanges.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Staging.h"

namespace qorv::PickingLines {

// The half that is shown, also while the file is on its way into the other one.
static bool isStaged(const FileChange& change) { return change.stage == FileChange::Stage::staged; }

void toggleHunkInclusion(AppStore& store, int hunk) {
    auto* project = store.selectedProject();
    // The file is read anew after each tick. What is clicked meanwhile is found again by its text.
    const auto& document = store.viewer->document.peek();
    if (store.viewer->isLoading.peek() && store.viewer->shown.peek() == store.viewer->request.peek() &&
        document && document->isText()) {
        spawn(store.shared_from_this(), [&store, hunk, then = RememberedChanges(*store.viewer)]() -> Task<> {
            co_await until([&store] { return !*store.viewer->isLoading; });
            const auto now = then.hunk(hunk, *store.viewer);
            if (now) co_return toggleHunkInclusion(store, *now);
            store.showToast(say("That change is no longer there · Nothing was done", "这一处变更已经不在了 · 未做任何操作"));
        });
        return;
    }
    const auto shown = project ? PickableChange::shownIn(*store.viewer, *project) : std::nullopt;
    if (!shown || hunk < 0 || hunk >= shown->document->hunks.size()) return;
    if (project->isStaging()) return Staging::stageLines(store, shown->linesOfHunk(hunk), shown->change, *project, true);
    project->ticks.toggleHunk(hunk, *shown);
    store.viewer->typed->save();                   // what was picked is looked for on the disk
}

static void includeLines(AppStore& store, bool include, const QSet<ChangeLine>& lines, Project& project) {
    const auto shown = PickableChange::shownIn(*store.viewer, project);
    if (!shown) return;
    if (!project.isStaging()) {
        project.ticks.includeLines(include, lines, *shown);
        store.viewer->typed->save();               // what was picked is looked for on the disk
        return;
    }
    // Only across: what is staged already cannot be staged again.
    if (include != isStaged(shown->change)) Staging::stageLines(store, lines, shown->change, project, false);
}

void updateViewerExclusions(AppStore& store) {
    auto* canvas = store.viewer->canvas();
    if (!canvas || store.viewer->isLoading.peek()) return;
    auto* project = store.selectedProject();
    const auto shown = project ? PickableChange::shownIn(*store.viewer, *project) : std::nullopt;
    canvas->setCommitTicks(shown ? std::optional(project->ticks.of(*shown)) : std::nullopt);
    if (shown && !project->isStaging()) makeSeenChangeReady(*shown);
}

// The next comparison finds the left-out lines again. Until then their ticks go along.
void viewerLinesReplaced(AppStore& store, const QList<LineEdit>& edits) {
    auto* canvas = store.viewer->canvas();
    if (canvas && canvas->commitTicks) canvas->setCommitTicks(canvas->commitTicks->after(edits));
}

// ---------------------------------------------------------------------------------------------------- In the viewer's menu

// A caret that was only placed selects no line.
static QSet<ChangeLine> selectedChangeLines(const AppStore& store, const PickableChange& shown) {
    const auto* canvas = store.viewer->canvas();
    return canvas && selectsText(*canvas) ? shown.linesAt(canvas->selectedSourceLines()) : QSet<ChangeLine>();
}

bool addInclusionItems(AppStore& store, Menu& menu, Project& project) {
    const auto shown = PickableChange::shownIn(*store.viewer, project);
    if (!shown) return false;
    const bool isStaging = project.isStaging(), isIncluded = isStaged(shown->change);
    const auto leftOut = project.ticks.leftOutLines(*shown);
    const auto count = menu.size();
    const RememberedChanges then(*store.viewer);

    if (const auto lines = selectedChangeLines(store, *shown); !lines.isEmpty()) {
        const auto add = [&](bool include, const QString& title) {
            menu.push_back({.title = title, .run = [=, &store, kept = project.shared_from_this()] {
                const auto now = then.lines(lines, *store.viewer);
                now ? includeLines(store, include, *now, *kept) : store.showToast(RememberedChanges::areGone());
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

    const auto hunk = store.viewer->canvas() ? store.viewer->canvas()->contextHunk : std::nullopt;
    if (!hunk || *hunk >= shown->document->hunks.size()) return false;
    const QString title = isStaging
        ? isIncluded ? say("Unstage This Change", "取消暂存这一处变更") : say("Stage This Change", "暂存这一处变更")
        : leftOut.contains(shown->linesOfHunk(*hunk)) ? say("Include This Change in Commit", "提交这一处变更")
                                                      : say("Exclude This Change from Commit", "不提交这一处变更");
    menu.push_back({.title = title, .run = [&store, then, hunk = *hunk] {
        const auto now = then.hunk(hunk, *store.viewer);
        now ? toggleHunkInclusion(store, *now) : store.showToast(RememberedChanges::areGone());
    }});
    return true;
}

}  // namespace qorv::PickingLines
