/*
 * Shows the commit graph as the store's popup, closes it, and hands a commit over from it to the
 * Log. Both toggles end in show(), which sets the anchor and opens the project in the graph's
 * model before the popup itself appears. On the way to the Log, the graph's branches and search
 * are read first, then the popup closes, and only then do project, tab and selection change.
 */
#include "store/graph/GraphPopup.h"

#include "model/ChangeTree.h"
#include "model/CommitLog.h"
#include "model/Project.h"
#include "store/AppStore.h"
#include "store/Viewing.h"
#include "store/graph/GitGraphModel.h"

namespace qorv::GraphPopup {

void show(AppStore& store, Project& project, const std::optional<QPointF>& anchor) {
    store.gitGraphAnchor.set(anchor);
    store.gitGraph->open(project);
    store.showPopup(Popup::gitGraph);
}

void toggle(AppStore& store) {
    if (store.popup.peek() == Popup::gitGraph) return store.closePopup(true);
    Project* project = store.selectedProject();
    if (!project) return;
    const auto label = store.branchLabelFrames.constFind(project->id);
    const bool isShown = store.sidebarVisible.peek() && label != store.branchLabelFrames.cend();
    // Without a label in a visible sidebar there is no anchor. Otherwise a label whose bottom is
    // at 120 puts the graph's corner at 124.
    show(store, *project, isShown ? std::optional(QPointF(label->left(), label->bottom() + 4)) : std::nullopt);
}

void toggle(AppStore& store, Project& project, QPointF anchor) {
    if (store.popup.peek() == Popup::gitGraph && store.gitGraph->projectID.peek() == project.id) return store.closePopup(true);
    if (&project != store.selectedProject()) Viewing::select(store, project);
    show(store, project, anchor);
}

void close(AppStore& store) {
    if (store.popup.peek() == Popup::gitGraph) return store.closePopup(false);
    // Not the open popup, so it can only be waiting under a dialog. Clearing the flag drops it,
    // and the model is reset here because no popup is closed.
    if (!store.graphUnderDialog.peek()) return;
    store.graphUnderDialog.set(false);
    store.gitGraph->reset();
}

void showInLog(AppStore& store, const QString& hash, const std::optional<FileChange>& file) {
    GitGraphModel& graph = *store.gitGraph;
    const auto project = graph.project();
    if (!project || !graph.log.peek()) return;
    constexpr int below = 50;                      // rows
    // The row in the graph's own log: for row 200 the Log is asked for 250, which leaves rows
    // below the commit.
    const auto place = graph.log.peek()->place(hash);
    if (!place) return;
    const Commit commit = graph.log.peek()->commits.peek()[*place];
    const LogQuery query{
        .refs = graph.scope.peek(), .text = trimBlanks(graph.text.peek()).toString(), .author = graph.author.peek()};
    store.closePopup(false);
    if (project.get() != store.selectedProject()) Viewing::select(store, *project);
    if (!store.listVisible.peek()) view::animate(regionMotion, [&] { store.listVisible.set(true); });
    project->browsedPath.set({});
    project->tab.set(ProjectTab::log);
    project->log.selectedAll.set({hash});
    const auto select = [&store, project, hash, file] {
        project->log.selected.set(hash);
        if (file) project->selectedCommitFileID.set(ChangeTree::rowID(*file));
        Viewing::loadCommitDetails(store, *project);
    };
    // The graph also searches whole messages and addresses, so the Log may not have it.
    project->log.show(query, *place + below, weakly(store.shared_from_this(), [&store, project, commit, select] {
        if (project->log.place(commit.hash)) return select();
        project->log.putOnTop(commit, weakly(store.shared_from_this(), select));
    }));
    // Set without waiting for the callback, which sets it again once the commit has a place in the
    // Log.
    project->log.selected.set(hash);
    store.focusList();
}

}  // namespace qorv::GraphPopup
