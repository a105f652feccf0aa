/*
 * Builds the menu item that updates the submodules among a set of changes, and runs the update
 * once it is chosen. The paths are picked when the item is built and captured by value, so the
 * action works on that list even if the changes differ by then.
 */
#include "store/branches/Submodules.h"

#include "git/branches/Submodules.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/sync/Activity.h"

namespace qorv::Submodules {

static void update(AppStore& store, Project& project, const QStringList& paths) {
    Activity::run(store, project, say("Updating submodules…", "正在更新子模块…"), Activity::Stop::offered, [&store, paths](std::shared_ptr<Project> kept) -> Task<> {
        const auto updated = co_await Activity::attempt([paths, repo = kept->url] { Git::updateSubmodules(paths, repo); });
        if (!updated) co_return store.showError(say("Update failed", "更新失败"), *updated.problem, Activity::advice(*updated.problem));
        // paths.first() needs a list that isn't empty, which updateItem ensures by giving no item
        // without paths.
        store.showToast(counted(paths.size(), fill(say("Updated %1", "已更新 %1"), shownPath(lastName(paths.first()))),
                                say("Updated %1 submodules", "已更新 %1 个子模块")));
    });
}

std::optional<MenuItem> updateItem(AppStore& store, Project& project, const QList<FileChange>& changes) {
    QStringList paths;
    for (const FileChange& change : changes)
        if (change.isSubmodule && !change.isOnlyInside && change.kind == FileChange::Kind::modified) paths.append(change.path);
    if (paths.isEmpty()) return {};
    // The item holds the project by shared pointer, as it may be chosen after the caller's
    // reference has ended.
    return MenuItem{.title = counted(paths.size(), say("Update Submodule", "更新子模块"), say("Update %1 Submodules", "更新 %1 个子模块")),
                    .run = [&store, paths, kept = project.shared_from_this()] { update(store, *kept, paths); }};
}

}  // namespace qorv::Submodules
