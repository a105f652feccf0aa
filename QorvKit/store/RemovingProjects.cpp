/*
 * Takes projects off the store's list, singly or as a whole sidebar folder. Both confirming
 * functions lead to endingPrograms, which runs the removal at once when no program is busy in the
 * terminals concerned, and otherwise waits for a dialog to be confirmed. The removal is done by
 * remove, which calls itself for derived worktrees and saves the list at its end. A dialog may
 * stand open for a while, so what runs after it holds a shared pointer or IDs, not a bare
 * reference to a project.
 */
#include "store/RemovingProjects.h"

#include "model/Following.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "remote/SSHLocation.h"
#include "store/AppStore.h"
#include "store/ProjectNames.h"
#include "store/SavedProjects.h"
#include "store/SidebarPlaces.h"
#include "store/SidebarTree.h"
#include "store/Tabs.h"
#include "store/Undo.h"
#include "store/Viewing.h"
#include "store/terminals/RunningPrograms.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalSession.h"

namespace qorv::RemovingProjects {

void remove(AppStore& store, Project& project) {
    const auto kept = project.shared_from_this();  // its callers may hold no more than the list did
    // Goes over a copy, because the nested call takes entries out of the list during the loop. Of
    // two worktrees of this repository, a derived one goes along and the other stays as a project
    // of its own.
    for (const auto& worktree : QList(store.projects.peek())) {
        if (worktree->worktreeOf.peek() != project.id) continue;
        // The link is cut before anything else, so a worktree that stays does not name a
        // repository that is gone.
        worktree->worktreeOf.set({});
        if (worktree->isDerived.peek()) remove(store, *worktree);
    }
    // Others may still hold the project by shared pointer, so its watching is ended here and not
    // left to its destruction.
    project.following.stopWatching();
    store.terminals->removeProject(project);
    store.projects.modify([&](auto& all) { all.removeOne(kept); });

    // Comes after the loop on purpose: if a derived worktree was selected, its own removal may
    // have just selected this repository as the first on the list. A worktree removed on its own
    // hands the selection to its repository if that is still listed, else to the first project
    // left, else to none.
    if (store.selectedProjectID.peek() == project.id) {
        const auto& rest = store.projects.peek();
        const Project* repository = project.worktreeOf.peek() ? store.project(*project.worktreeOf.peek()) : nullptr;
        const Project* next = repository ? repository : rest.isEmpty() ? nullptr : rest.first().get();
        store.selectedProjectID.set(next ? std::optional(next->id) : std::nullopt);
        SidebarTree::updateDormancy(store);
        Viewing::updateViewer(store);
    }
    SavedProjects::saveProjects(store);
}

// The terminals of a project go with it, and so does what runs in them.
void endingPrograms(AppStore& store, const QList<Project*>& leaving, Action remove) {
    TerminalTabs tabs;
    for (const auto& project : store.projects.peek()) {
        // Since remove takes derived worktrees along, their programs have to be asked about as
        // well.
        const bool goesAlong = project->isDerived.peek() && std::ranges::any_of(leaving, [&](auto* repository) {
            return project->worktreeOf.peek() == repository->id;
        });
        // The loop runs over the store's projects, so a worktree that is both in the list and
        // derived from a member of it adds its tabs once.
        if (!goesAlong && !leaving.contains(project.get())) continue;
        for (const auto& tab : store.terminals->sessions.peek()) {
            if (tab->projectID == project->id) tabs.append(tab);
        }
    }
    withRunningPrograms(store, tabs, [&store, remove = std::move(remove)](const ProgramRows& programs) {
        if (programs.isEmpty()) return remove();
        // Counts programs, not terminals: with three terminals of which one is busy, the question
        // is about one.
        const bool isOne = programs.size() == 1;
        store.presentDialog({
            .style = DialogRequest::Style::caution,
            .symbol = "terminal",
            .title = isOne ? say("Close this terminal?", "关闭这个终端？") : say("Close these terminals?", "关闭这些终端？"),
            .message = isOne ? say("This program is still running and will be terminated.", "这个程序仍在运行，关闭终端会终止它。")
                             : say("These programs are still running and will be terminated.", "这些程序仍在运行，关闭终端会终止它们。"),
            .items = programs,
            .confirmTitle = isOne ? say("Close Terminal", "关闭终端") : say("Close Terminals", "关闭终端"),
            .cancelTitle = say("Cancel", "取消"),
            .onConfirm = remove,
        });
    });
}

void confirmRemove(AppStore& store, Project& project) {
    endingPrograms(store, {&project}, [&store, kept = project.shared_from_this()] {
        const QString name = shownName(*kept, store);
        // Index and places are noted before remove, which takes away what they are read from.
        const Tabs::RemovedProject removed{Location::fromProjectKey(kept->key), SidebarTree::indexOf(store, kept->id)};
        const SidebarPlaces places({kept->key}, store);
        remove(store, *kept);
        Undo::tellUndoable(store, {.parts = {},
                                   .summary = fill(say("Removed %1 from Qorvel", "已从 Qorvel 中移除 %1"), name),
                                   .takeBack = [&store, removed, places] {
                                       places.restore(store);
                                       return Tabs::restoreRemovedProjects(store, {removed}, removed.location);
                                   }});
    });
}

static void removeGroup(AppStore& store, const QString& folder, const QList<QUuid>& members) {
    QList<Project*> leaving;
    // Members come as IDs, because the dialog before this may have outlived some of them. They are
    // looked up again below, as another dialog may come in between.
    for (const auto& id : members) {
        if (auto* project = store.project(id)) leaving.append(project);
    }
    endingPrograms(store, leaving, [&store, folder, members] {
        for (const auto& id : members) {
            auto* project = store.project(id);
            // A derived worktree is left to the removal of its repository, which may already have
            // taken it off the list.
            if (project && !project->isDerived.peek()) remove(store, *project);
        }
        SidebarTree::ungroup(store, folder);
    });
}

void confirmRemoveGroup(AppStore& store, const QString& folder, const QList<Project*>& members) {
    QList<int> indices;
    for (const auto* member : members) indices.append(SidebarTree::indexOf(store, member->id));
    QList<QUuid> leaving;
    QList<DialogRequest::Item> items;
    for (const auto* project : SidebarTree::withNestedProjects(store, indices)) {
        leaving.append(project->id);
        items.append({.title = project->name.peek(), .detail = displayLocation(project->url), .symbol = "folder"});
    }
    // Of 11 projects, 8 are listed and 3 counted as hidden; of 5, all are listed and none hidden.
    // The title gives the full number, nested projects included.
    constexpr qsizetype mostShown = 8;
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "folder",
        .title = fill(items.size() == 1 ? say("Remove “%1” and its project from Qorvel?", "从 Qorvel 中移除“%1”及其中的项目？")
                                        : say("Remove “%1” and its %2 projects from Qorvel?", "从 Qorvel 中移除“%1”及其中的 %2 个项目？"),
                      groupName(folder), items.size()),
        .message = say("Only the list changes: the folders and their files stay as they are.",
                       "只是从列表中移除：文件夹和其中的文件都不会改动。"),
        .items = items.first(qMin(mostShown, items.size())),
        .hiddenCount = int(qMax(0, items.size() - mostShown)),
        .confirmTitle = say("Remove", "移除"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, folder, leaving] { removeGroup(store, folder, leaving); },
    });
}

}  // namespace qorv::RemovingProjects
