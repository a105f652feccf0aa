#include "git/remotes/PushAddresses.h"

#include "platform/tasks/quietly.h"

#include <map>
#include <mutex>

namespace qorv::Git {

QStringList pushAddresses(const QString& remote, const Location& repo) {
    const QString addresses = quietly([&] { return run({"remote", "get-url", "--push", "--all", "--", remote}, repo); });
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
    std::map<QString, UnfinishedPush> all;
};
Unfinished& unfinished() {
    static Unfinished& one = *new Unfinished;      // workers may outlive the program's end
    return one;
}

QString keyOf(const PushTarget& target, const Location& repo) {
    return QStringList{repo.projectKey(), target.remote, target.ref}.join('\n');
}

}  // namespace

void begin(const UnfinishedPush& push, const PushTarget& target, const Location& repo) {
    const std::scoped_lock alone(unfinished().lock);
    unfinished().all.try_emplace(keyOf(target, repo), push).first->second.commit = push.commit;
}

void finishPush(const PushTarget& target, const Location& repo) {
    const std::scoped_lock alone(unfinished().lock);
    unfinished().all.erase(keyOf(target, repo));
}

std::optional<UnfinishedPush> unfinishedPush(const PushTarget& target, const Location& repo) {
    const std::scoped_lock alone(unfinished().lock);
    const auto found = unfinished().all.find(keyOf(target, repo));
    return found == unfinished().all.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace qorv::Git
