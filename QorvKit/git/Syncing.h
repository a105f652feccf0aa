// Fetching, pulling and pushing. All of it can be called off but `pull`, which changes the working tree.

#pragma once

#include "git/Commit.h"
#include "platform/files/location.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

enum class PullStrategy { configured, merge, rebase };       // how both sides are joined; the first asks Git's configuration

namespace Git {

void fetchAll(const Location& repo);               // from all remotes; forgets branches that are gone there

// Everything that a pull has to wait for, so that it can still be called off.
void fetchUpstream(const QString& branch, const Location& repo);
void pull(PullStrategy strategy, bool autostash, const Location& repo);              // into the checked-out branch

struct BranchUpdate {
    enum class Kind { updated, upToDate, diverged };
    Kind kind = Kind::upToDate;
    int commits = 0;                               // that an updated branch has gained
    int ahead = 0, behind = 0;                     // of its upstream
    bool operator==(const BranchUpdate&) const = default;
};
// Brings a branch that is not checked out forward to its upstream. One with commits of its own stays as it is.
BranchUpdate updateBranch(const QString& name, const Location& repo);

// What a push would send, newest first: from the checked-out branch to its upstream, else to a remote. Without either, all.
// A failure counts as "nothing"; whoever tells the user so calls the twin that throws.
QList<Commit> outgoingCommits(const std::optional<QString>& upstream, const std::optional<QString>& remote, int limit,
                              const Location& repo);
QList<Commit> outgoingCommitsOrThrow(const std::optional<QString>& upstream, const std::optional<QString>& remote, int limit,
                                     const Location& repo);

// Never replaces commits of the remote branch.
void push(const QString& localBranch, const QString& remote, const QString& remoteBranch, bool setUpstream, const Location& repo);
bool isRejectedPush(const QString& message);       // the remote has commits that the branch lacks

// Replaces the upstream of a branch, provided it is still at the expected commit. Refuses protected branches.
void forcePush(const QString& branch, const QString& expecting, const Location& repo);

}  // namespace Git
}  // namespace qorv
