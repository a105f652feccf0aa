// What a push of a branch would do, as far as the last fetch tells.

#pragma once

#include "git/history/Commit.h"
#include "git/remotes/Upstream.h"
#include "git/status/FileChange.h"

namespace qorv::Git {

struct PushPlan {
    static constexpr int mostCommits = 50, mostIncoming = 5;

    QString branch;                                // the local one
    std::optional<RemoteBranch> target = {};       // none: the branch follows none, and there is not one remote to choose
    bool setsUpstream = false;                     // the branch follows it from now on
    QStringList remotes = {};                      // looked up only without an upstream
    std::optional<QString> seen = {};              // the commit at which the target was last seen; none: it is new
    std::optional<QString> base = {};              // the latest commit of the branch that the remote has; none: they share none

    int outgoing = 0;                              // these counts go on beyond the lists
    QList<Commit> commits = {};                    // newest first
    int incoming = 0;
    QList<Commit> incomingCommits = {};

    // "feature" follows "origin/main", as Git arranges it for a branch that began there. Hardly anybody wants to push that way.
    bool goesToAnothersBranch() const;
    QString targetName() const { return target->remote + '/' + target->branch; }
    QString head() const { return "refs/heads/" + branch; }
};

// Throws when it cannot find out: an empty answer would say that all is pushed. `remote` gets a branch of the same name, whatever the
// local one follows; none: it goes where it has gone so far.
PushPlan pushPlan(const QString& branch, const std::optional<QString>& remote, const Location& repo);

QList<FileChange> changedFiles(const PushPlan& plan, const Location& repo);

}  // namespace qorv::Git
