/*
 * Runs a merge or rebase with local changes out of its way and notes what it takes to undo it. The
 * caller's step runs while an Autostash lives. Its end stages again what was staged, and only
 * after that is the end of the move noted.
 */
#include "git/stashes/Autostash.h"

#include "git/Git.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/UneditedFiles.h"
#include "platform/tasks/stop.h"

namespace qorv::Git {

static bool isUsersWish(const QString& command, const Location& repo) {
    // Git exits with 1 when the key is not set; the output is then empty, which counts as no.
    return runData({"config", "--type=bool", "--get", command + ".autostash"}, repo, {.okStatuses = {0, 1}}) == "true\n";
}

Autostash::Autostash(const QString& command, bool isWanted, const Location& repo) : assumed(repo) {
    if (!isWanted && !isUsersWish(command, repo)) return;
    announced.emplace(repo);
    refuseWhatAStashForgets(repo);
    refuseWhatStopsAnAutostash(repo);
    staged.emplace(repo);
}

HeadMove moveBesideEdits(const QString& command, bool autostash, const std::function<void(const Autostash&)>& step,
                         const Location& repo) {
    const Shield shield;
    const StashesBefore before(repo);
    HeadMove move{.branch = currentBranch(repo), .before = headCommit(repo)};
    {
        const Autostash changes(command, autostash, repo);
        if (changes.isUsed() || command == "rebase") WorkingTree::acceptUneditedFiles(repo);
        // Without local changes `git stash create` prints nothing, and the snapshot stays as it
        // was.
        if (const QString edits = changes.isUsed() ? run({"stash", "create"}, repo).trimmed() : QString(); !edits.isEmpty())
            move.snapshot = edits;
        passUneditedFiles([&] { step(changes); }, repo);
    }
    noteEnd(move, before, repo);
    return move;
}

}  // namespace qorv::Git
