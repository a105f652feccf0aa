/*
 * Asks before files are deleted, then deletes them as changes that can be undone: into the Trash
 * locally, outright over SSH. One path takes the new files among chosen changes, in one or several
 * projects, the other takes any path of the tree. Each asks in a dialog, and the confirmation
 * hands steps to Undo::change. A step calls WorkingTree, and outcome turns the result into the
 * record for undoing and a summary, or throws. Only the first path filters with newFiles, once for
 * the dialog and again when deleting.
 */
#include "store/DeletingFiles.h"

#include "git/WorkingTree.h"
#include "git/files/Deleting.h"
#include "model/FileTreeIndex.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/RollingBack.h"
#include "store/Undo.h"
#include "store/groups/GroupChanges.h"
#include "store/terminals/TerminalManager.h"

namespace qorv::DeletingFiles {

static void deleteItem(AppStore&, const QString& path, Project&);

namespace {

// The same name as a file that is changed, for texts about both.
FileChange named(const QString& path) { return {.path = path}; }

// Empty when everything went. If two of three files could be moved, outcome ends up with "Moved 2
// files to the Trash · 1 could not be moved".
QString notDeletedSuffix(qsizetype count, bool isRemote) {
    if (count == 0) return {};
    const QString suffix = isRemote ? say(" · %1 could not be deleted", " · %1 个未能删除")
                                    : say(" · %1 could not be moved", " · %1 个未能移动");
    return fill(suffix, int(count));
}

// What a deletion comes to; throws when nothing has gone.
UndoableChange::Done outcome(const WorkingTree::Deleted& deleted, const QString& firstPath, bool isRemote) {
    // With no entry there is nothing to undo, so this has to end as a failure. An error that came
    // along is thrown as it is. Without one the message names the first path that stayed, or
    // firstPath if that list is empty too.
    if (deleted.record.entries.isEmpty()) {
        if (deleted.error) throw *deleted.error;
        const QString problem = isRemote ? say("“%1” could not be deleted.", "无法删除“%1”。")
                                         : say("“%1” could not be moved to the Trash.", "“%1”无法移到回收站。");
        throw WorkingTree::Failure{{fill(problem, shownPath(lastName(deleted.notDeleted.value(0, firstPath))))}};
    }
    QList<FileChange> files;
    for (const auto& entry : deleted.record.entries) files.append(named(entry.path));
    const QString summary = deletedSummary(files, isRemote) + notDeletedSuffix(deleted.notDeleted.size(), isRemote);
    // Some files went, so an error is returned next to the record instead of thrown. Throwing
    // would lose the record that brings those files back.
    return {deleted.record, summary, deleted.error};
}

QString deletionTitle(const QList<FileChange>& files, const Location& repo) {
    if (!repo.isRemote())
        return aboutFiles(files, say("Move “%1” to the Trash?", "把“%1”移到回收站？"),
                          say("Move %1 files to the Trash?", "把 %1 个文件移到回收站？"));
    const QString host = repo.sshTarget()->address();
    if (files.size() == 1) return fill(say("Delete “%1” on %2?", "删除 %2 上的“%1”？"), shownPath(lastName(files.first().path)), host);
    return fill(say("Delete %1 files on %2?", "删除 %2 上的 %1 个文件？"), int(files.size()), host);
}

QString deletionButton(const Location& repo) { return repo.isRemote() ? say("Delete", "删除") : say("Move to Trash", "移到回收站"); }

}  // namespace

QString deletedSummary(const QList<FileChange>& files, bool isRemote) {
    return isRemote ? aboutFiles(files, say("Deleted %1", "已删除 %1"), say("Deleted %1 files", "已删除 %1 个文件"))
                    : aboutFiles(files, say("Moved %1 to the Trash", "已把 %1 移到回收站"),
                                 say("Moved %1 files to the Trash", "已把 %1 个文件移到回收站"));
}

// ---------------------------------------------------------------------------------------------------- New files of the list

void deleteSelectedNewFiles(AppStore& store) {
    auto* project = store.selectedProject();
    // While a terminal has the focus, the command is not taken to be about the list, and nothing
    // happens.
    if (!project || store.terminals->focusedID.peek()) return;
    if (Groups::actsOnGroup(store)) return Groups::confirmDeleteNewFiles(Groups::selectedChanges(store), store);
    const auto chosen = RollingBack::fileActionChanges(store, *project);
    // One new file among the chosen is enough, as the dialog leaves the others out. Past this line
    // nothing chosen is new, and the checks only pick the text that tells the user why nothing is
    // deleted.
    if (!newFiles(chosen).isEmpty()) return confirmDeleteNewFiles(store, chosen, *project);
    if (chosen.isEmpty()) return store.showToast(say("Select new files to delete", "先选中要删除的新文件"));
    if (const auto reason = keptByOperation(chosen, *project)) return store.showToast(*reason);
    const QString keys = shownKeys(CommandKeys::shortcutLabel(store, "git.rollback"));
    if (keys.isEmpty()) return store.showToast(say("Only new files can be deleted here", "这里只能删除新增的文件"));
    store.showToast(fill(say("Only new files can be deleted here · %1 rolls changes back", "这里只能删除新增的文件 · 修改请用 %1 回滚"),
                         keys));
}

void confirmDeleteNewFiles(AppStore& store, const QList<FileChange>& chosen, Project& project) {
    const auto files = newFiles(chosen);
    if (files.isEmpty()) return;
    const auto [items, hidden] = DialogRequest::fileItems(files, 6);
    const QString message = project.url.isRemote()
        ? say("New files only. There is no Trash over SSH: %1 brings them back while Qorvel stays open.",
              "只会删除新增的文件。SSH 上没有回收站：Qorvel 退出之前，可以用 %1 恢复。")
        : say("New files only. They can be taken out of the Trash, or brought back with %1.",
              "只会移动新增的文件。可以从回收站里找回，也可以用 %1 撤销。");
    // The confirmation comes after this function has returned, so it holds the files by value and
    // the project by a shared pointer.
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "trash",
        .title = deletionTitle(files, project.url),
        .message = fill(message, Undo::undoKeys(store)),
        .items = items,
        .hiddenCount = hidden,
        .confirmTitle = deletionButton(project.url),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, files, kept = project.shared_from_this()] { deleteNewFiles(store, {{kept.get(), files}}); },
    });
}

void deleteNewFiles(AppStore& store, const QList<ProjectChanges>& groups) {
    // Comes before any step is handed over, so that typed text is not left to be saved after its
    // file has gone.
    store.viewer->typed->save();
    int total = 0;
    bool isRemote = false;
    QList<UndoableChange::Step> steps;
    for (const auto& [project, chosen] : groups) {
        const auto files = newFiles(chosen);
        // Skipping an empty group keeps its repository out of the count and makes files.first() in
        // the step valid.
        if (files.isEmpty()) continue;
        total += int(files.size());
        // One remote repository is enough for the common summary to say "Deleted" instead of
        // "Moved".
        isRemote |= project->url.isRemote();
        RollingBack::moveSelection(store, files, *project);
        // The step works on its own copies of the list and the location and does not read them
        // from the project when it runs.
        steps.append({project->shared_from_this(), [files, repo = project->url] {
            return outcome(WorkingTree::deleteNewFiles(files, repo), files.first().path, repo.isRemote());
        }});
    }
    const QString summary = isRemote ? say("Deleted %1 files in %2 repositories", "已删除 %2 个仓库里的 %1 个文件")
                                     : say("Moved %1 files in %2 repositories to the Trash", "已把 %2 个仓库里的 %1 个文件移到回收站");
    Undo::change(store, {.steps = steps,
                         .failureTitle = say("Could not delete", "删除失败"),
                         .summary = fill(summary, total, int(steps.size()))});
}

// ---------------------------------------------------------------------------------------------------- Anything in the tree

void confirmDelete(AppStore& store, const QString& path, bool isDirectory, Project& project) {
    // The slash keeps neighbours out: for "src", the file "src/a.cpp" counts and "src2/a.cpp" does
    // not.
    const auto isBelow = [&](const QString& file) { return file.startsWith(path + '/'); };
    // For a single file, or while there is no index, the count is 0 and the dialog says nothing
    // about contents.
    const auto count = isDirectory && project.files.index ? std::ranges::count_if(project.files.index->paths, isBelow) : 0;
    const QString contents = count == 0 ? QString()
                                        : counted(count, say("The file in it goes too. ", "里面的 1 个文件也会一起移走。"),
                                                  say("The %1 files in it go too. ", "里面的 %1 个文件也会一起移走。"));
    const QString wayBack = project.url.isRemote()
        ? say("There is no Trash over SSH: %1 brings it back while Qorvel stays open.", "SSH 上没有回收站：Qorvel 退出之前，可以用 %1 恢复。")
        : say("It can be taken out of the Trash, or brought back with %1.", "可以从回收站里找回，也可以用 %1 撤销。");
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "trash",
        .title = deletionTitle({named(path)}, project.url),
        .message = contents + fill(wayBack, Undo::undoKeys(store)),
        .confirmTitle = deletionButton(project.url),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, path, kept = project.shared_from_this()] { deleteItem(store, path, *kept); },
    });
}

// Nothing is filtered here: whatever stands at the path goes, a folder as one item. The path is
// also given to outcome, which needs a name for its message when nothing went.
static void deleteItem(AppStore& store, const QString& path, Project& project) {
    const auto run = [path, repo = project.url] {
        return outcome(WorkingTree::deleteItems({path}, repo), path, repo.isRemote());
    };
    // No common summary is given, as the only step brings its own from outcome.
    Undo::change(store, {.steps = {{project.shared_from_this(), run}}, .failureTitle = say("Could not delete", "删除失败")});
}

}  // namespace qorv::DeletingFiles
