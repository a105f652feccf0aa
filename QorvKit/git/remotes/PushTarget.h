// Where a push takes a branch. Git decides that by `push.default`, `remote.pushDefault`, `branch.*.pushRemote` and the rules of
// `remote.*.push`, so Git is asked, and nothing here knows them.

#pragma once

#include "git/remotes/Upstream.h"
#include "platform/files/location.h"

#include <QString>

#include <optional>

namespace qorv::Git {

struct PushTarget {
    QString remote;                                // its name, or an address
    QString ref;                                   // "refs/heads/main", "refs/for/main"

    bool isBranch() const { return ref.startsWith("refs/heads/"); }
    QString branch() const { return isBranch() ? ref.sliced(qstrlen("refs/heads/")) : ref; }
    QString name() const;                          // "origin/main", "refs/for/main on origin"
    bool operator==(const PushTarget&) const = default;

    static PushTarget ofBranch(const RemoteBranch& place) { return {place.remote, "refs/heads/" + place.branch}; }
};

// The remote that the configuration names for pushes of the branch that is checked out.
std::optional<QString> configuredPushRemote(const QString& branch, const Location& repo);
// The same for any branch, once it is checked out.
std::optional<QString> usualRemote(const QString& branch, const Location& repo);
// The first one on a host, as part of a script.
QString questionForPushRemote(const Location& repo);
std::optional<QString> pushRemoteIn(QByteArrayView answer);

// What `git push` would do there with the branch checked out, found out without the network. None: Git
// names no place, or leaves the branch out.
std::optional<PushTarget> usualTarget(const QString& branch, const QString& remote, const Location& repo);

}  // namespace qorv::Git
