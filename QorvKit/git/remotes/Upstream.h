// Which remote branch a local one follows.

#pragma once

#include "platform/files/location.h"

#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::Git {

struct TrackedRef {
    QString remote;                                // "." means this repository
    QString ref;                                   // "refs/heads/main"
    bool operator==(const TrackedRef&) const = default;
};
struct RemoteBranch {
    QString remote, branch;                        // "origin", "main"
    bool operator==(const RemoteBranch&) const = default;
};

// None also when the configured values are such that no command may take them. Only a failure to ask throws.
std::optional<TrackedRef> trackedUpstream(const QString& branch, const Location& repo);
std::optional<RemoteBranch> upstream(const QString& branch, const Location& repo);   // only a branch of another repository

// "refs/remotes/origin/main": where the upstream of a branch stood at the last fetch. It may be gone.
std::optional<QString> trackingRef(const QString& branch, const Location& repo);

// The same for any branch of a remote, by the rules of `remote.*.fetch`. None: it is not fetched.
std::optional<QString> trackingRef(const RemoteBranch& place, const Location& repo);

// A clone that was made with `--depth` or `--single-branch` fetches one branch only; from now on this one, too.
void fetchAlso(const RemoteBranch& place, const Location& repo);

// "origin/feature/x" in its two halves. Both may hold slashes.
std::optional<RemoteBranch> splitRemoteBranch(const QString& shortName, const QStringList& remotes);

}  // namespace qorv::Git
