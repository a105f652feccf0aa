// What a push of a branch would do, as far as the last fetch tells.

#pragma once

#include "git/history/Commit.h"
#include "git/remotes/PushTarget.h"
#include "git/remotes/Remotes.h"
#include "git/status/FileChange.h"

namespace qorv::Git {

struct PushPlan {
    static constexpr int mostCommits = 50, mostIncoming = 5;

    QString branch;                                // the local one
    QString commit = {};                           // at which it stood: a push sends nothing else
    std::optional<PushTarget> target = {};         // none: there are several remotes or none, and nobody has said which to take
    bool isUsual = false;                          // `git push` goes there, too; else nothing is sent without a question
    QList<GitRemote> remotes = {};
    std::optional<QString> follows = {};           // "upstream/main": what the branch goes on following; none: the target
    bool isUpstream = false;                       // the target is what the branch follows
    // "topic" follows "origin/develop", where it began, and Git would not push it there without being
    // told. The target is a branch of its own name.
    std::optional<PushTarget> whereItBegan = {};
    bool canForce = false;
    bool needsFetch = false;                       // nobody has ever fetched what the branch follows; `fetchUpstream` does

    std::optional<QString> seen = {};              // the commit at which the target was last seen; none: it is new
    std::optional<QString> base = {};              // the latest commit of the branch that the remote has; none: they share none

    int outgoing = 0;                              // these counts go on beyond the lists
    QList<Commit> commits = {};                    // newest first
    int incoming = 0;
    QList<Commit> incomingCommits = {};

    bool isNew() const { return !seen && target->isBranch(); }
    bool setsUpstream() const { return !follows && target->isBranch(); }
    QString targetName() const { return target->name(); }
    QString head() const { return "refs/heads/" + branch; }
};

// Where the user wants to push, when it was asked.
struct PushWish {
    std::optional<QString> remote = {};            // where Git's own rules lead there
    std::optional<PushTarget> target = {};
    bool follows = false;                          // the branch follows the target from now on, whatever it has followed before
};

// Throws when it cannot find out: an empty answer would say that all is pushed.
PushPlan pushPlan(const QString& branch, const PushWish& wish, const Location& repo);

QList<FileChange> changedFiles(const PushPlan& plan, const Location& repo);

}  // namespace qorv::Git
