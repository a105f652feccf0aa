// Comparing revisions with each other or with the working tree, in place of the Changes tab's list.

#include "store/Comparisons.h"

#include "git/Revisions.h"
#include "model/ChangeList.h"
#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "remote/BrokenLine.h"
#include "store/AppStore.h"
#include "store/GoneOn.h"
#include "store/History.h"
#include "store/Viewing.h"

namespace qorv::Comparisons {

// Runs as a task, because git has to be asked for the base first. The task holds a shared pointer
// to the project, which therefore outlives the wait even if nothing else keeps it.
void compare(AppStore& store, const QString& target, const QString& title, bool forkPoint, Project& project) {
    const auto shown = store.selectedProjectID.peek();
    spawn(store.shared_from_this(), [=, &store, project = project.shared_from_this()]() -> Task<> {
        // With forkPoint the base is the commit where both lines parted. If target has A-B-C and
        // HEAD has A-B-D, the base is B, so what C brought does not show up as a difference.
        const auto find = [=, repo = project->url] {
            return forkPoint ? Git::mergeBase("HEAD", target, repo) : Git::resolveCommit(target, repo);
        };
        const auto tell = [&store](const QString& problem) { store.showToast(problem); };
        std::optional<QString> base;
        try {
            base = co_await untilAnswered(project->url, find, tell);
        } catch (const Error& error) {
            co_return store.showError(say("Couldn't compare", "无法比较"), error);
        }
        if (store.selectedProjectID.peek() != shown) co_return;          // another one was chosen meanwhile, and stays
        if (base) {
            const Comparison found{.target = target, .title = title, .forkPoint = forkPoint, .base = *base};
            co_return leadThere(store, fill(say("The comparison with %1 is ready", "与 %1 的比较已经准备好"), title),
                                [=, &store] { startComparison(store, found, *project); });
        }
        // Git has answered, but without a base. For a fork point that means histories with nothing
        // in common, otherwise a name that leads to no commit.
        store.showToast(fill(forkPoint ? say("%1 and HEAD have no commit in common", "%1 和 HEAD 没有共同的提交")
                                       : say("No commit named “%1”", "找不到“%1”这个提交"), title));
    });
}

void compareCommits(AppStore& store, const Commit& lower, const Commit& upper, Project& project) {
    const Comparison::End other{.target = upper.hash, .title = upper.hash.left(7), .hash = upper.hash};
    startComparison(store, {.target = lower.hash, .title = lower.hash.left(7), .base = lower.hash, .other = other}, project);
}

// Relies on the order of the list: the selected commit met first is the upper one. With c3, c2, c1
// listed and c1 and c3 selected, the result is (c1, c3), the order compareCommits takes. Empty
// when either of the two is not in the list.
std::optional<std::pair<Commit, Commit>> selectedPair(const QSet<QString>& selection, const QList<Commit>& list) {
    if (selection.size() != 2) return {};
    auto isSelected = [&](const Commit& commit) { return selection.contains(commit.hash); };
    const auto upper = std::ranges::find_if(list, isSelected);
    if (upper == list.end()) return {};
    // Starts one below the upper commit, as the search would otherwise find that one again.
    const auto lower = std::find_if(upper + 1, list.end(), isSelected);
    return lower == list.end() ? std::nullopt : std::optional(std::pair(*lower, *upper));
}

void startComparison(AppStore& store, const Comparison& comparison, Project& project) {
    if (store.popup.peek() == Popup::gitGraph || store.popup.peek() == Popup::quickOpen) store.closePopup(false);
    if (&project != store.selectedProject()) Viewing::select(store, project);
    clearLogRange(store, project);
    project.comparison.set(comparison);
    project.compareCounts.set({});
    project.compareSelectedID.set({});
    // Files and closed folders of an earlier comparison go at once, so they do not stand under the
    // new one while it loads.
    project.compared.ask([](ChangesAsked& asked) {
        asked.status.changes.clear();
        asked.closed.clear();
    });
    project.compareError.set({});
    project.browsedPath.set({});
    project.tab.set(ProjectTab::changes);
    // Has to come after the resets above, which would otherwise wipe out what loading has set.
    project.loadComparison();
    store.focusList();
}

void endComparison(AppStore& store, Project* given) {
    auto* project = given ? given : store.selectedProject();
    if (!project || !project->comparison.peek()) return;
    clearLogRange(store, *project);
    project->comparison.set({});
    project->compareCounts.set({});
    project->compareSelectedID.set({});
    project->compareError.set({});
    project->loadComparison();
    Viewing::updateViewer(store);
}

// ---------------------------------------------------------------------------------------------------- The commits of one side

void showComparisonCommits(AppStore& store, bool otherSide, Project& project) {
    const auto comparison = project.comparison.peek();
    if (!comparison || comparison->stash) return;
    struct {
        QString revision, title;
    } working{"HEAD", project.status.peek().branch.value_or("HEAD")}, target{comparison->target, comparison->title};
    if (comparison->other) working = {comparison->other->hash, comparison->other->title};
    // The log gets the commits that include reaches and exclude does not. Compared with main,
    // otherSide asks for those of HEAD that main lacks, and without it for those of main that HEAD
    // lacks.
    const auto& [include, exclude] = otherSide ? std::pair(working, target) : std::pair(target, working);

    // Of the log's present query only the author is carried over.
    History::openLog(store, {.range = LogRange{.include = include.revision,
                                               .exclude = exclude.revision,
                                               .includeTitle = include.title,
                                               .excludeTitle = exclude.title,
                                               .newerSide = otherSide},
                             .author = project.log.query.peek().author}, project);
}

void clearLogRange(AppStore& store, Project& project) {
    LogQuery query = project.log.query.peek();
    // Without a range the log stays as it is, selection included, and is not loaded again.
    if (!query.range) return;
    query.range.reset();
    project.log.selected.set({});
    // The tab is looked at only when this runs, not when the log is asked: startComparison goes on
    // to the Changes tab right after this call.
    project.log.show(query, 0, weakly(store.shared_from_this(), [&store, &project] {
        if (project.tab.peek() == ProjectTab::log) Viewing::loadCommitDetails(store, project);
    }));
}

}  // namespace qorv::Comparisons
