// The main window's list of projects from one start to the next, and reading it all again.

#include "store/SavedProjects.h"

#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/prefs.h"
#include "platform/files/realplaces.h"
#include "platform/tasks/briefly.h"
#include "platform/text/text.h"
#include "remote/SSHConnection.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/DocumentPictures.h"
#include "store/Groups.h"
#include "store/LinkedWorktrees.h"
#include "store/PickingLines.h"
#include "store/RenamingFiles.h"
#include "store/Viewing.h"
#include "store/committing/Drafts.h"
#include "store/graph/GitGraphModel.h"
#include "store/groups/GroupChanges.h"
#include "store/stashes/Stashes.h"
#include "store/sync/Pushing.h"

#include <QJsonArray>

namespace qorv::SavedProjects {

// A list with anything but texts in it counts as none.
static QStringList storedTexts(const QString& key) {
    QStringList texts;
    for (const auto& value : preferences().list(key).value_or(QJsonArray())) {
        // One entry of another kind drops the whole list, not just itself. A key that was never
        // stored gives an empty list too, so callers cannot tell the two apart.
        if (!value.isString()) return {};
        texts.append(value.toString());
    }
    return texts;
}

void saveProjects(AppStore& store) {
    // A store marked `single` writes nothing, and its groups and set-aside keys are not pruned
    // either.
    if (store.single) return;
    QStringList listed, keys;                      // worktrees that the window added by itself are found again
    QJsonObject real;                              // of those that are listed by a path with a link in it
    for (const auto& project : store.projects.peek()) {
        // Derived worktrees count here, though `listed` leaves them out: a group folder that holds
        // nothing else stays, and their collapsed and set-aside marks are stored.
        keys.append(project->key);
        if (const QString place = project->url.projectKey(); place != project->key) real[project->key] = place;
        if (!project->isDerived.peek()) listed.append(project->key);
    }
    auto* selected = store.selectedProject();

    QStringList groups = store.projectGroups.peek();
    groups.removeIf([&](const QString& folder) {
        // The slash keeps a folder from claiming its neighbours: for `/work/app` the key
        // `/work/app/ui` counts, but `/work/application` does not. A group without a project under
        // it is dropped, from the store as well as from the preferences.
        return std::ranges::none_of(keys, [inside = folder + '/'](const QString& key) { return key.startsWith(inside); });
    });
    store.projectGroups.set(groups);

    const QStringList lines = keys + groups;
    const QSet<QString> known(lines.begin(), lines.end());
    QStringList aside = store.setAsideProjects.peek();
    // `known` is made from the groups as they were just pruned, so the mark of a dropped folder
    // goes in the same pass.
    aside.removeIf([&](const QString& key) { return !known.contains(key); });
    store.setAsideProjects.set(aside);
    // Starting from the lines gives the stored list their order, which the set does not have.
    // Unlike the groups and the set-aside keys, the store's own set is not pruned here.
    QStringList collapsed = lines;
    collapsed.removeIf([&](const QString& key) { return !store.collapsedProjects.peek().contains(key); });

    auto& stored = preferences();
    stored.set("projects", QJsonArray::fromStringList(listed));
    stored.set("realPlaces", real.isEmpty() ? std::nullopt : std::optional(real));
    // This may be the key of a derived worktree, which is not in `listed`. restoreProjects then
    // finds no project for it and leaves it to `awaitedSelection`.
    stored.set("selectedProject", selected ? std::optional(selected->key) : std::nullopt);
    stored.set("projectGroups", QJsonArray::fromStringList(groups));
    stored.set("collapsedProjects", QJsonArray::fromStringList(collapsed));
    stored.set("setAsideProjects", QJsonArray::fromStringList(aside));
    stored.set("setAsideFolded", store.setAsideFolded.peek());
}

// What was known last, and what the disk says now, if it does so at once.
static void recallRealPlaces(const QStringList& keys) {
    const QJsonObject last = preferences().dictionary("realPlaces").value_or(QJsonObject());
    for (auto real = last.begin(); real != last.end(); ++real)
        rememberRealPlace(Location::fromProjectKey(real.key()), Location::fromProjectKey(real.value().toString()));
    // Only local paths are looked up; a remote key has nothing but the stored answer. The task
    // holds its own copy of the keys and so does not depend on the caller's list.
    briefly([keys] {
        for (const QString& key : keys)
            if (const auto place = Location::fromProjectKey(key); !place.isRemote()) lookForRealPlace(place.path());
        return true;
    });
}

// A repository that was listed by two of its paths is one line from now on, which has the messages of both.
static void join(Project& again, Project& listed) {
    // The same key stored twice is the same line, with no second draft to bring over.
    if (again.key == listed.key) return;
    keepDraft(again.shared_from_this(), true);
    // The listed project's message comes first, with an empty line before the other. "Fix login"
    // and a blank one give just "Fix login", and two equal messages are kept once.
    QStringList messages = {listed.commitMessage.peek(), again.commitMessage.peek()};
    messages.removeIf([](const QString& message) { return trim(message).isEmpty(); });
    messages.removeDuplicates();
    listed.commitMessage.set(messages.join("\n\n"));
    again.commitMessage.set({});
}

// Projects come first, in their stored order, then the marks on their lines, then the selection,
// which needs the finished list. The viewer is updated last, when there is something selected to
// show.
void restoreProjects(AppStore& store) {
    const QStringList keys = storedTexts("projects");
    recallRealPlaces(keys);
    for (const QString& key : keys) {
        auto location = Location::fromProjectKey(key);
        // A key that begins as a remote one but does not parse as such would otherwise be attached
        // as a local project.
        bool unreadable = key.startsWith("ssh://") && !location.isRemote();
        if (unreadable) continue;
        const auto project = std::make_shared<Project>(location);
        const auto listed = AddingProjects::listedProject(store, location);
        listed ? join(*project, *listed) : store.attach(project);
    }
    const QStringList collapsed = storedTexts("collapsedProjects");
    store.collapsedProjects.set(QSet<QString>(collapsed.begin(), collapsed.end()));
    store.projectGroups.set(storedTexts("projectGroups"));
    store.setAsideProjects.set(storedTexts("setAsideProjects"));
    store.setAsideFolded.set(preferences().flag("setAsideFolded"));

    const auto& all = store.projects.peek();
    auto selected = preferences().text("selectedProject");
    // The same lookup as in the loop above, so a stored key that was joined to another line can
    // still lead to that line.
    auto shown = selected ? AddingProjects::listedProject(store, Location::fromProjectKey(*selected)) : nullptr;
    // A null `shown` equals no entry. Both a missing selection and one that is not listed
    // therefore fall back to the first project, and only the latter is also awaited.
    auto found = std::ranges::find(all, shown);
    if (found == all.end()) {
        // The selected one may be a worktree, which is only found by the first refresh.
        if (selected) store.awaitedSelection = {*selected, Errand::unasked()};
        found = all.begin();
    }
    // With an empty list, begin and end are the same, and nothing is selected.
    if (found != all.end()) store.selectedProjectID.set((*found)->id);

    // They are read as soon as the window has come up: two hundred repositories would keep it from being painted.
    for (const auto& project : all) project->needsRefreshWhenVisible = true;
    Viewing::updateViewer(store);
}

// ---------------------------------------------------------------------------------------------------- Refreshing

void readAgain(Project& project) {
    // The remembered failure has to go before the refresh below is asked for.
    if (const auto host = project.url.sshTarget()) SSHConnection::connection(*host).clearFailure();
    // This only marks the tree. It is reloaded in showRefreshed, and there only for the selected
    // project while the sidebar is visible.
    project.files.markStale();
    project.following.refreshForUser();
}

void refreshProjects(AppStore& store) {
    if (auto group = Groups::activeGroup(store)) {
        for (auto* project : Groups::projectsInGroup(store, *group)) readAgain(*project);
    } else if (auto* project = store.selectedProject()) {
        readAgain(*project);
        AddingProjects::followLink(store, *project);
        if (project->tab.peek() == ProjectTab::log) project->log.refresh();
        // Details that loaded well are left alone; only those that ended in a problem are asked
        // for again.
        if (const auto& details = project->log.details.peek(); details && details->problem)
            Viewing::loadCommitDetails(store, *project);
    } else {
        return;
    }
    if (auto shown = store.viewer->request.peek()) store.viewer->open(*shown, {}, true);
}

// The steps down to the check for the selected project are for whichever project was refreshed, in
// view or not. Those after it touch the viewer and the file tree, which belong to the selected
// one.
static void showRefreshed(AppStore& store, Project& project) {
    if (!project.errorMessage.peek()) {
        store.viewer->typed->saveLeft(project.url);
        const RepoStatus& status = project.status.peek();
        // No conflicts left is not enough while `operation` is set: a merge with every file
        // resolved but not yet committed still counts as going on.
        if (!status.operation && status.conflictCount() == 0) store.viewer->typed->endConflicts(project.url);
    }
    LinkedWorktrees::syncWorktrees(store, project, false);
    Stashes::offerForgotten(store, project);
    Pushing::offerUnfinished(store, project);
    store.gitGraph->projectDidRefresh(project);
    DocumentPictures::tickWithTheirDocuments(store, project);
    if (&project != store.selectedProject()) return;
    Groups::followRefresh(project, store);
    if (store.sidebarVisible.peek()) project.files.reload();
    Viewing::updateViewer(store);
    PickingLines::updateViewerExclusions(store);
}

void projectDidRefresh(AppStore& store, Project& project) {
    // showRefreshed is not called from here but handed on as a callback, tied weakly to the
    // project.
    const auto show = weakly(project.shared_from_this(), [&] { showRefreshed(store, project); });
    RenamingFiles::followTypedTexts(project, store, show);
}

}  // namespace qorv::SavedProjects
