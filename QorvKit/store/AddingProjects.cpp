/*
 * Finds the repositories at the places that the user points at, puts them into the window's list
 * and picks one message about the outcome. `addFolders` goes through the places one by one: `look`
 * searches the disk in the background, `list` adds what was found and gathers the results in an
 * `Added`, and `report` reads that at the end. `listedProject` recognises a project by its real
 * place, `addProject` by its key, which lets it replace the line of a link whose target has
 * changed. The window goes on during each wait, so its state is read after it.
 */
#include "store/AddingProjects.h"

#include "git/Repositories.h"
#include "model/Following.h"
#include "model/Project.h"
#include "platform/desktop/edition.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/realplaces.h"
#include "platform/text/language.h"
#include "platform/windows/panels.h"
#include "settings/ProjectSettings.h"
#include "store/AppStore.h"
#include "store/GoneOn.h"
#include "store/LinkedWorktrees.h"
#include "store/RemovingProjects.h"
#include "store/SavedProjects.h"
#include "store/Viewing.h"
#include "store/terminals/TerminalManager.h"

#include <algorithm>

namespace qorv::AddingProjects {

// Declared ahead because `report` needs it, while its definition stands with the other reports at
// the end.
static void showRepositoryProblem(AppStore&, const Git::RepositoryProblem&);

namespace {

// With no repositories, no problem and no `searched`, the place exists but has nothing to offer,
// as with a file outside of any repository.
struct Found {
    QList<Location> repositories;                  // in which the place lies, or which lie in it
    std::optional<Git::RepositoryProblem> problem = {};                  // why there are none
    std::optional<Location> searched = {};         // a folder that is in no repository, but may hold some
};

// Nothing: there is no such place.
std::optional<Found> look(const Location& place, int depth) {
    // A place that is gone is passed over by `addFolders` and doesn't count as missed.
    if (!files::exists(place.path())) return {};
    const bool isFolder = files::isFolder(place.path());
    // A file stands for the folder that it lies in, since Git is asked about folders.
    const Location folder = isFolder ? place : Location::folder(parentPath(place.path()));
    const bool isInside = Git::topLevel(folder).has_value();
    // If Git refuses to open the repository at this place, that is what the user meant, and not a submodule in it.
    if (!isInside) {
        if (const auto problem = Git::repositoryProblem(folder)) return Found{.repositories = {}, .problem = problem};
        if (!isFolder) return Found{};             // whoever points at a file doesn't mean its neighbours
    }
    // `searched` stays empty inside a repository. Only a plain folder becomes a group in `list`
    // and is looked into one level deeper by `addFolders`.
    return Found{.repositories = Git::discoverRepositories(folder, depth),
                 .searched = isInside ? std::nullopt : std::optional(folder)};
}

QString nothingFound() { return say("No Git repository found there", "这里没有找到 Git 仓库"); }

// What has come of all places together.
struct Added {
    // The first project found, listed before or not, so that pointing at a known repository leads
    // to it as well.
    std::shared_ptr<Project> first = {};
    int count = 0;                                 // without those that were listed already
    bool missed = false, isCut = false;            // a place had none, or more than it may stand for
    std::optional<Git::RepositoryProblem> problem = {};
    QList<Location> searched = {};
};

// Runs once for each place and adds to the same `added`. Only the first problem is kept, as only
// one can be reported.
void list(AppStore& store, const Found& found, Added& added) {
    added.missed |= found.repositories.isEmpty();
    // A result of exactly `mostRepositories` is taken as cut off.
    added.isCut |= found.repositories.size() == Git::mostRepositories;
    if (!added.problem) added.problem = found.problem;
    if (found.searched) added.searched.append(*found.searched);
    const QString group = found.searched && !found.repositories.isEmpty() ? found.searched->projectKey() : QString();
    // A window for a single repository gets no groups, and a folder that is added again keeps its
    // one entry.
    if (!group.isEmpty() && !store.single && !store.projectGroups.peek().contains(group))
        store.projectGroups.modify([&](auto& groups) { groups.append(group); });
    for (const auto& repository : found.repositories) {
        auto project = listedProject(store, repository);
        if (project) {
            project->isDerived.set(false);         // from now on it is the user's own
        } else {
            project = addProject(store, repository);
            added.count++;
        }
        if (!added.first) added.first = project;
    }
}

// One report, of what the user has to know most. Nothing where the window shows that all went well.
void report(AppStore& store, const Added& added, bool hasDeeper, bool isSelected) {
    // The order is the rank: the limit comes before a problem, a problem before deeper
    // repositories, and these before the plain message that nothing was found. That last one needs
    // all places to have failed, as one hit sets `first`.
    if (added.isCut) return tellOfLimit(store, added.count);
    if (added.problem) return showRepositoryProblem(store, *added.problem);
    if (hasDeeper) return tellOfDeeper(store, added.first != nullptr);
    if (!added.first && added.missed && !store.gitMissing.peek()) {
        return store.showToast(isSandboxed() ? say("No Git repository found there · choose the repository's own folder",
                                                   "这里没有找到 Git 仓库 · 请选择仓库本身所在的文件夹")
                                             : nothingFound());
    }
    // If the project was selected, the window shows it already. Otherwise the toast offers the way
    // there.
    if (!added.first || isSelected) return;
    leadThere(store, fill(say("Added %1", "已添加 %1"), added.first->name.peek()),
              [&store, first = added.first] { Viewing::select(store, *first); });
}

}  // namespace

// The task outlasts this call, so it has its own copy of `places`.
void addFolders(AppStore& store, const QList<Location>& places) {
    spawn(store.shared_from_this(), [&store, places]() -> Task<> {
        // Read once, so that the search and the later look one level deeper agree even if the
        // setting changes in between.
        const int depth = store.settings.projects.scanDepth.peek();
        Added added;
        for (const auto& place : places) {
            // Each place is awaited before the next, which keeps the projects in the order in
            // which the user gave them.
            const auto found = co_await background([place, depth] { return look(place, depth); });
            if (found) list(store, *found, added);
        }
        // Goes through a copy, so the loop holds even if the list changes while worktrees are
        // synced.
        for (const auto& project : QList(store.projects.peek())) LinkedWorktrees::syncWorktrees(store, *project, true);
        // Asked after the searches, during which the user may have turned to something else.
        // `report` needs the same answer, so it is kept from before the selection changes.
        const bool leads = !hasGoneOn(store);
        if (added.first && leads) Viewing::select(store, *added.first);
        // Saved before the next wait, so the new projects don't depend on how long the deeper
        // search takes.
        SavedProjects::saveProjects(store);
        // With a depth of 2 this asks for repositories at level 3. It stops at the first folder
        // that has one, and with nothing in `searched` the answer is no.
        const bool hasDeeper = co_await background([searched = added.searched, depth] {
            return std::ranges::any_of(searched, [&](const Location& folder) { return Git::hasRepositoryAt(folder, depth + 1); });
        });
        report(store, added, hasDeeper, leads);
    });
}

std::shared_ptr<Project> listedProject(const AppStore& store, const Location& location) {
    const auto& all = store.projects.peek();
    // Both sides are resolved, so a link and its target count as the same project.
    const auto placeOf = [](const Location& named) { return realPlace(named).projectKey(); };
    const QString place = placeOf(location);
    // Where a disk was slow at the start, a project has the path that the user knows.
    const auto found = std::ranges::find_if(all, [&](const auto& project) { return placeOf(project->url) == place; });
    return found == all.end() ? nullptr : *found;
}

// The line of a link that leads elsewhere by now leads there, too. While it has terminals it stays as it is: they would end.
std::shared_ptr<Project> addProject(AppStore& store, const Location& location) {
    auto project = std::make_shared<Project>(location);
    const auto& all = store.projects.peek();
    const auto place = std::ranges::find(all, project->key, [](const auto& listed) { return listed->key; }) - all.begin();
    // If the key isn't listed, `place` is the size of the list and `value` gives a null pointer.
    const auto former = all.value(place);
    if (former && !store.terminals->sessionsOf(*former).isEmpty()) return former;
    store.attach(project);
    if (former) {
        // `attach` has put the new project at the end; it moves to where the former one stands,
        // which slips down by one until it is removed.
        store.projects.modify([&](auto& listed) { listed.move(listed.size() - 1, place); });
        // The selection passes to the new project before the former one goes, so it doesn't point
        // at a removed one.
        if (store.selectedProject() == former.get()) Viewing::select(store, *project);
        RemovingProjects::remove(store, *former);
    }
    // Comes after `attach`, which sets the callback that hears of the refresh.
    project->following.refresh();
    return project;
}

void followLink(AppStore& store, Project& project) {
    // Where key and place agree, the project isn't listed by a link, so there is nothing to
    // follow.
    if (project.url.isRemote() || project.key == project.url.projectKey()) return;
    spawn(store.weak_from_this(), [&store, kept = project.shared_from_this()]() -> Task<> {
        const Location named = Location::fromProjectKey(kept->key);
        // The disk is asked in the background first, since `realPlace` is then called on this side
        // of the wait.
        co_await background([named] { lookForRealPlace(named.path()); });
        const bool isListed = store.projects.peek().contains(kept);
        // The project may have been removed during the wait. Nor is anything done if the link
        // still leads to the same place or its target has a line of its own.
        if (isListed && realPlace(named) != kept->url && !listedProject(store, named)) addProject(store, named);
    });
}

// ---------------------------------------------------------------------------------------------------- Panels

void chooseProjectsToAdd(AppStore& store) {
    OpenPanel panel{
        .title = say("Add Project", "添加项目"),
        .message = say("Choose Git repositories, or a folder containing several.", "选择 Git 仓库，或包含多个仓库的文件夹。"),
        .button = say("Add", "添加"),
        .folders = true,
        .many = true,
    };
    openPanel(panel, store.window, [&store](const QStringList& folders) {
        QList<Location> chosen;
        for (const auto& folder : folders) chosen.append(Location::folder(folder));
        addFolders(store, chosen);
    });
}

void chooseFolderForNewWindow(AppStore& store) {
    OpenPanel panel{
        .title = say("Open Folder in New Window", "在新窗口中打开文件夹"),
        .message = say("Choose a folder to open in a new window.", "选择要在新窗口中打开的文件夹。"),
        .button = say("Open", "打开"),
        .folders = true,
    };
    openPanel(panel, store.window, [&store](const QStringList& folders) {
        // This panel doesn't ask for many folders, so only the first counts. Without a choice or a
        // handler nothing opens.
        if (!folders.isEmpty() && store.onOpenFolderWindow) store.onOpenFolderWindow(folders[0]);
    });
}

// ---------------------------------------------------------------------------------------------------- Reports

void tellOfLimit(AppStore& store, int added) {
    const QString what = added == 0 ? say("They were all there already", "它们都已经在列表里")
                                    : counted(added, say("1 repository was added", "已添加 1 个仓库"),
                                              say("%1 repositories were added", "已添加 %1 个仓库"));
    // `what` is complete by now, with its own number filled in, and becomes the first half of the
    // message: "3 repositories were added · a folder stands for …".
    store.showToast(fill(say("%1 · a folder stands for %2 at most, add others by their own folders",
                             "%1 · 一个文件夹最多代表 %2 个仓库，其他仓库请用它们自己的文件夹添加"),
                         what, int(Git::mostRepositories)));
}

void tellOfDeeper(AppStore& store, bool hasFound) {
    store.showToast(hasFound ? say("There are more repositories in deeper folders", "更深的文件夹里还有仓库")
                             : say("The repositories are in deeper folders than are searched", "仓库在更深的文件夹里，超出了搜索的层数"),
                    ToastAction{say("Search Deeper…", "更改层数…"), [&store] { store.showPopup(Popup::settings); }});
}

// Adds nothing to the list. A folder that doesn't exist is told first, then what keeps Git from
// opening it, and only then that there is no repository.
void reportNoRepository(AppStore& store, const Location& folder) {
    if (store.gitMissing.peek()) return;           // the window tells that, and what helps
    spawn(store.shared_from_this(), [&store, folder]() -> Task<> {
        if (!co_await background([folder] { return files::exists(folder.path()); }))
            co_return store.showToast(fill(say("“%1” does not exist", "“%1”不存在"), shownPath(folder.path())));
        const auto problem = co_await background([folder] { return Git::repositoryProblem(folder); });
        problem ? showRepositoryProblem(store, *problem) : store.showToast(nothingFound());
    });
}

static void showRepositoryProblem(AppStore& store, const Git::RepositoryProblem& problem) {
    // The text is captured by value: the button may be pressed long after `problem` is gone.
    const auto copying = [&store](const QString& title, const QString& text) {
        return ToastAction{title, [&store, text] { store.copyToPasteboard(text); }};
    };
    // With a command there is a remedy, which the button copies for the user to run. Otherwise
    // Git's own message is shown and can be copied.
    if (problem.command) {
        return store.showToast(say("Git won't open this repository: it belongs to another user", "Git 拒绝打开这个仓库：它属于另一个用户"),
                               copying(say("Copy the command that trusts it", "复制信任它的命令"), *problem.command));
    }
    store.showToast(fill(say("Git can't open this folder: %1", "Git 无法打开这个文件夹：%1"), problem.message),
                    copying(say("Copy", "复制"), problem.message));
}

}  // namespace qorv::AddingProjects
