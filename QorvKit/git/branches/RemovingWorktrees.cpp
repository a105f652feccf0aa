/*
 * Finds out what would vanish with a linked worktree, and removes it if that is nothing or exactly
 * what was agreed to. The loss is gathered from two places: the worktree's folder, for changes and
 * ignored files, and its folder inside the repository, for its HEAD and the repositories of its
 * submodules. Either may be missing, and the other is still looked at.
 */
#include "git/branches/RemovingWorktrees.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Repositories.h"
#include "git/Revisions.h"
#include "git/Said.h"
#include "git/branches/AssumedFiles.h"
#include "git/history/Log.h"
#include "git/status/RepoStatus.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// Where Git keeps what belongs to a worktree alone. It is still there when somebody has deleted the worktree's folder.
QString gitFolder(const QString& path, const Location& repo) {
    // An existing worktree can be asked itself. For a deleted one, the folders of all worktrees
    // are searched for the one that points back to this path.
    if (const auto folder = files::exists(path) ? gitDirectory(Location::folder(path)) : std::nullopt) return folder->path();
    const QString all =
        dropLineEnd(pathFromBytes(runData({"rev-parse", "--path-format=absolute", "--git-path", "worktrees"}, repo)));
    for (const files::Entry& entry : files::list(all).value_or(std::vector<files::Entry>())) {
        const QString folder = join(all, entry.name);
        // The file "gitdir" holds the path of the worktree's ".git": for the worktree "/work/fix"
        // it reads "/work/fix/.git", with a line end.
        if (dropLineEnd(pathFromBytes(files::read(join(folder, "gitdir"), 64 * 1024).bytes)) == join(path, ".git")) return folder;
    }
    return {};
}

QStringList ignoredFiles(const Location& worktree) {
    // With --directory a folder that is ignored as a whole is one name, so its files are not
    // listed singly.
    return namesIn(runData({"ls-files", "--others", "--ignored", "--exclude-standard", "--directory", "-z"}, worktree));
}

// ---------------------------------------------------------------------------------------------------- Submodules

// "libs/core" is a repository in the folder "libs", and may have submodules itself.
QStringList repositoriesIn(const QString& folder) {
    QStringList found;
    for (const files::Entry& entry : files::list(folder).value_or(std::vector<files::Entry>())) {
        if (entry.kind != files::Kind::Folder) continue;
        const QString path = join(folder, entry.name);
        const bool isRepository = files::exists(join(path, "HEAD"));
        if (isRepository) found.append(path);
        // Inside a repository the search goes on in "modules" alone, not among its objects and
        // refs. A plain folder such as "libs" is searched itself.
        found += repositoriesIn(isRepository ? join(path, "modules") : path);
    }
    return found;
}

// Its working tree may be gone, as on a branch without the submodule, so Git is told not to look for it.
WorktreeLoss::Submodule ownCommits(const QString& repository, const QString& name, const Location& repo) {
    const QStringList git = {"--git-dir=" + repository, "--work-tree=" + repository};
    // Commits of HEAD and the branches that no remote branch contains. --ignore-missing lets this
    // work where HEAD has no commit yet.
    const QStringList range = {"--ignore-missing", "HEAD", "--branches", "--not", "--remotes", "--"};
    return {.name = name,
            .commits = {.commits = parseLog(runData(git + QStringList{"log", "--max-count=5"} + recordFormat() + range, repo)),
                        .count = runData(git + QStringList{"rev-list", "--count"} + range, repo).trimmed().toInt()},
            .stashes = namesIn(runData(git + QStringList{"stash", "list", "-z", "--format=%gs"}, repo))};
}

// The user may have told Git to say nothing of changes in a submodule.
void addFilesOf(const QString& submodule, const QString& worktree, WorktreeLoss& loss) {
    const Location folder = Location::folder(submodule);
    const QString path = relativePath(submodule, worktree);
    const bool isListed = std::ranges::find(loss.changes, path, &FileChange::path) != loss.changes.end();
    // The status is asked inside the submodule, where settings of the outer repository about it do
    // not apply. A submodule that the outer status has listed is not added twice.
    if (!isListed && !status({}, false, folder).changes.isEmpty())
        loss.changes.append({.path = path, .isSubmodule = true, .isOnlyInside = true});
    for (const QString& name : ignoredFiles(folder)) loss.ignored.append(join(path, name));
}

WorktreeLoss lossWith(const QString& path, const Location& repo) {
    WorktreeLoss loss;
    const QString folder = gitFolder(path, repo);
    const bool isThere = files::exists(path);
    if (isThere) {
        const Location worktree = Location::folder(path);
        loss.changes = status({}, false, worktree).changes;
        loss.changes.removeIf([](const FileChange& change) { return change.isBehind; });
        loss.changes += unlistedEdits(worktree);
        loss.ignored = ignoredFiles(worktree);
    }
    // Without it neither HEAD nor the submodules can be found, so the answer has just what the
    // folder showed.
    if (folder.isEmpty()) return loss;
    // Git knows the HEAD of a linked worktree under this name from the main repository too, so it
    // resolves even when the folder is deleted: ".git/worktrees/fix" gives "worktrees/fix/HEAD".
    if (const auto head = resolveCommit(fill("worktrees/%1/HEAD", lastName(folder)), repo))
        loss.commits = onNoBranch(*head, repo);
    const QString modules = join(folder, "modules");
    for (const QString& repository : repositoriesIn(modules)) {
        const auto submodule = ownCommits(repository, relativePath(repository, modules), repo);
        if (submodule.commits.count > 0 || !submodule.stashes.isEmpty()) loss.submodules.append(submodule);
        const QString top = quietly([&] {
            return dropLineEnd(pathFromBytes(runData({"--git-dir=" + repository, "rev-parse", "--show-toplevel"}, repo)));
        });
        // The repository may name a working tree elsewhere, or one that is gone. Just files inside
        // this worktree would vanish with it.
        if (isThere && isInside(top, realPath(path))) addFilesOf(top, realPath(path), loss);
    }
    return loss;
}

}  // namespace

std::optional<WorktreeLoss> removeWorktree(const QString& path, const WorktreeLoss& agreed, const Location& repo) {
    const WorktreeLoss loss = lossWith(path, repo);
    // The loss is computed anew, so a file edited since the user agreed makes the two differ, and
    // the new loss is returned instead of removing anything.
    if (!loss.isEmpty() && loss != agreed) return loss;
    const Shield shield;
    const auto remove = [&](const QStringList& options) {
        runData(QStringList{"worktree", "remove"} + options + QStringList{"--", path}, repo);
    };
    // Git refuses to remove a worktree with changed or unknown files unless it is forced.
    if (!loss.isEmpty()) return remove({"--force"}), std::nullopt;
    try {
        remove({});                                // Git looks once more by itself
    } catch (const Failure& failure) {
        // Git refuses worktrees with submodules even if nothing is changed in them. The loss was
        // found empty above, so force is used for this refusal alone.
        if (!says(failure, Said::holdsSubmodules)) throw;
        remove({"--force"});
    }
    return {};
}

}  // namespace qorv::Git
