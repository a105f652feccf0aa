/*
 * Reads Git's list of worktrees into records and adds new ones. The list gives the branches that
 * are checked out, and after a failed `git worktree add` it tells whether the new worktree is
 * there all the same. If so, `addWorktree` returns a shortfall, otherwise it throws.
 */
#include "git/branches/Worktrees.h"

#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"

#include <algorithm>

namespace qorv::Git {

QList<Worktree> parseWorktrees(const QString& output) {
    QList<Worktree> all;
    for (const QString& line : output.split('\n', Qt::SkipEmptyParts)) {
        // "worktree /src/app" begins a record, and the lines up to the next such line fill it in.
        // Others, such as "HEAD …" or "detached", are passed over.
        if (line.startsWith("worktree ")) all.append({.path = line.sliced(9)});
        if (all.isEmpty()) continue;
        if (line.startsWith("branch ")) all.last().branch = line.sliced(7);
        if (line == "bare") all.last().isBare = true;
        // Git may put a reason after the word, so the whole line can't be compared.
        if (line.startsWith("prunable")) all.last().isPrunable = true;
    }
    return all;
}

QList<Worktree> worktrees(const Location& repo) {
    return parseWorktrees(pathFromBytes(runData({"worktree", "list", "--porcelain"}, repo)));
}

QSet<QString> checkedOutBranches(const Location& repo) {
    QSet<QString> branches;
    for (const Worktree& worktree : quietly([&] { return worktrees(repo); }))
        if (worktree.branch) branches.insert(*worktree.branch);
    return branches;
}

std::optional<Shortfall> addWorktree(const QString& path, const QString& branch, bool newBranch, const Location& repo,
                                     const std::optional<QString>& tracking) {
    checkRevisions({branch});
    QStringList command = {"worktree", "add"};
    // To follow "origin/review" this becomes `worktree add -b review --track -- <path>
    // refs/remotes/origin/review`; for an existing branch, `worktree add -- <path> review`.
    // `tracking` goes only with `newBranch`, or Git would get two starting points.
    if (newBranch) command += {"-b", branch};
    if (tracking) command << "--track";
    command += {"--", path};
    if (tracking) command << "refs/remotes/" + *tracking;
    if (!newBranch) command << branch;
    const Shield shield;                           // half of one is neither there nor gone
    try {
        runData(command, repo);
    } catch (const Failure& failure) {
        // Git takes a half-made one away again.
        const auto isIt = [&](const Worktree& worktree) { return realPath(worktree.path) == realPath(path); };
        // The folder has to hold something and be in Git's list as well. Real paths are compared,
        // since either side may have come through a symbolic link.
        if (files::isEmptyFolder(path) || !files::exists(path) || std::ranges::none_of(worktrees(repo), isIt)) throw;
        return shortfallOf(failure);
    }
    return {};
}

}  // namespace qorv::Git
