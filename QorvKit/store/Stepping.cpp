// From file to file without touching the lists, and closing the viewer.

#include "store/Stepping.h"

#include "model/ChangeList.h"
#include "model/CommitLog.h"
#include "model/FileTreeIndex.h"
#include "model/Find.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/RowIds.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "store/AppStore.h"
#include "store/ComparedFiles.h"
#include "store/Groups.h"
#include "store/SelectedRow.h"
#include "store/Viewing.h"
#include "store/groups/GroupChanges.h"

namespace qorv::Stepping {

using FileStep = Stepping::FileStep;

// A field is given as a member pointer, so the same search serves for paths and for row ids. An
// empty `text` equals no string and gives none, as does a file that is not in the list.
static std::optional<qsizetype> placeOf(const std::optional<QString>& text, QString FileStep::* field,
                                        const QList<FileStep>& files) {
    auto found = std::ranges::find_if(files, [&](const FileStep& file) { return file.*field == text; });
    return found == files.end() ? std::nullopt : std::optional(found - files.begin());
}

// The ends are ends. Without a current file it begins at one of them.
static std::optional<qsizetype> neighbour(qsizetype count, std::optional<qsizetype> current, int offset) {
    // Of 3 files, 2 plus 1 gives 3, which is past the end: none. Without a current file, a step
    // forward starts at 0 and a step back at 2. An empty list gives target 0 or -1, and both fail
    // the check below.
    const qsizetype target = current ? *current + offset : offset > 0 ? 0 : count - 1;
    return target >= 0 && target < count ? std::optional(target) : std::nullopt;
}

// Flattens the rows of the tree to its files and steps within these, so a directory is passed over
// and never becomes a step.
static std::optional<FileStep> treeStep(const Project& project, int offset) {
    QList<FileStep> files;
    for (const auto& row : project.files.rows()) {
        if (!row.isDirectory) files.append({FileStep::List::tree, row.id, row.path});
    }
    // The open file counts before the selected row. If neither is among the files, as when a
    // directory is selected, `neighbour` starts at an end of the list.
    auto current = placeOf(project.browsedPath.peek(), &FileStep::path, files);
    if (!current) current = placeOf(project.files.selectedID.peek(), &FileStep::rowID, files);
    const auto next = neighbour(files.size(), current, offset);
    return next ? std::optional(files[*next]) : std::nullopt;
}

// For the lists built on `ChangeList`. What lies beside the selected row depends on which folders
// are open, so their present state is passed along.
static std::optional<FileStep> listStep(FileStep::List list, const ChangeList& files,
                                        const std::optional<QString>& selected, int offset) {
    const ChangeRow* next = ChangeTree::fileBeside(selected, offset, files.shown.peek().open);
    return next ? std::optional(FileStep{list, next->id, next->file()->path}) : std::nullopt;
}

// Only looks and changes nothing, so it can be asked whether a step exists. The order of the
// checks decides which list is meant: a browsed file first, then an active group, the log, and
// last the comparison or the changes.
std::optional<FileStep> nextFileStep(const AppStore& store, int offset) {
    auto* project = store.selectedProject();
    if (!project) return {};
    const bool comparing = project->comparison.peek().has_value();
    const bool inLog = project->tab.peek() == ProjectTab::log;

    // A file of the tree that has changed is stepped from through the changes.
    if (const auto& browsed = project->browsedPath.peek()) {
        const auto isIn = [&](const auto& files) { return std::ranges::find(files, *browsed, &FileChange::path) != files.end(); };
        // In the log a browsed file is always stepped from in the tree. In a comparison a selected
        // row there is enough to leave the tree; otherwise the path itself must be among the
        // changes.
        const bool isListed = !inLog && (comparing ? project->compareSelectedID.peek().has_value() : isIn(project->allChanges()));
        if (!isListed) return treeStep(*project, offset);
    }
    if (Groups::activeGroup(store)) {
        const auto row = Groups::neighbour(offset, store);
        const auto id = row ? GroupChangeTree::parse(*row) : std::nullopt;
        if (!id) return {};
        // A row without a file path still gives a step, with an empty path: `stepFile` reaches a
        // group's row by its id alone.
        return FileStep{FileStep::List::group, *row, RowIds::filePath(*id->inner).value_or(QString())};
    }
    if (inLog) return listStep(FileStep::List::log, project->commitFiles, project->selectedCommitFileID.peek(), offset);
    return comparing ? listStep(FileStep::List::compare, project->compared, project->compareSelectedID.peek(), offset)
                     : listStep(FileStep::List::changes, project->changes, project->selectedChangeID.peek(), offset);
}

// Carries out what `nextFileStep` has found. The row is selected before the viewer is told,
// because those calls are given no row and depend on the selection.
bool stepFile(AppStore& store, int offset) {
    auto step = nextFileStep(store, offset);
    if (!step) return false;
    // There is a project here, since without one there would have been no step.
    Project& project = *store.selectedProject();
    switch (step->list) {
        case FileStep::List::tree:
            project.files.selectedID.set(step->rowID);
            Viewing::showTreeSelection(store, project);
            break;
        case FileStep::List::compare:
            project.compared.unfold(step->path);
            project.compareSelectedID.set(step->rowID);
            ComparedFiles::showSelectedComparisonFile(store, project);
            break;
        case FileStep::List::changes:
            project.changes.unfold(step->path);
            project.selectedChangeID.set(step->rowID);
            Viewing::followSelectedChange(store, project);
            break;
        case FileStep::List::group: Groups::reveal(step->rowID, store); break;
        case FileStep::List::log:
            project.commitFiles.unfold(step->path);
            project.selectedCommitFileID.set(step->rowID);
            Viewing::showCommitFileSelection(store, project);
            break;
    }
    return true;
}

void stepDifference(AppStore& store, int direction) {
    // With nothing open, showing the selected row is the whole step. The viewer is asked to move
    // only if a file is open already or no row could be shown.
    if (store.viewer->request.peek() || !SelectedRow::show(store)) store.viewer->stepDifference(direction);
}

// The list keeps its selected row: from there its user goes on, or opens the file again.
void closeViewer(AppStore& store) {
    auto* project = store.selectedProject();
    if (!project || !store.viewer->request.peek()) return;
    // The keyboard is handed back while the viewer is still open, and only if the viewer or its
    // find bar has it.
    if (store.viewer->isKeyboardInViewer() || store.viewer->find->hasKeyboard) store.viewer->onExit();
    store.viewer->find->isVisible.set(false);      // there is nothing left to find
    // Otherwise `nextFileStep` would still take the closed file for the current one and might step
    // through the tree.
    project->browsedPath.set({});
    project->viewerClosed.set(true);
    store.viewer->close();
}

}  // namespace qorv::Stepping
