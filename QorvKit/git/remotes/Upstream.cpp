#include "git/remotes/Upstream.h"

#include "git/Configuration.h"
#include "git/Git.h"
#include "git/remotes/Remotes.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// The configuration is a file that anybody may have written. A colon would make a second target, a star many of them.
bool isSafe(const TrackedRef& tracked) {
    const auto isOdd = [](QChar c) { return c == u':' || c == u'*' || isWhite(c.unicode()); };
    return isRevision(tracked.remote) && tracked.ref.startsWith("refs/heads/") && std::ranges::none_of(tracked.ref, isOdd);
}

}  // namespace

std::optional<TrackedRef> trackedUpstream(const QString& branch, const Location& repo) {
    TrackedRef found;
    for (const ConfigEntry& entry : configEntries("branch", "", repo)) {
        if (entry.subsection != branch || !entry.value) continue;
        if (entry.variable == "remote") found.remote = *entry.value;
        if (entry.variable == "merge") found.ref = *entry.value;
    }
    return isSafe(found) ? std::optional(found) : std::nullopt;
}

std::optional<RemoteBranch> upstream(const QString& branch, const Location& repo) {
    const auto tracked = trackedUpstream(branch, repo);
    if (!tracked || tracked->remote == ".") return {};
    return RemoteBranch{tracked->remote, tracked->ref.sliced(qstrlen("refs/heads/"))};
}

std::optional<QString> trackingRef(const QString& branch, const Location& repo) {
    QByteArray answer = runData({"for-each-ref", "--format=%(upstream)", "refs/heads/" + branch}, repo);
    // A branch without commits is in no list.
    if (answer.isEmpty()) answer = quietly([&] { return runData({"rev-parse", "--symbolic-full-name", "@{upstream}"}, repo); });
    const QString ref = dropLineEnd(pathFromBytes(answer));
    return ref.isEmpty() ? std::nullopt : std::optional(ref);
}

// What stands for the star of a pattern; empty for a pattern without one that is the name itself.
static std::optional<QString> starOf(const QString& pattern, const QString& name) {
    const qsizetype star = pattern.indexOf('*');
    if (star < 0) return pattern == name ? std::optional<QString>("") : std::nullopt;
    const QString before = pattern.first(star), after = pattern.sliced(star + 1);
    if (name.size() < pattern.size() - 1 || !name.startsWith(before) || !name.endsWith(after)) return {};
    return name.sliced(star, name.size() - pattern.size() + 1);
}

std::optional<QString> trackingRef(const RemoteBranch& place, const Location& repo) {
    const QString name = "refs/heads/" + place.branch;
    std::optional<QString> found;
    for (const ConfigEntry& entry : configEntries("remote", "", repo)) {
        if (entry.subsection != place.remote || entry.variable != "fetch" || !entry.value) continue;
        if (entry.value->startsWith('^') && starOf(entry.value->sliced(1), name)) return {};
        const QString rule = entry.value->startsWith('+') ? entry.value->sliced(1) : *entry.value;
        const QString target = rule.section(':', 1);
        if (const auto star = starOf(rule.section(':', 0, 0), name); star && !found && !target.isEmpty())
            found = QString(target).replace('*', *star);
    }
    return found;
}

void fetchAlso(const RemoteBranch& place, const Location& repo) {
    if (trackingRef(place, repo)) return;
    const QStringList remotes = remoteNames(repo);
    if (!remotes.contains(place.remote)) return;             // an address
    // Once the branch is deleted there, every fetch would fail for a rule without a star. With this one
    // hardly another branch comes along.
    const QString pattern = place.branch.chopped(1) + '*' + place.branch.last(1);
    const QString rule = fill("+refs/heads/%1:refs/remotes/%2/%1", pattern, place.remote);
    runData({"config", "--local", "--add", "--", fill("remote.%1.fetch", place.remote), rule}, repo);
}

std::optional<RemoteBranch> splitRemoteBranch(const QString& shortName, const QStringList& remotes) {
    QString longest;
    for (const QString& remote : remotes)
        if (remote.size() > longest.size() && shortName.startsWith(remote + '/')) longest = remote;
    const QString branch = shortName.sliced(longest.isEmpty() ? 0 : longest.size() + 1);
    if (longest.isEmpty() || branch.isEmpty()) return {};
    return RemoteBranch{longest, branch};
}

}  // namespace qorv::Git
