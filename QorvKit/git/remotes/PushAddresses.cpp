/*
 * Asks Git for a remote's push addresses and servers for their refs, and keeps a record of pushes
 * that may not have reached every address. A record is made by `begin`, read by `unfinishedPush`,
 * and dropped by `finishPush` or once `pushesMissedInPart` finds that the addresses agree. The
 * records lie in one JSON object behind a mutex, and each change to it goes to `keep`.
 */
#include "git/remotes/PushAddresses.h"

#include "git/Revisions.h"
#include "git/remotes/NetworkPrograms.h"
#include "platform/tasks/quietly.h"

#include <QSet>

#include <mutex>

namespace qorv::Git {

QStringList pushAddresses(const QString& remote, const Location& repo) {
    const QString addresses = quietly([&] { return run({"remote", "get-url", "--push", "--all", "--", remote}, repo); });
    // With no answer the remote's name stands in for its address; `git ls-remote` takes either.
    return addresses.isEmpty() ? QStringList(remote) : addresses.split('\n', Qt::SkipEmptyParts);
}

QMap<QString, QString> refsAt(const QString& address, const QStringList& names, const Location& repo, const RunOptions& options) {
    QMap<QString, QString> found;
    for (const QString& line : run(QStringList{"ls-remote", "--", address} + names, repo, options).split('\n')) {
        const QString name = line.section('\t', 1);
        if (names.contains(name)) found[name] = line.section('\t', 0, 0);       // Git looks for names that end so
    }
    return found;
}

// ---------------------------------------------------------------------------------------------------- Unfinished pushes

namespace {

struct Unfinished {
    std::mutex lock;
    QJsonObject all;
    std::function<void(const QJsonObject&)> keep;

    // `keep` runs with the lock held, so it gets the states in the order in which they arose. It
    // must not call back into these functions: the mutex is not recursive.
    void change(const std::function<void(QJsonObject&)>& how) {
        const std::scoped_lock alone(lock);
        const QJsonObject before = all;
        how(all);
        if (keep && all != before) keep(all);
    }
    QJsonObject now() {
        const std::scoped_lock alone(lock);
        return all;
    }
};
Unfinished& unfinished() {
    static Unfinished& one = *new Unfinished;      // workers may outlive the program's end
    return one;
}

// The order matters, as `pushesMissedInPart` splits the key again: project, remote, ref.
QString keyOf(const PushTarget& target, const Location& repo) {
    return QStringList{repo.projectKey(), target.remote, target.ref}.join('\n');
}

UnfinishedPush pushIn(const QJsonValue& kept) {
    const QJsonValue before = kept["before"];
    return {.branch = kept["branch"].toString(),
            .before = before.isString() ? std::optional(before.toString()) : std::nullopt,
            .commit = kept["commit"].toString()};
}

// An address that lacks the ref adds an empty string. So {"a1", ""} fails by its size, and {""},
// where none has it, by the second test. Which commit they agree on is not compared.
bool isSameEverywhere(const PushTarget& target, const Location& repo) {
    QSet<QString> commits;
    for (const QString& address : pushAddresses(target.remote, repo))
        commits.insert(quietly([&] { return refsAt(address, {target.ref}, repo, {.startsByItself = true}); }).value(target.ref));
    return commits.size() == 1 && !commits.contains(QString());
}

}  // namespace

void begin(const UnfinishedPush& push, const PushTarget& target, const Location& repo) {
    unfinished().change([&](QJsonObject& all) {
        const QString key = keyOf(target, repo);
        QJsonObject kept = all[key].toObject();
        // Only the first record sets `before`. If a push from A to B is unfinished and one from B
        // to C follows, the record says A and C, since some address may still be at A. A first
        // record without `before` stays without it, too.
        if (kept.isEmpty() && push.before) kept["before"] = *push.before;
        kept["branch"] = push.branch;
        kept["commit"] = push.commit;
        all[key] = kept;
    });
}

void finishPush(const PushTarget& target, const Location& repo) {
    unfinished().change([&](QJsonObject& all) { all.remove(keyOf(target, repo)); });
}

std::optional<UnfinishedPush> unfinishedPush(const PushTarget& target, const Location& repo) {
    const QJsonValue kept = unfinished().now()[keyOf(target, repo)];
    return kept.isObject() ? std::optional(pushIn(kept)) : std::nullopt;
}

QList<std::pair<PushTarget, UnfinishedPush>> pushesMissedInPart(const Location& repo) {
    QList<std::pair<PushTarget, UnfinishedPush>> found;
    // A copy, so `finishPush` can remove records during the loop, and no lock is held while Git
    // and the servers are asked.
    const QJsonObject all = unfinished().now();
    for (auto one = all.begin(); one != all.end(); ++one) {
        const QStringList names = one.key().split('\n');
        const PushTarget target{names.value(1), names.value(2)};
        if (names.first() != repo.projectKey() || !target.isBranch()) continue;
        const UnfinishedPush push = pushIn(one.value());
        const auto tracking = trackingRef(RemoteBranch{target.remote, target.branch()}, repo);
        // Only where the tracking ref stands at the pushed commit does Git take the push for
        // finished. Others are passed over, and their records stay.
        if (!tracking || resolveCommit(*tracking, repo) != push.commit) continue;
        // Consent comes first, before any server is asked. Without it the push is reported
        // unchecked.
        if (mayFetchByItself(repo) && isSameEverywhere(target, repo)) finishPush(target, repo);
        else found.append({target, push});
    }
    return found;
}

void setUnfinishedPushes(const QJsonObject& known, std::function<void(const QJsonObject&)> keep) {
    const std::scoped_lock alone(unfinished().lock);
    unfinished().all = known;
    unfinished().keep = std::move(keep);
}

}  // namespace qorv::Git
