// Renaming and deleting branches, here and on remotes. The checked-out branch stays the same one.

#pragma once

#include "git/Configuration.h"
#include "git/remotes/Upstream.h"
#include "git/rewriting/SpareCommits.h"
#include "platform/files/location.h"

#include <QSet>
#include <QString>

#include <optional>

namespace qorv::Git {

// "main", "master" and the common branch of a remote are never force-pushed and never deleted there.
bool isProtected(const RemoteBranch& place, const Location& repo);
bool hasProtectedName(const QString& branch);                // all that is known without asking

// The problem with a name that the user types; none: fine.
std::optional<QString> validateBranchName(const QString& name, const QSet<QString>& existing);

void renameBranch(const QString& from, const QString& to, const Location& repo);

// With all that Git forgets along with it: upstream, description and the like.
struct DeletedBranch {
    QString name, tip;
    QList<ConfigEntry> settings = {};
    SpareCommits spare = {};                       // of the commits that are nowhere else
};
DeletedBranch deleteBranch(const QString& name, bool force, const Location& repo);   // unless forced, only when it is merged
void restoreBranch(const DeletedBranch& branch, const Location& repo);               // refuses when the name is taken again

// Refuses when the branch is no longer at the commit that the user has seen.
void deleteRemoteBranch(const QString& branch, const QString& remote, const QString& seenCommit, const Location& repo);
void restoreRemoteBranch(const QString& branch, const QString& remote, const QString& at, const Location& repo);

}  // namespace qorv::Git
