#include "git/remotes/Fetching.h"

#include "git/Configuration.h"
#include "git/Git.h"
#include "git/Said.h"
#include "git/remotes/NetworkPrograms.h"
#include "platform/text/text.h"

#include <QSet>

#include <algorithm>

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

// Where `remote.*.tagOpt` asks for all tags, Git ends with a failure for each that was moved there. It
// stays as it is here, and all else has come.
bool hasOnlyKeptTags(const Failure& failure) {
    const QStringList lines = failure.text.split('\n');
    const auto isKeptTag = [](const QString& line) { return says(line, Said::tagKept); };
    const auto isProblem = [&](const QString& line) {
        return !isKeptTag(line) && (line.contains("! [") || line.startsWith("error:") || line.startsWith("fatal:"));
    };
    return std::ranges::any_of(lines, isKeptTag) && std::ranges::none_of(lines, isProblem);
}

void fetch(const QString& remote, const QStringList& options, const Location& repo, const RunOptions& how = {}) {
    // With `--quiet` Git would not say which refs it has refused.
    const auto run = [&](const QStringList& more) {
        runData(QStringList("fetch") + more + options + QStringList{"--", remote}, repo, how);
    };
    try {
        run({"--no-write-fetch-head"});
    } catch (const Failure& failure) {
        // "topic" has made room for "topic/one".
        const bool isInTheWay = options != forgettingBranches && says(failure.text, Said::refInTheWay);
        if (isInTheWay) fetch(remote, forgettingBranches, repo, how);
        else if (isUnknownOption(failure)) run({});          // Git before 2.29
        else if (!hasOnlyKeptTags(failure)) throw;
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

// Where a branch is missing, Git keeps silent about it, unless it is asked for by name.
bool fetchWith(const QString& ref, const QString& remote, const Location& repo) {
    try {
        fetch(remote, {}, repo, {.settings = {{fill("remote.%1.fetch", remote), ref}}});
    } catch (const Failure& failure) {
        if (!says(failure.text, Said::refMissingThere)) throw;
        return false;
    }
    rememberGoingToNetwork(repo);
    return true;
}

// Its progress shows that a server is still there.
void fetchQuietly(const Location& repo) {
    if (!mayFetchByItself(repo)) return;
    for (const QString& remote : fetchedRemotes(repo)) {
        try {
            runData(QStringList{"fetch", "--progress", "--no-write-fetch-head"} + forgettingBranches + QStringList{"--", remote},
                    repo, {.startsByItself = true});
        } catch (const Failure& failure) {
            if (isUnknownOption(failure)) return;  // it would disturb others
        }
    }
}

}  // namespace qorv::Git
