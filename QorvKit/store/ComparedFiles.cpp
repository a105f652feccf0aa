// What the viewer shows while a project's Changes tab compares revisions.

#include "store/ComparedFiles.h"

#include "model/ChangeList.h"
#include "model/Project.h"
#include "model/RowIds.h"
#include "model/ViewerModel.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "store/Viewing.h"

namespace qorv::ComparedFiles {

// Later cases override earlier ones: base against the working tree, base against the other commit,
// and for an untracked file of a stash, base against the commit that holds the stash's untracked
// files. Git keeps those apart, so the stash's own commit would not have the file.
DiffRequest comparisonRequest(const AppStore& store, const FileChange& change,
                              const Comparison& comparison, const Project& project) {
    DiffRequest::Source versions = DiffRequest::Worktree{comparison.base};
    if (comparison.other) versions = DiffRequest::Commit{comparison.other->hash, comparison.base};
    if (change.kind == FileChange::Kind::untracked && comparison.stash && comparison.stash->untracked) {
        versions = DiffRequest::Commit{*comparison.stash->untracked, comparison.base};
    }
    return {.root = project.url,
            .path = change.path,
            .oldPath = change.oldPath,
            .kind = change.kind,
            .source = versions,
            .ignoreWhitespace = store.settings.viewer.ignoreWhitespace.peek()};
}

static void showComparedFile(AppStore& store, const FileChange& change, const Comparison& comparison, const Project& project) {
    Viewing::show(store, comparisonRequest(store, change, comparison, project), comparison.base);
}

// Null when nothing is selected, when a folder's row is selected or when the file has left the
// list. The pointer leads into the shown list and is good only until that list changes.
static const FileChange* comparedFile(const Project& project) {
    const auto& changes = project.compared.shown.peek().of.changes();
    auto found = std::ranges::find(changes, project.compareSelectedID.peek(), ChangeTree::rowID);
    return found == changes.end() ? nullptr : &*found;
}

void showComparisonSelection(AppStore& store, const Comparison& comparison, Project& project) {
    const auto id = project.compareSelectedID.peek();
    // What somebody types in stays in sight when it is no change any more.
    const auto showEdited = [&](const QString& path) {
        DiffRequest request = comparisonRequest(store, {.path = path}, comparison, project);
        // The made-up change brings its default kind along. The path is no change any more, so the
        // kind is taken out again.
        request.kind = {};
        Viewing::show(store, request, comparison.base);
    };
    if (id && !RowIds::isFile(*id)) {
        // Next to a folder's row stays what was shown before, unless that is of another project.
        const auto& shown = store.viewer->request.peek();
        const auto change = shown && shown->root == project.url ? project.compareChange(shown->path) : std::nullopt;
        if (change) return showComparedFile(store, *change, comparison, project);
        if (shown && store.viewer->isInHand(project.url, shown->path)) return showEdited(shown->path);
    } else if (id) {
        if (auto* change = comparedFile(project)) return showComparedFile(store, *change, comparison, project);
        if (store.viewer->isInHand(project.url, *RowIds::filePath(*id))) return showEdited(*RowIds::filePath(*id));
    }
    // Reached when nothing is selected, or when neither the selection nor what is shown leads to a
    // file that can stay. The first file's row then becomes the selection.
    if (const ChangeRow* first = ChangeTree::fileBeside({}, 1, project.compared.shown.peek().open)) {
        const FileChange change = *first->file();
        project.compareSelectedID.set(first->id);
        showComparedFile(store, change, comparison, project);
    } else if (!project.isLoadingCompare.peek()) {
        // An empty list means little while it is still loading, so selection and viewer are
        // cleared only once loading is over.
        project.compareSelectedID.set({});
        store.viewer->close();
    }
}

void showSelectedComparisonFile(AppStore& store, Project& project) {
    const auto comparison = project.comparison.peek();
    if (&project != store.selectedProject() || project.tab.peek() != ProjectTab::changes || !comparison) return;
    auto* found = comparedFile(project);
    if (!found) return;
    // Copied before browsedPath is set, so that what follows does not depend on the list staying
    // as it is.
    const FileChange change = *found;
    if (project.browsedPath.peek() != change.path) project.browsedPath.set({});
    showComparedFile(store, change, *comparison, project);
}

}  // namespace qorv::ComparedFiles
