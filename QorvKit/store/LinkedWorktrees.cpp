// The linked worktrees of a repository stand below it in the sidebar, however made. Those that the window lists by itself
// are "derived": they are not saved, but found again, and go when their folder or their repository goes.

#include "store/LinkedWorktrees.h"

#include "git/Git.h"
#include "git/branches/Worktrees.h"
#include "model/Following.h"
#include "model/Project.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "store/AppStore.h"
#include "store/GoneOn.h"
#include "store/RemovingProjects.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"

namespace qorv::LinkedWorktrees {

static void reconcileWorktrees(AppStore&, const QStringList& live, const QHash<QString, QString>& realPaths, Project& repository);

namespace {

struct Look {
    QStringList gone;                              // of the folders asked for
    std::optional<QString> stamp;                  // changes with the list; none: there has never been a linked worktree
};

Look look(const QString& gitDirectory, const QStringList& folders) {
    Look result;
    for (const auto& folder : folders) {
        if (!files::exists(folder)) result.gone.append(folder);
    }
    const QString list = join(gitDirectory, "worktrees");
    if (files::exists(list)) result.stamp = files::stamp(list);
    return result;
}

struct Linked {
    QStringList folders;
    bool isComplete = true;                        // else one has no folder yet: it is being made, or its disk is not there
};

// Nothing when Git does not answer, or when this is not the main worktree: then no project may lose its place.
std::optional<Linked> linkedWorktrees(const Location& repository) {
    QList<Git::Worktree> all;
    try {
        all = Git::parseWorktrees(pathFromBytes(Git::runData({"worktree", "list", "--porcelain"}, repository)));
    } catch (const Error&) {
    }
    if (all.isEmpty() || realPath(all.takeFirst().path) != realPath(repository.path())) return {};
    Linked linked;
    for (const auto& worktree : all) {
        if (worktree.isBare || worktree.isPrunable) continue;
        if (files::exists(worktree.path)) {
            linked.folders.append(worktree.path);
        } else {
            linked.isComplete = false;
        }
    }
    return linked;
}

QHash<QString, QString> realPathsOf(const QStringList& paths) {
    QHash<QString, QString> real;
    for (const auto& path : paths) real[path] = realPath(path);
    return real;
}

}  // namespace

void syncWorktrees(AppStore& store, Project& project, bool force) {
    if (project.url.isRemote() || project.needsAccess.peek() || project.worktreeOf.peek() || !project.gitDirectory) return;
    spawn(store.shared_from_this(), [&store, force, repository = project.shared_from_this()]() -> Task<> {
        const auto linked = [&] {
            auto all = store.projects.peek();
            all.removeIf([&](const auto& other) { return other->worktreeOf.peek() != repository->id; });
            return all;
        };
        QStringList derived;
        for (const auto& worktree : linked()) {
            if (worktree->isDerived.peek()) derived.append(worktree->url.path());
        }
        const auto now = co_await background([derived, git = repository->gitDirectory->path()] { return look(git, derived); });
        for (const auto& worktree : linked()) {
            if (worktree->isDerived.peek() && now.gone.contains(worktree->url.path())) RemovingProjects::remove(store, *worktree);
        }

        // Noted before Git runs: the refreshes that follow meanwhile need no second run.
        const QString stamp = now.stamp.value_or("");
        if (!force && repository->worktreesStamp == stamp) co_return;
        repository->worktreesStamp = stamp;
        if (!now.stamp && linked().isEmpty()) co_return;

        const auto found = co_await background([place = repository->url] { return linkedWorktrees(place); });
        if (!found) co_return;
        if (!found->isComplete) repository->worktreesStamp.reset();
        QStringList paths = found->folders;
        for (const auto& listed : store.projects.peek()) {
            if (!listed->url.isRemote()) paths.append(listed->url.path());
        }
        if (store.awaitedSelection) paths.append(store.awaitedSelection->folder);
        const auto real = co_await background([paths] { return realPathsOf(paths); });
        if (store.projects.peek().contains(repository)) reconcileWorktrees(store, found->folders, real, *repository);
    });
}

static void reconcileWorktrees(AppStore& store, const QStringList& live,
                               const QHash<QString, QString>& realPaths, Project& repository) {
    const auto isSame = [&](const QString& a, const QString& b) { return realPaths.value(a, a) == realPaths.value(b, b); };
    for (const auto& worktree : QList(store.projects.peek())) {
        if (worktree->worktreeOf.peek() != repository.id) continue;
        if (std::ranges::any_of(live, [&](const auto& path) { return isSame(path, worktree->url.path()); })) continue;
        worktree->isDerived.peek() ? RemovingProjects::remove(store, *worktree) : worktree->worktreeOf.set({});
    }
    for (const auto& path : live) {
        const auto& all = store.projects.peek();
        const auto listed = std::ranges::find_if(all, [&](const auto& project) {
            return !project->url.isRemote() && isSame(path, project->url.path());
        });
        if (listed != all.end()) {
            if (listed->get() != &repository) (*listed)->worktreeOf.set(repository.id);
            continue;
        }
        const auto worktree = std::make_shared<Project>(Location::folder(path));
        worktree->worktreeOf.set(repository.id);
        worktree->isDerived.set(true);
        store.attach(worktree);
        worktree->following.refresh();
        if (!store.awaitedSelection || !isSame(store.awaitedSelection->folder, path)) continue;
        const auto awaited = std::exchange(store.awaitedSelection, {});
        if (!hasGoneOn(store, awaited->errand)) Viewing::select(store, *worktree);
    }
    SidebarTree::updateDormancy(store);
}

}  // namespace qorv::LinkedWorktrees
