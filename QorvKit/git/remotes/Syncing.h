// Fetching, pulling and pushing. All of it can be called off but `joinUpstream`, which changes the working tree.

#pragma once

#include "git/Git.h"
#include "git/branches/History.h"
#include "git/remotes/PushTarget.h"
#include "git/rewriting/HeadMove.h"
#include "git/rewriting/MergeWork.h"
#include "platform/files/location.h"

#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

// How both sides are joined. The first asks Git's configuration, the last one needs no commit that both have.
enum class PullStrategy { configured, merge, rebase, mergeStrangers };

namespace Git {

// Everything that a pull has to wait for, so that it can still be called off. False: the remote no longer
// has the branch, and what was known of it is forgotten.
bool fetchUpstream(const QString& branch, const Location& repo);

// Fetches the branches of a remote, and answers with the full name that one of them has here.
QString fetchBranch(const RemoteBranch& place, const Location& repo);
// The same, and lets a local branch follow it from now on.
void followRemoteBranch(const QString& branch, const RemoteBranch& place, const Location& repo);
// Lets the checked-out branch, if it has no commit yet, follow the one of its name on the usual remote. False: there is none.
bool followNamesake(const QString& branch, const Location& repo);

struct Joined {
    std::optional<int> commits;                    // that came in; none: the branch had no commit before
    bool isUndecided = false;                      // nothing is done: the user has to say how to join new commits of both sides
    MergeWork lost = {};                           // if undecided: what a rebase would leave out
    CommitRange dropped = {};                      // … and commits of this branch that the remote one had once, but has dropped
    HeadMove move = {};                            // by which they came, for its undo
    bool operator==(const Joined&) const = default;
};
// Brings into the checked-out branch what was fetched, without asking the remote again. Refuses when HEAD has moved to another
// branch. A conflict throws and leaves the merge or rebase in progress.
Joined joinUpstream(const QString& branch, PullStrategy strategy, bool autostash, const Location& repo);

struct BranchUpdate {
    enum class Kind { updated, upToDate, diverged };
    Kind kind = Kind::upToDate;
    int commits = 0;                               // that an updated branch has gained
    int ahead = 0, behind = 0;                     // of its upstream
    bool operator==(const BranchUpdate&) const = default;
};
// Brings a branch that is not checked out forward to its upstream. One with commits of its own stays as it is.
BranchUpdate updateBranch(const QString& name, const Location& repo);

// A remote may have several addresses for pushes. Some have the commits now, and others do not.
struct PushedInPart {
    QStringList reached, refused;                  // without passwords
    Failure reason;                                // of the first that refused
};

// The `code` of a failure when the branch no longer stands at the commit that the user has agreed to push: nothing was sent.
constexpr int branchHasMoved = -3;

// Never replaces commits of the remote branch. `follows`: the local one follows it from now on. None: all went as told.
std::optional<PushedInPart> push(const QString& branch, const QString& commit, const PushTarget& target, bool follows,
                                 const Location& repo);
bool isRejectedPush(const QString& message);       // the remote has commits that the branch lacks

// Puts a branch in the place of a remote one, provided that both are still where they are expected. Refuses protected branches.
std::optional<PushedInPart> forcePush(const QString& branch, const QString& commit, const PushTarget& target,
                                      const QString& expecting, const Location& repo);
// Gives the remote branch its old commit back, unless it has moved on.
std::optional<PushedInPart> takeForceBack(const QString& branch, const QString& commit, const PushTarget& target,
                                          const QString& expecting, const Location& repo);

}  // namespace Git
}  // namespace qorv
