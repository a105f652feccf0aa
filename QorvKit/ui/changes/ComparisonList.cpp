/*
 * Stacks a banner and the files of the project's running comparison, below a notice when a git
 * operation is under way. Whether the banner is for a stash or for revisions depends on the
 * comparison alone; the rows come from project->compared in both cases. When there are no rows,
 * emptyState decides between a spinner, an error and a sentence on why nothing differs.
 */
#include "ui/changes/ComparisonList.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/ComparedFiles.h"
#include "ui/changes/ChangedFiles.h"
#include "ui/changes/ComparisonBanner.h"
#include "ui/changes/OperationBanner.h"
#include "ui/changes/StashBanner.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/Spinner.h"

namespace qorv {

using namespace view;

// Also shows how to end a merge, since one may have begun in a terminal.
View ComparisonList::body() {
    const auto& operation = project->status->operation;
    return VStack({.spacing = 0}, {
        operation ? View(OperationBanner{.project = project, .operation = *operation}) : nothing,
        banner(),
        files(),
    });
}

View ComparisonList::banner() const {
    // The first star reads the field, the second the optional in it, which must hold a comparison
    // as long as this view is built.
    const auto& comparison = **project->comparison;
    if (comparison.stash) return StashBanner{.entry = *comparison.stash, .project = project};
    return ComparisonBanner{.comparison = comparison, .project = project};
}

View ComparisonList::files() {
    return ChangedFiles{
        .project = project,
        .list = &project->compared,
        .selection = &Project::compareSelectedID,
        .whenEmpty = emptyState(),
        .onSelect = [this] { ComparedFiles::showSelectedComparisonFile(*store, *project); },
        // Files of the working tree, as long as that is one of the two sides.
        .dragURLs = [this](const ChangeRow& row) {
            // This runs at a drag, after the view was built, so it tests again whether there still
            // is a comparison. Folder rows and comparisons of two revisions give an empty list.
            const auto& comparison = project->comparison.peek();
            bool isOnDisk = row.file() && comparison && !comparison->other;
            return isOnDisk ? project->existingFiles({*row.file()}) : QStringList();
        },
    };
}

View ComparisonList::emptyState() const {
    // The order matters: an old error stays hidden while a load runs, and equality is claimed only
    // when there is neither.
    if (project->isLoadingCompare) return Busy{.isBusy = true}.expand();
    if (const auto& error = *project->compareError) return EmptyListState("exclamationmark.triangle", *error);
    const auto& comparison = **project->comparison;
    const QString here = project->status->branch.value_or("HEAD");
    // If main was the other branch and is now checked out, both names would be main and the
    // sentence would say that it parted from itself. The working tree wording below is used then.
    if (comparison.forkPoint && comparison.title != here) {    // the other branch may have been checked out since
        return EmptyListState("equal.circle", say("No changes here", "这里没有改动"),
                              fill(say("Nothing has changed here since %1 and %2 parted.", "自 %1 与 %2 分叉以来，这里没有任何改动。"),
                                   here, comparison.title));
    }
    const QString detail = comparison.other
        ? fill(say("%1 and %2 have the same files.", "%1 与 %2 的文件完全相同。"), comparison.title, comparison.other->title)
        : fill(say("The working tree is the same as %1.", "工作区与 %1 完全相同。"), comparison.title);
    return EmptyListState("equal.circle", say("No differences", "没有差异"), detail);
}

}  // namespace qorv
