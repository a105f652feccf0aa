#include "git/remotes/Fetching.h"

#include "git/Configuration.h"
#include "git/Fields.h"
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

struct FetchedRemote {
    QString name;
    QStringList shown = {};                        // its rules that write below refs/remotes/, where it is merely shown
    // Others write onto what is the user's own: a clone made with `--mirror` has the user's branches, tags and
    // stashes where those of the server go.
    bool isMirror = false;
};

bool isYes(const std::optional<QString>& value) {
    static const QSet<QString> no = {"false", "no", "off", "0", ""};
    return !value || !no.contains(value->toLower());
}

FetchedRemote remoteIn(const QList<ConfigEntry>& settings, const QString& name) {
    FetchedRemote remote{name};
    QStringList exceptions;
    for (const ConfigEntry& entry : settings) {
        if (entry.subsection != name || entry.variable != "fetch" || !entry.value) continue;
        const QString target = entry.value->section(':', 1);
        if (entry.value->startsWith('^')) exceptions.append(*entry.value);
        else if (target.startsWith("refs/remotes/")) remote.shown.append(*entry.value);
        else if (!target.isEmpty()) remote.isMirror = true;
    }
    if (!remote.shown.isEmpty()) remote.shown += exceptions;
    return remote;
}

QList<FetchedRemote> fetchedRemotes(const Location& repo) {
    const QList<ConfigEntry> settings = configEntries("remote", "", repo);
    QStringList names;
    QSet<QString> left;
    for (const ConfigEntry& entry : settings) {
        const QString& name = entry.subsection;
        if (entry.variable == "url" && !name.isEmpty() && !names.contains(name)) names.append(name);
        if ((entry.variable == "skipfetchall" || entry.variable == "skipdefaultupdate") && isYes(entry.value)) left.insert(name);
    }
    QList<FetchedRemote> remotes;
    for (const QString& name : names)
        if (!left.contains(name)) remotes.append(remoteIn(settings, name));
    return remotes;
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

// Where `forgetting` says nothing, Git forgets branches as the user has set it up.
void fetch(const FetchedRemote& remote, const QStringList& forgetting, const Location& repo, const RunOptions& how = {}) {
    const QStringList options = remote.isMirror ? QStringList("--no-prune") : forgetting;
    // With `--quiet` Git would not say which refs it has refused.
    const auto run = [&](const QStringList& more) {
        runData(QStringList("fetch") + more + options + QStringList{"--", remote.name}, repo, how);
    };
    try {
        run({"--no-write-fetch-head"});
    } catch (const Failure& failure) {
        // "topic" has made room for "topic/one".
        const bool isInTheWay = options.isEmpty() && says(failure, Said::refInTheWay);
        if (isInTheWay) fetch(remote, forgettingBranches, repo, how);
        else if (isUnknownOption(failure)) run({});          // Git before 2.29
        else if (!hasOnlyKeptTags(failure)) throw;
    }
}

FetchedRemote remoteNamed(const QString& name, const Location& repo) {
    return remoteIn(configEntries("remote", "", repo), name);
}

// ---------------------------------------------------------------------------------------------------- By itself

bool entersSubmodules(const Location& repo) {
    const auto forbids = [](const ConfigEntry& entry) { return entry.variable == "recursesubmodules" && !isYes(entry.value); };
    return std::ranges::none_of(configEntries("fetch", "", repo), forbids);
}

// Those that stand at another commit in what was fetched since.
QStringList movedSince(const QStringList& before, const QStringList& submodules, const Location& repo) {
    QByteArray known;
    for (const QString& commit : before) known += '^' + commit.toLatin1() + '\n';
    const QStringList command = {literalPathspecs, "log", "-z", "-m", "--format=", "--name-only", "--no-renames",
                                 "--ignore-submodules=none", "--remotes", "--stdin", "--"};
    QStringList moved = namesIn(runData(command + submodules, repo, {.input = known, .startsByItself = true}));
    moved.removeDuplicates();
    return moved;
}

// Only what merely shows a remote. Its progress shows that a server is still there.
void fetchShown(const Location& repo) {
    // Git would also go into submodules that aren't checked out: an unpacked folder may have some whose
    // settings nobody has looked at.
    const QStringList submodules = checkedOutSubmodules(repo);
    const QStringList command = {"fetch", "--progress", "--no-write-fetch-head", "--no-recurse-submodules", "--refmap="};
    const auto commits = [&] { return namesIn(runData({"for-each-ref", "--format=%(objectname)", "refs/remotes"}, repo), '\n'); };
    const QStringList before = submodules.isEmpty() ? QStringList() : commits();
    for (const FetchedRemote& remote : fetchedRemotes(repo)) {
        if (remote.shown.isEmpty()) continue;
        try {
            runData(command + forgettingBranches + QStringList{"--", remote.name} + remote.shown, repo, {.startsByItself = true});
        } catch (const Failure& failure) {
            if (isUnknownOption(failure)) return;  // it would disturb others
        }
    }
    if (submodules.isEmpty() || !entersSubmodules(repo)) return;
    for (const QString& path : movedSince(before, submodules, repo)) fetchShown(repo.child(path));
}

}  // namespace

QList<AwayRemote> fetchAll(const Location& repo) {
    const QList<FetchedRemote> remotes = fetchedRemotes(repo);
    QList<AwayRemote> away;
    for (const FetchedRemote& remote : remotes) {
        try {
            fetch(remote, forgettingBranches, repo);
        } catch (const Failure& problem) {
            if (remotes.size() == 1) throw;
            away.append({remote.name, problem});
        }
    }
    if (!away.isEmpty() && away.size() == remotes.size()) throw Failure{away.first().problem};
    if (!remotes.isEmpty()) rememberGoingToNetwork(repo);
    return away;
}

void fetchFrom(const QString& remote, const Location& repo) {
    fetch(remoteNamed(remote, repo), {}, repo);
    rememberGoingToNetwork(repo);
}

// Where a branch is missing, Git keeps silent about it, unless it is asked for by name.
bool fetchWith(const QString& ref, const QString& remote, const Location& repo) {
    try {
        fetch(remoteNamed(remote, repo), {}, repo, {.settings = {{fill("remote.%1.fetch", remote), ref}}});
    } catch (const Failure& failure) {
        if (!says(failure, Said::refMissingThere)) throw;
        return false;
    }
    rememberGoingToNetwork(repo);
    return true;
}

void fetchQuietly(const Location& repo) {
    if (mayFetchByItself(repo)) fetchShown(repo);
}

}  // namespace qorv::Git
