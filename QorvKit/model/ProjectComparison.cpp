// The comparison that stands in place of the working tree's changes. Branches move and vanish, so both ends are looked up again
// at every load; of a vanished one the last commit found is shown.

#include "git/Revisions.h"
#include "git/history/Changes.h"
#include "git/history/Log.h"
#include "git/stashes/Stash.h"
#include "model/ChangeList.h"
#include "model/Project.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/BrokenLine.h"

namespace qorv {

namespace {

// What one look at the repository yields. The parts fail singly: without counts or with a vanished
// side the files can still be shown.
struct Compared {
    Comparison comparison;                         // with the commits found now
    std::optional<QString> gone = {};              // the title of a side that was deleted
    std::optional<QList<FileChange>> changes = {}; // none: they could not be listed
    std::optional<CompareCounts> counts = {};
};

// An empty list means that nothing differs, no list that Git failed. Without another side the base
// is compared with what is there now.
std::optional<QList<FileChange>> changesOf(const Comparison& comparison, const Location& repo) {
    return quietly([&] {
        if (comparison.stash) return std::optional(Git::stashChanges(*comparison.stash, repo));
        const auto other = comparison.other ? std::optional(comparison.other->hash) : std::nullopt;
        return std::optional(Git::changesSince(comparison.base, other, repo));
    });
}

// Counted from the target and not from the base: a fork point is an ancestor of HEAD, so the
// commits that only the target has would be missed.
std::optional<CompareCounts> countsOf(const Comparison& comparison, const Location& repo) {
    if (comparison.stash) return {};
    const QString side = comparison.other ? comparison.other->hash : "HEAD";
    const auto counts = quietly([&] { return Git::aheadBehind(comparison.target, side, repo); });
    if (!counts) return {};
    return CompareCounts{.newer = counts->second, .older = counts->first};
}

// Works on its own copy of the comparison. An end that can't be found keeps the commit it came
// with, so the changes can still be listed against that one.
Compared compare(Comparison comparison, const Location& repo) {
    const std::optional<QString> base = quietly([&] {
        const QString& target = comparison.target;
        // From the fork point on, what the target gained after the branches parted does not show
        // up as a change.
        return comparison.forkPoint ? Git::mergeBase("HEAD", target, repo) : Git::resolveCommit(target, repo);
    });
    if (base) comparison.base = *base;
    // Only one side is named. If both are gone it is the target, because the other one is set only
    // while `gone` is empty.
    std::optional<QString> gone = base ? std::nullopt : std::optional(comparison.title);
    if (comparison.other) {
        const auto hash = quietly([&] { return Git::resolveCommit(comparison.other->target, repo); });
        if (hash) comparison.other->hash = *hash;
        else if (!gone) gone = comparison.other->title;
    }
    return {comparison, gone, changesOf(comparison, repo), countsOf(comparison, repo)};
}

// A failed listing outranks a vanished side, since then there are no new files to show at all.
std::optional<QString> problemOf(const Compared& found) {
    if (!found.changes) return fill(say("Could not compare with %1", "无法与 %1 比较"), found.comparison.title);
    if (!found.gone) return {};
    return fill(say("%1 no longer exists · showing the last commit found", "%1 已不存在 · 显示的是上次找到的提交"), *found.gone);
}

}  // namespace

void Project::loadComparison() {
    if (!comparison.peek()) {
        // A load that is still under way must not fill the list again after it was emptied.
        compareTask.cancel();
        showCompared({});
        isLoadingCompare.set(false);
        return;
    }
    // Files already shown stay in view during a new load, without a sign of loading.
    if (compared.shown.peek().of.changes().isEmpty()) isLoadingCompare.set(true);
    compareTask.replace(weak_from_this(), [this, wanted = *comparison.peek()]() -> Task<> {
        const auto tell = [this](const QString& problem) {
            compareError.set(problem);
            isLoadingCompare.set(false);
        };
        Compared found = co_await untilAnswered(url, [&, repo = url] { return compare(wanted, repo); }, tell);
        const auto& now = comparison.peek();
        // Another comparison may have been chosen during the wait. The base can't tell them apart,
        // as each load may write a new one.
        if (!now || now->target != wanted.target || now->forkPoint != wanted.forkPoint) co_return;
        compareError.set(problemOf(found));
        comparison.set(std::move(found.comparison));
        compareCounts.set(found.counts);
        // After a failed listing the files from before stay, with the problem beside them.
        if (found.changes) showCompared(*found.changes);
        // The list answers later than it is asked, so the end of loading and `onRefreshed` wait
        // until it has settled on the new files.
        co_await compared.settled();
        isLoadingCompare.set(false);
        if (onRefreshed) onRefreshed(*this);
    });
}

void Project::showCompared(const QList<FileChange>& files) {
    compared.ask([&](ChangesAsked& asked) { asked.status.changes = files; });
}

std::optional<FileChange> Project::compareChange(const QString& path) const {
    for (const FileChange& change : compared.listed().of.changes()) {
        if (change.path == path) return change;
    }
    return {};
}

// A stash has no two titles to show. Without another side the newer one is the current branch, or
// HEAD when no branch is checked out.
std::optional<Project::CompareTitles> Project::compareRevisions() const {
    if (!*comparison || comparison->stash) return {};
    const QString newer = comparison->other ? comparison->other->title : status->branch.value_or("HEAD");
    return CompareTitles{.newer = newer, .older = comparison->title};
}

}  // namespace qorv
