// The main window's list of projects from one start to the next, and reading it all again.

#include "model/CommitLog.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/prefs.h"
#include "remote/SSHConnection.h"
#include "store/AppStore.h"
#include "store/RenamingFiles.h"
#include "store/graph/GitGraphModel.h"
#include "store/groups/GroupChanges.h"
#include "store/stashes/Stashes.h"

#include <QJsonArray>

namespace qorv {

// A list with anything but texts in it counts as none.
static QStringList storedTexts(const QString& key) {
    QStringList texts;
    for (const auto& value : preferences().list(key).value_or(QJsonArray())) {
        // One wrong entry throws away the texts gathered before it as well: ["a", 3, "b"] gives an
        // empty list, not "a" alone.
        if (!value.isString()) return {};
        texts.append(value.toString());
    }
    return texts;
}

// Tidies the groups and the set-aside keys in the store first, then writes everything out. The
// groups have to be pruned before `lines` is built, since a set-aside or collapsed key survives
// only if it names a listed project or a group that is still there.
void AppStore::saveProjects() {
    if (single) return;
    QStringList listed, keys;                      // worktrees that the window added by itself are found again
    for (const auto& project : projects.peek()) {
        // Derived worktrees go into `keys` too, though not into `listed`. So their folded and
        // set-aside state is stored, and a group that holds nothing but such worktrees stays.
        keys.append(project->key);
        if (!project->isDerived.peek()) listed.append(project->key);
    }
    auto* selected = selectedProject();

    QStringList groups = projectGroups.peek();
    groups.removeIf([&](const QString& folder) {
        // The added slash keeps the group "/srv/app" from being held up by a project in
        // "/srv/apple". One project at any depth below the folder is enough.
        return std::ranges::none_of(keys, [inside = folder + '/'](const QString& key) { return key.startsWith(inside); });
    });
    projectGroups.set(groups);

    const QStringList lines = keys + groups;
    const QSet<QString> known(lines.begin(), lines.end());
    QStringList aside = setAsideProjects.peek();
    aside.removeIf([&](const QString& key) { return !known.contains(key); });
    setAsideProjects.set(aside);
    // Only the stored copy is filtered here; `collapsedProjects` itself stays as it is. Starting
    // from `lines` also gives the stored list a steady order, which a QSet does not have.
    QStringList collapsed = lines;
    collapsed.removeIf([&](const QString& key) { return !collapsedProjects.peek().contains(key); });

    auto& stored = preferences();
    stored.set("projects", QJsonArray::fromStringList(listed));
    stored.set("selectedProject", selected ? std::optional(selected->key) : std::nullopt);
    stored.set("projectGroups", QJsonArray::fromStringList(groups));
    stored.set("collapsedProjects", QJsonArray::fromStringList(collapsed));
    stored.set("setAsideProjects", QJsonArray::fromStringList(aside));
    stored.set("setAsideFolded", setAsideFolded.peek());
}

void AppStore::restoreProjects() {
    for (const QString& key : storedTexts("projects")) {
        auto location = Location::fromProjectKey(key);
        bool unreadable = key.startsWith("ssh://") && !location.isRemote();
        if (!unreadable) attach(std::make_shared<Project>(location));
    }
    const QStringList collapsed = storedTexts("collapsedProjects");
    collapsedProjects.set(QSet<QString>(collapsed.begin(), collapsed.end()));
    projectGroups.set(storedTexts("projectGroups"));
    setAsideProjects.set(storedTexts("setAsideProjects"));
    setAsideFolded.set(preferences().flag("setAsideFolded"));

    const auto& all = projects.peek();
    auto selected = preferences().text("selectedProject");
    auto found = std::ranges::find_if(all, [&](const auto& project) { return project->key == selected; });
    // With no match the first project is selected for now. In an empty list begin() equals end(),
    // so the check below leaves the selection alone.
    if (found == all.end()) {
        awaitedSelection = selected;               // perhaps a worktree that the first refresh brings back
        found = all.begin();
    }
    if (found != all.end()) selectedProjectID.set((*found)->id);

    // They are read as soon as the window has come up: two hundred repositories would keep it from being painted.
    for (const auto& project : all) project->needsRefreshWhenVisible = true;
    updateViewer();
}

// ---------------------------------------------------------------------------------------------------- Refreshing

static void readAgain(Project& project) {
    if (const auto host = project.url.sshTarget()) SSHConnection::connection(*host).clearFailure();        // a refused login, too
    project.fileIndexStale = true;
    project.treeForceReload = true;
    project.refreshForUser();
}

// An active group goes before the selected project, and then each project in it is read again. The
// log is read again only for a single project that has its log tab open.
void AppStore::refreshProjects() {
    if (auto group = activeGroup()) {
        for (auto* project : projectsInGroup(*group)) readAgain(*project);
    } else if (auto* project = selectedProject()) {
        readAgain(*project);
        if (project->tab.peek() == ProjectTab::log) project->log.refresh();
    } else {
        return;
    }
    if (auto shown = viewer->request.peek()) viewer->open(*shown, {}, true);
}

void AppStore::projectDidRefresh(Project& project) {
    followTypedTexts(project, *this);
    // After a failed refresh this step is left out, since what was read about the project cannot
    // be relied on.
    if (!project.errorMessage.peek()) viewer->typed->saveLeft(project.url);
    syncWorktrees(project, false);
    Stashes::offerForgotten(*this, project);
    gitGraph->projectDidRefresh(project);
    // The steps above run for every project that was refreshed, those below only for the selected
    // one. Asking here rather than at the top means that a selection changed by those steps
    // already counts.
    if (&project != selectedProject()) return;
    Groups::followRefresh(project, *this);
    if (sidebarVisible.peek()) project.reloadTree();
    updateViewer();
    // Comes after updateViewer and does nothing while the viewer is still loading or has no
    // canvas.
    updateViewerExclusions();
}

}  // namespace qorv
