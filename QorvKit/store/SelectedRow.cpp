/*
 * Leads the viewer to the selected row of whichever list of files is in front. selectedRow chooses
 * the list: that of an active group first, then the commit's files in the log, then a comparison,
 * and last the local changes. The row goes to show(), which updates the viewer and answers whether
 * the file really is shown there; open() moves the keyboard only on that answer. showMeantFile
 * does the same for commands, but looks at a list only while it has the keyboard.
 */
#include "store/SelectedRow.h"

#include "model/ChangeList.h"
#include "model/ProjectFiles.h"
#include "model/TreeRow.h"
#include "model/ViewerModel.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/Viewing.h"
#include "store/groups/GroupChanges.h"
#include "store/groups/GroupList.h"
#include "store/groups/ShownGroup.h"

#include <algorithm>

namespace qorv::SelectedRow {

// ---------------------------------------------------------------------------------------------------- Lists of changes

// None if the list hides it, in a closed folder say.
static std::optional<ChangeRow> shownRow(const std::optional<QString>& selected, const QList<ChangeRow>& rows) {
    // No selection equals no row's id, so that ends as none too.
    const auto row = std::ranges::find(rows, selected, &ChangeRow::id);
    return row == rows.end() ? std::nullopt : std::optional(*row);
}

static std::optional<ChangeRow> selectedRow(const AppStore& store) {
    const auto* project = store.selectedProject();
    if (!project) return {};
    const auto in = [](const auto& list, const auto& selected) { return shownRow(selected.peek(), list.shown.peek().rows); };
    if (Groups::activeGroup(store)) return in(*store.group.list, store.group.selection);
    if (project->tab.peek() == ProjectTab::log) return in(project->commitFiles, project->selectedCommitFileID);
    if (project->comparison.peek()) return in(project->compared, project->compareSelectedID);
    return in(project->changes, project->selectedChangeID);
}

static void compareShown(AppStore& store, const FileChange& change, const Project& project) {
    if (!Viewing::isShown(store, change.path, project.url)) return;
    const DiffRequest wanted = project.diffRequest(change, store.settings.viewer.ignoreWhitespace.peek());
    // A request equal to the shown one is not opened a second time.
    if (store.viewer->request.peek() != wanted) store.viewer->open(wanted, {}, true);
}

void compareShown(AppStore& store) {
    const auto& shown = store.viewer->request.peek();
    const auto* project = store.selectedProject();
    if (!project || !shown || !std::holds_alternative<DiffRequest::File>(shown->source)) return;
    const auto changes = project->allChanges();
    const auto change = std::ranges::find(changes, shown->path, &FileChange::path);
    // A file that has no local change any more stays as it is shown.
    if (change != changes.end()) compareShown(store, *change, *project);
}

static bool show(AppStore& store, const ChangeRow& row) {
    if (!row.file()) return false;
    if (Groups::activeGroup(store)) Groups::selectRow(row.id, store);    // it may be of another repository
    // Asked for only now, because selecting a group's row may have changed the selected project.
    Project& project = *store.selectedProject();
    // Both are reset before updateViewer, so that neither a browsed file nor a closed viewer
    // stands in the way of the row.
    project.browsedPath.set({});
    project.viewerClosed.set(false);
    Viewing::updateViewer(store);
    // The viewer may hold this file without its changes. Only rows of the local changes need this;
    // the log and comparisons are left out.
    if (project.tab.peek() == ProjectTab::changes && !project.comparison.peek()) compareShown(store, *row.file(), project);
    return Viewing::isShown(store, row.file()->path, project.url);
}

bool show(AppStore& store) {
    const auto row = selectedRow(store);
    return row && show(store, *row);
}

void open(AppStore& store) {
    if (show(store)) store.viewer->focus();
}

// ---------------------------------------------------------------------------------------------------- What a command means

static bool showTreeRow(AppStore& store) {
    Project& project = *store.selectedProject();
    const auto rows = project.files.rows();
    const auto row = std::ranges::find(rows, project.files.selectedID.peek(), &TreeRow::id);
    // Without a selected tree row the command keeps to the shown file. A folder is different: it
    // gives false.
    if (row == rows.end()) return true;
    if (!row->isDirectory) Viewing::showTreeSelection(store, project);
    return !row->isDirectory;
}

bool showMeantFile(AppStore& store) {
    // The check for a project here is what lets showTreeRow use the selected one without asking.
    const auto list = store.selectedProject() ? store.focusedListID() : std::nullopt;
    if (list == "tree") return showTreeRow(store);
    const auto row = list == "list" ? selectedRow(store) : std::nullopt;
    return !row || show(store, *row);
}

}  // namespace qorv::SelectedRow
