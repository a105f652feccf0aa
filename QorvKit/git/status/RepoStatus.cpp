/*
 * Turns what `git status --porcelain=v2` prints into a `RepoStatus`, for a repository here or on a
 * host. `status` runs the command, and `parseStatus` reads the headers first and then one change
 * per record. Afterwards come the answers that this output lacks: the operation in progress, the
 * count against a fork, submodules left behind, and the staged and unstaged halves. The previous
 * status is passed in as `last`: here, when Git prints the same bytes, its lists are used again.
 * That shortcut needs `output` to stay 0 whenever further commands had a say.
 */
#include "git/status/RepoStatus.h"

#include "git/Command.h"
#include "git/Fields.h"
#include "git/history/Log.h"
#include "git/remotes/NetworkPrograms.h"
#include "git/remotes/PushTarget.h"
#include "git/remotes/Remotes.h"
#include "git/status/Submodules.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

#include <algorithm>

namespace qorv {

int RepoStatus::conflictCount() const {
    return int(std::ranges::count(changes, FileChange::Kind::conflicted, &FileChange::kind));
}

namespace Git {

namespace {

using Kind = FileChange::Kind;

// The order of the tests decides for mixed letters: "AD" and "RD" are deleted, "RM" is renamed,
// "MM" is modified. A copy comes out as modified here, and so does a rename in the second place;
// `readTracked` corrects both.
Kind kindOfLetters(char index, char worktree) {
    if (index == 'U' || worktree == 'U') return Kind::conflicted;
    if (index == 'D' || worktree == 'D') return Kind::deleted;
    if (index == 'A' || worktree == 'A') return Kind::added;  // "A" in the second place: only announced (`--intent-to-add`)
    return index == 'R' ? Kind::renamed : Kind::modified;
}

// Porcelain v2 writes "." for an unchanged side. The code further down, such as `splitChanges` and
// `isUnedited`, compares with a space.
QChar shownLetter(char letter) { return letter == '.' ? u' ' : QChar(letter); }

// The limit of three keeps the value whole, spaces included: "# branch.ab +2 -1" gives the value
// "+2 -1", which is then split into ahead 2 and behind 1. Keys that aren't known are passed over,
// and a header that is missing leaves its field as it was.
void readHeader(QByteArrayView record, RepoStatus& status) {
    const auto parts = fields(record, ' ', 3);
    if (parts.size() < 3) return;
    const QByteArrayView key = parts[1], value = parts[2];
    if (key == "branch.oid") {
        status.isInitial = value == "(initial)";
        if (!status.isInitial) status.headOID = decode(value);
    } else if (key == "branch.head") {
        // A detached HEAD leaves `branch` empty, which later keeps `countAgainstFork` from looking
        // for a place to push to.
        if (value != "(detached)") status.branch = pathFromBytes(value);
    } else if (key == "branch.upstream") {
        status.upstream = pathFromBytes(value);
    } else if (key == "branch.ab") {
        for (const QByteArrayView count : records(value, ' ')) {
            if (count.startsWith('+')) status.ahead = count.sliced(1).toInt();
            if (count.startsWith('-')) status.behind = count.sliced(1).toInt();
        }
    }
}

// Reads the lines that begin with "#", and returns the rest.
QByteArrayView readHeaders(QByteArrayView porcelain, RepoStatus& status) {
    // Each turn cuts off one record at its NUL. When nothing follows, the empty view ends the
    // loop.
    while (porcelain.startsWith('#')) {
        const auto parts = fields(porcelain, '\0', 2);
        readHeader(parts.front(), status);
        porcelain = parts.size() == 2 ? parts.back() : QByteArrayView();
    }
    return porcelain;
}

// "1 XY sub mH mI mW hH hI path", and "2 XY sub mH mI mW hH hI Xscore path" whose old path is the next record.
std::optional<FileChange> readTracked(QByteArrayView record, QByteArrayView oldPath) {
    // Splitting stops at the path, so that one with spaces stays in one piece. A record with fewer
    // fields, or without exactly two state letters, is dropped instead of being read at wrong
    // positions.
    const size_t count = record.startsWith('2') ? 10 : 9;
    const auto parts = fields(record, ' ', count);
    if (parts.size() != count || parts[1].size() != 2) return {};
    const char index = parts[1][0], worktree = parts[1][1];
    FileChange change{.path = pathFromBytes(parts.back()),
                      .kind = kindOfLetters(index, worktree),
                      .isSubmodule = parts[2].startsWith('S'),
                      .isOnlyInside = parts[2].startsWith("S.") && index == '.',
                      .indexState = shownLetter(index),
                      .worktreeState = shownLetter(worktree),
                      .indexHash = decode(parts[7])};
    if (count == 9) return change;
    // The score field, such as "R100" or "C75", tells a rename from a copy. A copy leaves its
    // source alone, so it counts as an added file and the old path is not kept.
    if (parts[8].startsWith('C')) {
        change.kind = Kind::added;
    } else {
        if (!oldPath.isNull()) change.oldPath = pathFromBytes(oldPath);
        // Reached by a rename in the worktree, ".R", for which `kindOfLetters` looks only at the
        // first letter. "RD" stays deleted, but keeps its old path.
        if (change.kind == Kind::modified) change.kind = Kind::renamed;
    }
    return change;
}

// "u XY sub m1 m2 m3 mW h1 h2 h3 path". The letters are not passed to `kindOfLetters`, since
// conflicts such as "AA" or "DD" contain no "U" and would pass for added or deleted.
std::optional<FileChange> readConflict(QByteArrayView record) {
    const auto parts = fields(record, ' ', 11);
    if (parts.size() != 11) return {};
    return FileChange{.path = pathFromBytes(parts.back()), .kind = Kind::conflicted, .indexState = u'U', .worktreeState = u'U'};
}

// The record must have at least one byte. Unknown types give nothing, and so does a "? " without a
// path behind it.
std::optional<FileChange> readChange(QByteArrayView record, QByteArrayView oldPath) {
    switch (record[0]) {
        case '1':
        case '2': return readTracked(record, oldPath);
        case 'u': return readConflict(record);
        case '?': break;
        default: return {};
    }
    if (record.size() < 3) return {};
    return FileChange{
        .path = pathFromBytes(record.sliced(2)), .kind = Kind::untracked, .indexState = u'?', .worktreeState = u'?'};
}

// Files that are merely modified are left out, so editing one keeps the number, while a new
// untracked file or another commit at HEAD changes it. Each hash is the seed of the next, so the
// order of the list counts too; it has been sorted by path before.
size_t filesOf(const RepoStatus& status) {
    size_t files = qHash(status.headOID.value_or(QString()));
    for (const FileChange& change : status.changes)
        if (change.kind != Kind::modified) files = qHashMulti(files, int(change.kind), change.path);
    return files;
}

// Git counts the commits that the upstream lacks. If somebody pushes to another place, such as a fork, these would never get
// fewer, so they are counted against that.
void countAgainstFork(RepoStatus& status, const std::optional<QString>& configured, const Location& repo) {
    if (!status.branch || !status.upstream || status.ahead == 0) return;
    // A branch that follows another local one has no remote of its own.
    const auto remote = configured.or_else([&] { return defaultRemote(remoteNames(repo)); });
    // If the upstream is on the remote that gets the pushes, Git's number is right already. The
    // slash keeps a remote "origin" from matching "origin2/main".
    if (!remote || status.upstream->startsWith(*remote + '/')) return;
    status.pushedTo = PushTarget{*remote, "refs/heads/" + *status.branch}.name();
    // Without an answer nothing has been pushed there yet, and Git's number is right.
    if (const auto counts = quietly([&] { return aheadBehind("HEAD", "refs/remotes/" + *remote + '/' + *status.branch, repo); }))
        status.ahead = counts->first;
}

void setUnderway(const Underway& now, RepoStatus& status) {
    status.operation = now.operation;
    status.isPaused = now.isPaused;
}

// The status of a host, with everything else that is needed, in one exchange.
RepoStatus statusOnHost(const QStringList& command, const Location& repo) {
    const QString operation = "cd -- \"$(" + hostCommand({"rev-parse", "--absolute-git-dir"}, repo) + ")\" && { " +
                              scriptForUnderway() + "; }";
    // The exit status has to be kept at once, as the questions below overwrite `$?`. The script
    // ends with it, so a question that fails does not make the whole reply a failure.
    QString script = hostCommand(command, repo) + "\n__qv_s=$?";
    // This order is undone by `takeLast` below. The errors of the questions are thrown away, so
    // that they don't mix with those of `status`.
    for (const QString& question : {questionForHost(repo), questionForPushRemote(repo), operation})
        script += "\nprintf '\\0'\n{ " + question + "; } 2>/dev/null";
    const SSHReply reply = SSHSession::runGitScript(script + "\nexit $__qv_s", *repo.sshTarget());
    checkStop();
    QByteArrayView printed = reply.output;
    // Taken from the end, because the output of `status -z` is itself full of NULs. If there are
    // fewer separators than expected, the whole rest is returned once, and after that only empty
    // views.
    const auto takeLast = [&printed] {
        const qsizetype end = printed.isEmpty() ? -1 : printed.lastIndexOf('\0');   // Qt 6.8 finds the byte behind an empty view
        const QByteArrayView last = printed.sliced(end + 1);
        printed.truncate(qMax<qsizetype>(end, 0));
        return last;
    };
    // The declarations run from left to right, so the answer printed last has to come first here.
    // What remains in `printed` is the output of `status` alone.
    const QByteArrayView trace = takeLast(), pushRemote = takeLast(), settings = takeLast();
    // Asked before the general failure below, which would otherwise hide the reason: an old Git
    // knows `--porcelain` only without a value.
    if (reply.error.contains("option `porcelain'")) {
        const QString tooOld = say("Git on %1 is too old. Version 2.11 or a later one is needed.",
                                   "%1 上的 Git 太旧，需要 2.11 或更新的版本。");
        throw Failure{{.text = fill(tooOld, repo.sshTarget()->address()), .code = reply.status}};
    }
    if (reply.status != 0) throw failure({.exit = {.status = reply.status}, .out = printed.toByteArray(), .err = reply.error});
    RepoStatus status = parseStatus(printed);
    hearOfHost(settings, repo);
    setUnderway(underwayOfScript(trace), status);
    countAgainstFork(status, pushRemoteIn(pushRemote), repo);
    return status;
}

}  // namespace

// Works in two passes. The first has to go record by record, since a rename takes the next record
// for its old path; only then can the entries be read independently of each other. They are views
// into `porcelain`, whose bytes must outlive the call.
RepoStatus parseStatus(QByteArrayView porcelain) {
    struct Entry {
        QByteArrayView record, oldPath;
    };
    RepoStatus status;
    std::vector<Entry> entries;
    const auto all = records(readHeaders(porcelain, status));
    entries.reserve(all.size());
    for (size_t i = 0; i < all.size(); i++) {
        const QByteArrayView record = all[i];
        // Even if the record can't be read: the old path follows in any case.
        const bool hasOldPath = record[0] == '2' && i + 1 < all.size();
        entries.push_back({record, hasOldPath ? all[++i] : QByteArrayView()});
    }
    // Reads the shared entries and writes only to a list of its own, so stretches don't get in
    // each other's way.
    const auto read = [&](qsizetype from, qsizetype to) {
        QList<FileChange> changes;
        changes.reserve(to - from);
        for (qsizetype i = from; i < to; i++)
            if (auto change = readChange(entries[i].record, entries[i].oldPath)) changes.append(std::move(*change));
        return changes;
    };
    for (auto& some : inStretches(qsizetype(entries.size()), 2000, read)) status.changes.append(std::move(some));
    sortByPath(status.changes);
    // Needs the sorted list, where equal paths are neighbours. After `git rm --cached notes.txt`
    // the file is listed as deleted and again as untracked, and the deleted entry is marked as
    // still there.
    for (qsizetype i = 1; i < status.changes.size(); i++) {
        FileChange& before = status.changes[i - 1];
        before.isStillThere = before.kind == Kind::deleted && before.path == std::as_const(status.changes)[i].path;
    }
    return status;
}

// "MM" gives an entry in each half, "M." only a staged one. Untracked and conflicted files have no
// staged side to show and go to the second half alone.
QList<FileChange> splitChanges(const QList<FileChange>& changes) {
    QList<FileChange> staged, unstaged;
    for (const FileChange& change : changes) {
        if (change.kind == Kind::untracked || change.kind == Kind::conflicted) {
            unstaged.append(change);
            unstaged.last().stage = FileChange::Stage::unstaged;
            continue;
        }
        FileChange side = change;
        // Line counts of the whole change would be wrong for either half.
        side.additions = side.deletions = std::nullopt;
        if (change.indexState != u' ') {
            side.stage = FileChange::Stage::staged;
            side.kind = change.indexState == u'A' || change.indexState == u'C' ? Kind::added
                        : change.indexState == u'D'                            ? Kind::deleted
                        : change.indexState == u'R'                            ? Kind::renamed
                                                                               : Kind::modified;
            if (side.kind != Kind::renamed) side.oldPath = std::nullopt;
            staged.append(side);
        }
        if (change.worktreeState != u' ') {
            side.stage = FileChange::Stage::unstaged;
            side.kind = change.worktreeState == u'D'   ? Kind::deleted
                        : change.worktreeState == u'A' ? Kind::added
                                                       : Kind::modified;
            // The rename belongs to the staged half: for "RM" the file is renamed there, and here
            // merely modified under its new path.
            side.oldPath = std::nullopt;
            unstaged.append(side);
        }
    }
    return staged + unstaged;
}

// A deleted file may be taken for the source of one that is in conflict, and then neither is listed.
static void addUnlisted(RepoStatus& status, const QList<FileChange>& withoutRenames) {
    // Old paths count as listed too. Without renames, a file moved from a to b is printed as "a
    // deleted, b added", and both would otherwise appear next to the rename.
    QSet<QString> listed;
    for (const FileChange& change : status.changes) listed << change.path << change.oldPath.value_or(change.path);
    std::ranges::copy_if(withoutRenames, std::back_inserter(status.changes),
                         [&](const FileChange& change) { return !listed.contains(change.path); });
    sortByPath(status.changes);
}

namespace {

struct Moment {
    QString commit;                                // the commit that HEAD has been at since then
    qint64 time = 0;
};
// The newest comes first. With `--date=unix` the reflog selector holds a time in place of an
// index, and this is cut out between the braces.
QList<Moment> momentsOfHead(int most, const Location& repo) {
    QList<Moment> moments;
    const QString output =
        run({"log", "--walk-reflogs", "--date=unix", "--format=%H %gd", "-n", QString::number(most), "HEAD", "--"}, repo);
    for (const QString& line : output.split('\n', Qt::SkipEmptyParts))                  // "4f49496… HEAD@{1798811111}"
        moments.append({line.section(' ', 0, 0), line.section('{', 1).section('}', 0, 0).toLongLong()});
    return moments;
}

// Whether a checkout or merge has left the submodule behind: then, at some time since the submodule was moved itself, HEAD was at
// a commit that records the one where it stands now.
bool wasLeftByHead(const QString& path, const Location& repo) {
    if (repo.isRemote()) return false;             // on a host each question takes its time
    constexpr int looked = 10;
    const QList<Moment> own = momentsOfHead(1, repo.child(path)), all = momentsOfHead(looked, repo);
    // `all[i]` was HEAD until `all[i - 1].time`, so that is the time to compare. If the submodule
    // was moved at 100 and HEAD at 300, 200, 50 and 20, the commits of 200 and 50 are looked at;
    // the one of 20 was left at 50, before the submodule moved.
    for (qsizetype i = 1; i < all.size() && !own.isEmpty() && all[i - 1].time >= own[0].time; i++) {
        const QString entry = run({literalPathspecs, "ls-tree", all[i].commit, "--", path}, repo);  // "160000 commit 4f49…\tlib"
        if (entry.section('\t', 0, 0).section(' ', 2) == own[0].commit) return true;
    }
    return false;
}

}  // namespace

// `first` counts the commits that only the submodule's HEAD has, `second` those that only the
// recorded one has. 0 and 3 is behind, 0 and 0 is not. With commits of its own, or without an
// answer, the reflogs decide.
bool isSubmoduleBehind(const QString& path, const QString& recorded, const Location& repo) {
    try {
        const auto counts = aheadBehind("HEAD", recorded, repo.child(path));
        if (counts && counts->first == 0) return counts->second > 0;
    } catch (const Failure&) {                     // the submodule has not even fetched that commit
        return true;
    }
    return quietly([&] { return wasLeftByHead(path, repo); });
}

// Compares with the commit in the index, not the one in HEAD, so a submodule whose new commit is
// staged is not asked about unless it has moved again.
static bool isBehind(const FileChange& change, const Location& repo) {
    const bool hasMoved = change.isSubmodule && !change.isOnlyInside && change.worktreeState == u'M' && change.indexHash;
    return hasMoved && isSubmoduleBehind(change.path, *change.indexHash, repo);
}

// The file on the disk is as it is staged.
static bool isUnedited(const FileChange& change) {
    return change.kind == Kind::conflicted || (change.indexState != u' ' && change.worktreeState == u' ');
}

// Submodules and conflicts are looked at by further commands.
static bool tellsAll(const RepoStatus& status) {
    return std::ranges::none_of(status.changes,
                                [](const FileChange& change) { return change.isSubmodule || change.kind == Kind::conflicted; });
}

static RepoStatus statusHere(const QStringList& command, const Location& repo, const RepoStatus& last) {
    const QByteArray printed = runData(command, repo);
    const size_t output = qHash(printed, 1);
    // Same bytes, same changes: the lists are taken over without parsing. The headers are read
    // once more because `countAgainstFork` may have put its own number into `ahead`; if Git said 5
    // and the fork made it 1, this brings back the 5.
    if (output == last.output) {
        RepoStatus same = last;
        same.pushedTo.reset();                     // counted again from Git's own number, since the fork may have moved
        readHeaders(printed, same);
        return same;
    }
    RepoStatus status = parseStatus(printed);
    // Otherwise `output` stays 0, and the next call parses and asks everything again, even if Git
    // prints the same.
    if (tellsAll(status)) status.output = output;
    return status;
}

// On a host the operation and the push remote come with the same reply, so the block for local
// repositories leaves them alone.
RepoStatus status(const std::optional<Location>& gitDirectory, bool split, const Location& repo, const RepoStatus& last) {
    const QStringList command = {"status", "--porcelain=v2", "--branch", "-z", "--untracked-files=all"};
    RepoStatus status = repo.isRemote() ? statusOnHost(command, repo) : statusHere(command, repo, last);
    if (!repo.isRemote()) {
        if (status.ahead > 0 && status.branch)
            countAgainstFork(status, quietly([&] { return configuredPushRemote(*status.branch, repo); }), repo);
        setUnderway(gitDirectory ? underway(*gitDirectory) : Underway(), status);
    }
    const bool isSameOperation = last.operation == status.operation && last.isPaused == status.isPaused;
    // `halves` depends on `split` and `isOfOperation` on the operation, so the old lists hold only
    // if both are the same as last time. A status from a host has 0 here and goes on.
    if (status.output != 0 && status.output == last.output && last.isSplit == split && isSameOperation) return status;

    // Comes before the steps below, so that the files added here are also counted in `files`,
    // split and marked.
    if (status.conflictCount() > 0)
        addUnlisted(status, parseStatus(runData(command + QStringList("--no-renames"), repo)).changes);
    // Has to happen before `splitChanges`, which copies the mark into the halves.
    for (FileChange& change : status.changes) change.isBehind = isBehind(change, repo);
    status.files = filesOf(status);
    status.isSplit = split;
    status.halves = split ? splitChanges(status.changes) : QList<FileChange>();
    // A whole change belongs to the operation only if nobody has edited it since it was staged,
    // but a staged half does in any case. During a merge, "MM" is therefore unmarked in `changes`,
    // while in `halves` its staged side is marked and the other is not.
    for (FileChange& change : status.changes) change.isOfOperation = status.isInCommit() && isUnedited(change);
    for (FileChange& change : status.halves) {
        const bool isStaged = change.stage == FileChange::Stage::staged;
        change.isOfOperation = status.isInCommit() && (isStaged || change.kind == Kind::conflicted);
    }
    return status;
}

}  // namespace Git
}  // namespace qorv
