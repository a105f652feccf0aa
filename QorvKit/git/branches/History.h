// What the operations on branches and commits ask before they change anything.

#pragma once

#include "git/history/Commit.h"
#include "platform/files/location.h"

#include <QList>
#include <QStringList>

#include <optional>

namespace qorv::Git {

QString headCommit(const Location& repo);          // throws when there is no commit yet
QStringList withParents(const QString& revision, const Location& repo);   // its hash, then those of its parents

// A failure counts as "none" or "no".
std::optional<QString> currentBranch(const Location& repo);                          // none: HEAD is detached
bool isAncestor(const QString& commit, const QString& of, const Location& repo);     // a commit is its own ancestor
bool isPushed(const QString& commit, const Location& repo);                          // on any remote, as the last fetch tells
bool isShallow(const Location& repo);                                                // it lacks the older commits

// A range is a list of revisions and of "--not", "--merges", "--remotes=origin" and their like. A bad one throws.
QList<Commit> log(const QStringList& range, int maxCount, const Location& repo);
int countCommits(const QStringList& range, const Location& repo);

struct CommitRange {
    QList<Commit> commits;                         // the first ones
    int count = 0;                                 // of all
    bool operator==(const CommitRange&) const = default;
};
CommitRange beginning(const QStringList& range, int maxCount, const Location& repo);
CommitRange onNoBranch(const QString& commit, const Location& repo);     // nor below a tag: without HEAD they would be lost

}  // namespace qorv::Git
