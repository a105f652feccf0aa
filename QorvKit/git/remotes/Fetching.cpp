#include "git/remotes/Fetching.h"

#include "git/Configuration.h"
#include "git/Git.h"
#include "git/remotes/NetworkPrograms.h"

#include <QSet>

namespace qorv::Git {

namespace {

// Pruning must not reach tags: those made here, and nowhere else, would go.
const QStringList forgettingBranches = {"--prune", "--no-prune-tags"};

bool isYes(const std::optional<QString>& value) {
    static const QSet<QString> no = {"false", "no", "off", "0", ""};
    return !value || !no.contains(value->toLower());
}

QStringList fetchedRemotes(const Location& repo) {
    QStringList names;
    QSet<QString> left;
    for (const ConfigEntry& entry : configEntries("remote", "", repo)) {
        const QString& name = entry.subsection;
        if (entry.variable == "url" && !name.isEmpty() && !names.contains(name)) names.append(name);
        if ((entry.variable == "skipfetchall" || entry.variable == "skipdefaultupdate") && isYes(entry.value)) left.insert(name);
    }
    names.removeIf([&](const QString& name) { return left.contains(name); });
    return names;
}

bool isUnknownOption(const Failure& failure) { return failure.code == 129; }

void fetch(const QString& remote, const QStringList& options, const Location& repo) {
    const auto run = [&](const QStringList& more) { runData(QStringList{"fetch", "--quiet"} + more + options + QStringList{"--", remote}, repo); };
    try {
        run({"--no-write-fetch-head"});
    } catch (const Failure& failure) {
        if (!isUnknownOption(failure)) throw;      // Git before 2.29
        run({});
    }
}

}  // namespace

QList<AwayRemote> fetchAll(const Location& repo) {
    const QStringList remotes = fetchedRemotes(repo);
    QList<AwayRemote> away;
    for (const QString& remote : remotes) {
        try {
            fetch(remote, forgettingBranches, repo);
        } catch (const Failure& problem) {
            if (remotes.size() == 1) throw;
            away.append({remote, problem});
        }
    }
    if (!away.isEmpty() && away.size() == remotes.size()) throw Failure{away.first().problem};
    if (!remotes.isEmpty()) rememberGoingToNetwork(repo);
    return away;
}

void fetchFrom(const QString& remote, const Location& repo) {
    fetch(remote, {}, repo);
    rememberGoingToNetwork(repo);
}

// Its progress shows that a server is still there.
void fetchQuietly(const Location& repo) {
    if (!mayFetchByItself(repo)) return;
    for (const QString& remote : fetchedRemotes(repo)) {
        try {
            runData(QStringList{"fetch", "--progress", "--no-write-fetch-head"} + forgettingBranches + QStringList{"--", remote}, repo, {.startsByItself = true});
        } catch (const Failure& failure) {
            if (isUnknownOption(failure)) return;  // it would disturb others
        }
    }
}

}  // namespace qorv::Git
