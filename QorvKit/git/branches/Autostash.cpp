/*
 * Readies a repository for a Git command that stashes edits by itself, if the caller wants that or
 * the command's `autostash` setting says so.
 */
#include "git/branches/Autostash.h"

#include "git/Git.h"
#include "git/branches/UnknownFiles.h"

namespace qorv::Git {

static bool isUsersWish(const QString& command, const Location& repo) {
    // `--type=bool` turns "yes" or "on" into "true". An unset key prints nothing and counts as no.
    return runData({"config", "--type=bool", "--get", command + ".autostash"}, repo, {.okStatuses = {0, 1}}) == "true\n";
}

Autostash::Autostash(const QString& command, bool isWanted, const Location& repo) : assumed(repo) {
    if (!isWanted && !isUsersWish(command, repo)) return;
    announced.emplace(repo);
    refuseWhatAStashForgets(repo);
    refuseWhatStopsAnAutostash(repo);
    staged.emplace(repo);
}

}  // namespace qorv::Git
