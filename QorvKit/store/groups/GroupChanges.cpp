/*
 * Turns rows of a group's list into changes by repository, keeps the list's selection in step with
 * the selected repository, and runs actions over several repositories at once. Row ids carry the
 * repository as a prefix, so they are parsed to find the project and its inner row. Actions start
 * from changesOf(), which sees just what the filter leaves, and roll back and delete go through
 * one shared dialog if more than one repository is left.
 */
#include "store/groups/GroupChanges.h"

#include "model/ChangeList.h"
#include "model/RowIds.h"
#include "model/Ticks.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/DeletingFiles.h"
#include "store/Groups.h"
#include "store/RollingBack.h"
#include "store/Staging.h"
#include "store/Undo.h"
#include "store/groups/GroupList.h"
#include "store/groups/ShownGroup.h"

namespace qorv::Groups {

namespace {

// With the changes that the list's filter leaves.
QList<GroupChangeTree::Member> members(const AppStore& store) {
    QList<GroupChangeTree::Member> all;
    if (!Groups::activeGroup(store)) return all;
    for (const auto& part : store.group.list->listed().parts) {
        // The member is copied and its changes are then replaced by the filtered ones, so an
        // action on a folder or repository row does not reach files that the filter hides.
        all.append(part.of.listed);
        all.last().changes = part.files;
    }
    return all;
}

QString rowOf(const Project& project, const QString& inner) { return GroupChangeTree::prefix(project.id) + inner; }

// Keeps of each repository what `keep` leaves, and drops those with nothing left.
template <class F>
QList<ProjectChanges> each(const QList<ProjectChanges>& all, F keep) {
    // The order of the repositories stays. Callers rely on the dropping: an empty result means
    // nothing to act on, and a single entry means that the repository's own dialog will do.
    QList<ProjectChanges> kept;
    for (const auto& [project, changes] : all) {
        const QList<FileChange> some = keep(changes);
        if (!some.isEmpty()) kept.append({project, some});
    }
    return kept;
}

int countOf(const QList<ProjectChanges>& all) {
    int count = 0;
    for (const auto& group : all) count += int(group.changes.size());
    return count;
}

// One line for each repository.
QList<DialogRequest::Item> items(const QList<ProjectChanges>& all, const AppStore& store) {
    QList<DialogRequest::Item> items;
    for (const auto& [project, changes] : all) {
        const QString detail = changes.size() == 1 ? shownPath(changes.first().path)
                                                   : fill(say("%1 files", "%1 个文件"), int(changes.size()));
        const QString name = project->keySuffix(Groups::activeGroup(store).value_or(QString()));
        items.append({.title = name, .detail = detail, .symbol = "folder"});
    }
    return items;
}

void confirm(DialogRequest question, const QList<ProjectChanges>& all, void (*action)(AppStore&, const QList<ProjectChanges>&),
             AppStore& store) {
    question.cancelTitle = say("Cancel", "取消");
    question.items = items(all, store);
    // The changes hold plain pointers to their projects. The dialog may stay open for long, so its
    // closure also owns the projects; without `kept`, one that is removed meanwhile would leave a
    // dangling pointer for the action.
    QList<std::shared_ptr<Project>> kept;
    for (const auto& group : all) kept.append(group.project->shared_from_this());
    question.onConfirm = [&store, all, kept, action] { action(store, all); };
    store.presentDialog(std::move(question));
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Rows and their changes

QList<ProjectChanges> changesOf(const QSet<QString>& rows, const AppStore& store) {
    QList<ProjectChanges> found;
    // A row can outlive its repository: ids that the store no longer knows are passed over.
    for (const auto& [id, changes] : GroupChangeTree::changesForRows(rows, members(store), {}))
        if (Project* project = store.project(id)) found.append({project, changes});
    return found;
}

QList<ProjectChanges> selectedChanges(const AppStore& store) {
    if (!Groups::activeGroup(store)) return {};
    const auto& rows = store.group.list->listed().rows;
    return changesOf(ChangeTree::selectedRows(store.group.selectedIDs, store.group.selection, rows), store);
}

QList<ProjectChanges> actionChanges(const QString& row, const AppStore& store) {
    const auto& selected = store.group.selectedIDs.peek();
    // With three rows selected, a menu on one of them acts on all three, and a menu on a fourth
    // acts on that one alone.
    return selected.size() > 1 && selected.contains(row) ? selectedChanges(store) : changesOf({row}, store);
}

bool actsOnGroup(const AppStore& store) {
    return Groups::activeGroup(store) && !store.viewer->isKeyboardInViewer() && store.focusedListID() != "tree";
}

// ---------------------------------------------------------------------------------------------------- Selection

void selectRow(const std::optional<QString>& row, AppStore& store) {
    // The selection is set for every kind of row, also for none. Going on to the repository is for
    // files: a repository row has no inner id, and a folder's inner id is not a file's.
    store.group.selection.set(row);
    const auto id = row ? GroupChangeTree::parse(*row) : std::nullopt;
    if (!id || !id->inner || !RowIds::isFile(*id->inner)) return;
    if (Project* project = store.project(id->repository)) Groups::focusGroupMember(store, *project, id->inner);
}

// The opposite way of selectRow(): from the repository's selected file to the row in the group's
// list. Nothing happens if the selected repository is not in the active group or shows no file.
void followSelection(AppStore& store) {
    const auto folder = Groups::activeGroup(store);
    const Project* project = store.selectedProject();
    if (!folder || !project || !Groups::projectsInGroup(store, *folder).contains(project)) return;
    const auto& shown = project->selectedChangeID.peek();
    if (!shown || !RowIds::isFile(*shown)) return;
    // If a folder is selected, it stays selected.
    const auto current = store.group.selection.peek() ? GroupChangeTree::parse(*store.group.selection.peek()) : std::nullopt;
    if (current && !(current->inner && RowIds::isFile(*current->inner))) return;
    const QString row = rowOf(*project, *shown);
    // Compared first, so that a selection which came from this list is not set a second time.
    if (store.group.selection.peek() != row) store.group.selection.set(row);
}

void followRefresh(const Project& refreshed, AppStore& store) {
    const auto folder = Groups::activeGroup(store);
    // Acts when the selected repository has just run out of changes. The first one in the group's
    // order that still has some is focused, without naming a file; if none has any, the focus
    // stays.
    if (!folder || &refreshed != store.selectedProject() || !refreshed.allChanges().isEmpty()) return;
    if (store.viewer->isToBeEdited()) return;      // whoever writes in a file of it stays there
    for (Project* project : Groups::projectsInGroup(store, *folder))
        if (!project->allChanges().isEmpty()) return Groups::focusGroupMember(store, *project, {});
}

std::optional<QString> neighbour(int offset, const AppStore& store) {
    const ChangeRow* next = ChangeTree::fileBeside(store.group.selection.peek(), offset, store.group.list->shown.peek().open);
    return next ? std::optional(next->id) : std::nullopt;
}

void reveal(const QString& row, AppStore& store) {
    const auto id = GroupChangeTree::parse(row);
    Project* project = id ? store.project(id->repository) : nullptr;
    if (!project || !id->inner) return;
    // Two levels can hide a row: the repository's own row, folded in the group, and folders inside
    // it, closed in the project's list. Both are opened before the row is selected.
    store.group.folded.modify([&](auto& folded) { folded.remove(RowIds::repository(project->id)); });
    if (const FileChange* change = ChangeTree::find(*id->inner, project->allChanges())) {
        QSet<QString> closed = project->changes.asked.peek().closed;
        // Only what hides this path is opened, and other closed folders stay closed. The section's
        // own id is left in the set as it was.
        for (const QString& hiding : ChangeTree::idsHiding(change->path, closed))
            if (hiding != RowIds::section("changes")) closed.remove(hiding);
        project->changes.close(closed);
    }
    selectRow(row, store);
}

void toggleFolder(const ChangeRow& row, AppStore& store) {
    // Files have nothing to fold, so they give no id and end here.
    const auto id = row.file() ? std::nullopt : GroupChangeTree::parse(row.id);
    if (!id) return;
    // Opens or closes as the row shows it: a second key may come before the first one has changed the list.
    const auto toggle = [closes = row.isExpanded](const QString& folder) {
        return [closes, folder](auto& folded) {
            if (closes) folded.insert(folder);
            else folded.remove(folder);
        };
    };
    // A row without an inner id is a whole repository, whose folding belongs to the group. Folders
    // inside are kept by the project, so the right set has to be picked.
    if (!id->inner)
        store.group.folded.modify(toggle(row.id));
    else if (Project* project = store.project(id->repository))
        project->changes.ask([&](ChangesAsked& asked) { toggle(*id->inner)(asked.closed); });
}

void expandAll(AppStore& store) {
    const auto folder = Groups::activeGroup(store);
    // Repositories are unfolded even when no group is active; the folders inside need the group to
    // find their projects.
    store.group.folded.set({});
    if (!folder) return;
    for (Project* project : Groups::projectsInGroup(store, *folder)) project->changes.close({});
}

// ---------------------------------------------------------------------------------------------------- Actions

void toggleInclusion(QList<ProjectChanges> all, AppStore& store) {
    // Widened before the state is tested, so that changes which belong together are counted and
    // switched together.
    for (auto& group : all) group.changes = ChangeTree::meantTogether(group.changes);
    // Anything but fully on counts as not in: with three of four files ticked, all four get
    // ticked, and only four of four get unticked. It is worked out once for all repositories,
    // before the first is changed, so they all go the same way.
    const bool isAllIn = std::ranges::all_of(all, [](const ProjectChanges& group) {
        const Ticks& ticks = group.project->ticks;
        return std::ranges::all_of(group.changes, [&](const auto& change) { return ticks.inclusion(change) == Inclusion::on; });
    });
    QList<ProjectChanges> staged;
    for (const auto& [project, changes] : all)
        if (project->isStaging()) staged.append({project, changes});
    // Repositories that stage go to Git in one call for all of them; the others just have their
    // ticks set, one after another.
    if (!staged.isEmpty()) Staging::stageFiles(store, staged, !isAllIn);
    for (const auto& [project, changes] : all)
        if (!project->isStaging()) project->ticks.setIncluded(!isAllIn, changes);
}

void confirmRollBack(const QList<ProjectChanges>& chosen, AppStore& store) {
    // Files that cannot be rolled back are dropped before anything is counted, so the dialog's
    // numbers are those of the files it will act on.
    const auto all = each(chosen, rollable);
    if (all.isEmpty()) return store.showToast(say("Select changed files to roll back", "先选中要回滚的变更文件"));
    if (all.size() == 1) return RollingBack::confirmRollBack(store, all.first().changes, *all.first().project);
    // The placeholders are numbered because the languages order them differently: for 5 files in 2
    // repositories, %1 is 5 and %2 is 2 in both.
    const QString title = say("Roll back %1 files in %2 repositories?", "回滚 %2 个仓库里的 %1 个文件？");
    const QString message = say("Their local changes will be discarded. %1 brings all of them back.",
                                "这些文件的本地修改会被丢弃，可以用 %1 一次全部撤销。");
    confirm({.style = DialogRequest::Style::destructive,
             .symbol = "arrow.uturn.backward",
             .title = fill(title, countOf(all), int(all.size())),
             .message = fill(message, Undo::undoKeys(store)),
             .confirmTitle = say("Roll Back", "回滚")},
            all, &RollingBack::rollBack, store);
}

void confirmDeleteNewFiles(const QList<ProjectChanges>& chosen, AppStore& store) {
    // Only new files are kept, whatever else was selected; a selection without any ends in a
    // toast.
    const auto all = each(chosen, newFiles);
    if (all.isEmpty()) return store.showToast(say("Select new files to delete", "先选中要删除的新文件"));
    if (all.size() == 1) return DeletingFiles::confirmDeleteNewFiles(store, all.first().changes, *all.first().project);
    // A host has no Trash, so none is promised when one of them lies there.
    const bool isRemote = std::ranges::any_of(all, [](const ProjectChanges& group) { return group.project->url.isRemote(); });
    const QString title = isRemote ? say("Delete %1 new files in %2 repositories?", "删除 %2 个仓库里的 %1 个新文件？")
                                   : say("Move %1 new files in %2 repositories to the Trash?", "把 %2 个仓库里的 %1 个新文件移到回收站？");
    const QString message = isRemote
                                ? say("New files only. There is no Trash over SSH: %1 brings them back while Qorvel stays open.",
                                      "只会删除新增的文件。SSH 上没有回收站：Qorvel 退出之前，可以用 %1 恢复。")
                                : say("New files only. They can be taken out of the Trash, or all brought back with %1.",
                                      "只会移动新增的文件。可以从回收站里找回，也可以用 %1 一次全部撤销。");
    confirm({.style = DialogRequest::Style::destructive,
             .symbol = "trash",
             .title = fill(title, countOf(all), int(all.size())),
             .message = fill(message, Undo::undoKeys(store)),
             .confirmTitle = isRemote ? say("Delete", "删除") : say("Move to Trash", "移到回收站")},
            all, &DeletingFiles::deleteNewFiles, store);
}

}  // namespace qorv::Groups
