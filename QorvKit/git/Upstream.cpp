/*
 * Finds the remote branch that a local one follows, and splits short names such as "origin/main".
 * `trackedUpstream` reads remote and ref from the configuration and drops pairs that would be
 * unfit for a refspec; `upstream` builds on it and leaves out branches that follow a local one.
 */
#include "git/Upstream.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// The configuration is a file that anybody may have written. A colon would make a second target, a star many of them.
bool isSafe(const TrackedRef& tracked) {
    const auto isOdd = [](QChar c) { return c == u':' || c == u'*' || isWhite(c.unicode()); };
    // The prefix also turns away the empty ref of a branch that has no such setting.
    return isRevision(tracked.remote) && tracked.ref.startsWith("refs/heads/") && std::ranges::none_of(tracked.ref, isOdd);
}

}  // namespace

std::optional<TrackedRef> trackedUpstream(const QString& branch, const Location& repo) {
    // Lists the settings of all branches and picks by exact key below, so the name needs no
    // escaping in the pattern. Exit code 1 means that nothing matched.
    const QByteArray output =
        runData({"config", "-z", "--get-regexp", R"(^branch\..*\.(remote|merge)$)"}, repo, {.okStatuses = {0, 1}});
    const QByteArray key = "branch." + pathToBytes(branch);
    TrackedRef found;
    for (const QByteArrayView record : records(output)) {
        // With `-z`, a newline parts key and value: "branch.topic.merge", then "refs/heads/main".
        // A key without a value gives one part and is skipped.
        const auto parts = fields(record, '\n', 2);
        if (parts.size() != 2) continue;
        // The last entry wins if a key occurs repeatedly.
        if (parts[0] == key + ".remote") found.remote = pathFromBytes(parts[1]);
        if (parts[0] == key + ".merge") found.ref = pathFromBytes(parts[1]);
    }
    return isSafe(found) ? std::optional(found) : std::nullopt;
}

std::optional<RemoteBranch> upstream(const QString& branch, const Location& repo) {
    const auto tracked = trackedUpstream(branch, repo);
    if (!tracked || tracked->remote == ".") return {};
    // Cutting is possible because `isSafe` has demanded the prefix.
    return RemoteBranch{tracked->remote, tracked->ref.sliced(qstrlen("refs/heads/"))};
}

std::optional<RemoteBranch> splitRemoteBranch(const QString& shortName, const QStringList& remotes) {
    // Remote names may contain slashes. With "team" and "team/a", "team/a/x" is branch "x" of
    // "team/a".
    QString longest;
    for (const QString& remote : remotes)
        if (remote.size() > longest.size() && shortName.startsWith(remote + '/')) longest = remote;
    const QString branch = shortName.sliced(longest.isEmpty() ? 0 : longest.size() + 1);
    if (longest.isEmpty() || branch.isEmpty()) return {};
    return RemoteBranch{longest, branch};
}

}  // namespace qorv::Git
