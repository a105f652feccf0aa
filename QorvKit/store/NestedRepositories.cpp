// Repositories inside listed ones and inside the folders of groups. Nobody looks for them by a timer: only when a window opens
// for a folder, and when the user refreshes a line of the sidebar.

#include "store/NestedRepositories.h"

#include "git/Repositories.h"
#include "model/Following.h"
#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/files/realplaces.h"
#include "platform/text/language.h"
#include "remote/SSHConnection.h"
#include "settings/ProjectSettings.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/LinkedWorktrees.h"
#include "store/SavedProjects.h"

namespace qorv::NestedRepositories {

// The outer one may be listed by a path with a link in it. Then it is known by that, too.
static Location asListedIn(const Project& outer, const Location& found) {
    const QString root = outer.url.path();
    if (outer.key == outer.url.projectKey() || !isInside(found.path(), root)) return found;
    const Location named = Location::fromProjectKey(outer.key).child(relativePath(found.path(), root));
    rememberRealPlace(named, found);
    return named;
}

// Each comes right behind those that are listed already inside the outer one.
static int addNestedRepositories(AppStore& store, const QList<Location>& found, Project& outer) {
    const auto isInFamily = [&, inside = outer.key + '/'](const auto& project) {
        return project.get() == &outer || project->key.startsWith(inside);
    };
    int added = 0;
    for (const auto& location : found) {
        const auto& all = store.projects.peek();
        const auto last = std::find_if(all.rbegin(), all.rend(), isInFamily);
        if (last == all.rend() || AddingProjects::listedProject(store, location)) continue;
        const auto place = all.rend() - last;
        AddingProjects::addProject(store, asListedIn(outer, location));
        store.projects.modify([&](auto& listed) { listed.move(listed.size() - 1, place); });
        added++;
    }
    return added;
}

Task<int> findNestedRepositories(AppStore& store, std::shared_ptr<Project> outer) {
    const auto found = co_await background([place = outer->url, depth = store.settings.projects.scanDepth.peek()] {
        return Git::discoverRepositories(place, depth);
    });
    co_return addNestedRepositories(store, found, *outer);
}

void refreshProject(AppStore& store, Project& project) {
    if (const auto host = project.url.sshTarget()) SSHConnection::connection(*host).clearFailure();
    project.following.refreshForUser();
    project.loadIcon(true);
    LinkedWorktrees::syncWorktrees(store, project, true);
    AddingProjects::followLink(store, project);
    spawn(store.shared_from_this(), [&store, outer = project.shared_from_this()]() -> Task<> {
        const int added = co_await findNestedRepositories(store, outer);
        if (added == 0) co_return;
        SavedProjects::saveProjects(store);
        store.showToast(counted(added, say("Added 1 repository found inside", "已添加新发现的 1 个子仓库"),
                                say("Added %1 repositories found inside", "已添加新发现的 %1 个子仓库")));
    });
}

void refreshGroup(AppStore& store, const QString& folder) {
    QSet<QString> before;                          // what is removed during the search does not come back
    for (const auto& project : store.projects.peek()) {
        before.insert(project->url.projectKey());
        if (project->key.startsWith(folder + '/')) project->following.refresh();
    }
    spawn(store.shared_from_this(), [&store, folder, before]() -> Task<> {
        const auto place = Location::fromProjectKey(folder);
        const int depth = store.settings.projects.scanDepth.peek();
        const auto found = co_await background([place, depth] { return Git::discoverRepositories(place, depth); });
        int added = 0;
        for (const auto& location : found) {
            if (before.contains(realPlace(location).projectKey()) || AddingProjects::listedProject(store, location)) continue;
            const auto count = store.projects.peek().size();       // a link that leads elsewhere keeps its line
            AddingProjects::addProject(store, location);
            added += int(store.projects.peek().size() - count);
        }
        if (added == 0) co_return;
        SavedProjects::saveProjects(store);
        store.showToast(counted(added, say("Added 1 repository found in the folder", "已添加文件夹里新发现的 1 个仓库"),
                                say("Added %1 repositories found in the folder", "已添加文件夹里新发现的 %1 个仓库")));
    });
}

}  // namespace qorv::NestedRepositories
