/*
 * Fills in how many lines each entry of a status has gained and lost, from `git diff --numstat`
 * and, for untracked files, from the files themselves. On this machine an earlier count is kept
 * while the hash of what it rests on is the same. The rest is sorted into up to three comparisons,
 * which run in parallel with the reading, and the answers are laid over the known counts. On a
 * host everything is asked anew in one exchange, with a second for renames that Git has not
 * paired.
 */
#include "git/status/LineCounts.h"

#include "diff/TextFormat.h"
#include "git/Command.h"
#include "git/Git.h"
#include "git/comparing/DiffAlgorithm.h"
#include "git/history/Changes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/makeinparallel.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "remote/HostFiles.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv::Git {

namespace {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

constexpr qint64 mostCountedBytes = 512 * 1024;

// A link may lead to a device or to gigabytes, so only what lies in the repository itself is read.
std::optional<int> linesOf(const QString& file) {
    const files::Contents contents = files::read(file, mostCountedBytes, files::Links::Refuse);
    // An empty result means that there is no count, which is not the same as 0 lines.
    if (contents.state != files::ReadState::Read || isBinary(contents.bytes)) return {};
    return lineCount(contents.bytes);
}

QStringList pathsOnDisk(const QList<FileChange>& changes) {
    QStringList paths;
    for (const FileChange& change : changes)
        if (change.kind != Kind::deleted) paths.append(change.path);
    return paths;
}

void putLines(const QMap<QString, HostFiles::Survey>& found, QList<FileChange>& changes) {
    for (FileChange& change : changes) {
        const auto survey = found.find(change.path);
        // Tracked files are surveyed too, for their stamps, but their counts come from Git. A path
        // that the survey lacks keeps what it had.
        if (change.kind != Kind::untracked || survey == found.end()) continue;
        change.additions = survey->lines;
        change.deletions = survey->lines ? std::optional(0) : std::nullopt;
    }
}

// ---------------------------------------------------------------------------------------------------- What a count was made for

struct Version {
    size_t number;
    // In bytes on disk, 0 for staged changes. `add` chooses the diff algorithm by it.
    qint64 size;
};

// Tells versions of files apart. Staged lines depend on the commit and the index, others also on the file on disk.
class Versions {
   public:
    // Examines the files in parallel but fills the hash in one thread, since a QHash can't be
    // written from several. A file without information, such as a deleted one, gets a default
    // entry.
    Versions(const RepoStatus& status, const Location& repo) : head(status.headOID.value_or(QString())) {
        const QList<FileChange>& changes = status.changes;
        const auto found = makeInParallel(changes.size(), 1000, [&](qsizetype i) {
            return files::info(join(repo.path(), changes[i].path)).value_or(files::FileInfo());
        });
        files.reserve(changes.size());
        for (qsizetype i = 0; i < changes.size(); i++) files.insert(changes[i].path, found[size_t(i)]);
    }

    Version of(const FileChange& change) const {
        const bool isStaged = change.stage == Stage::staged;
        // The lines of a staged change lie between HEAD and the index, so the file on disk is left
        // out: editing it must not outdate them.
        const auto found = isStaged ? files.cend() : files.constFind(change.path);
        const files::FileInfo* file = found == files.cend() ? nullptr : &*found;
        // HEAD counts only where the index differs from it. A file that is changed on disk alone
        // thus keeps its number when others are committed, since its index hash already stands for
        // the old side.
        const bool differsFromHead = change.stage != Stage::unstaged && change.indexState != u' ' && change.indexState != u'?';
        return {qHashMulti(1, change.indexHash.value_or(QString()), differsFromHead ? head : QString(),
                           change.oldPath.value_or(QString()), file ? files::versionOf(*file) : 0),
                file ? file->size : 0};
    }

   private:
    QString head;
    QHash<QString, files::FileInfo> files;
};

// The values are indexes into `questions`, `ends`, the `answers` of `countLines` and the scripts
// of `countOnHost`, so the order has to be the same in all of them.
enum Compared { withHead, staged, unstaged };

// With the staging area, files are listed in two halves. Untracked files and conflicts have none.
Compared comparedWith(const FileChange& change) {
    if (!change.stage || change.kind == Kind::untracked || change.kind == Kind::conflicted) return withHead;
    return change.stage == Stage::staged ? staged : unstaged;
}

// A path can be listed several times, so `a.txt` has `a.txt//staged` and `a.txt//unstaged` beside
// it. Git's paths hold no double slash, so no file can have such a key. With `isStillThere` a
// change takes the staged key even when it is compared with HEAD.
QString keyOf(const FileChange& change) {
    static const QString ends[] = {"", "//staged", "//unstaged"};
    const Compared how = change.isStillThere ? staged : comparedWith(change);
    return how == withHead ? change.path : change.path + ends[how];
}

// ---------------------------------------------------------------------------------------------------- Asking Git

struct Question {
    QStringList revisions;                         // what the working tree or the index is compared with
    QStringList paths;                             // with former names: without them a renamed file would count as new
    QStringList longFiles;
};

// `-z` gives paths unquoted and ended by a null byte, and `-M` pairs renamed files. After the last
// `--` nothing is read as a revision, so only paths may be appended.
QStringList numstat(const QStringList& revisions, qint64 size) {
    const QStringList diff = {"diff", "--numstat", "-z", "-M", "--diff-algorithm=" + diffAlgorithm(size)};
    return diff + revisions + QStringList("--");
}

// When a filter fails at a file, Git ends. The others are counted without that one.
LineCounts countSome(const QStringList& command, const QStringList& paths, const Location& repo) {
    try {
        return parseNumstat(runData(QStringList(literalPathspecs) + command + paths, repo));
    } catch (const Failure&) {
        // A single path that fails gets no count. With one bad file among 8, the runs over 8, 4, 2
        // and 1 paths fail and those over the other 4, 2 and 1 succeed: 7 files are counted in 7
        // runs.
        if (paths.size() < 2) return {};
    }
    LineCounts counts = countSome(command, paths.first(paths.size() / 2), repo);
    counts.insert(countSome(command, paths.sliced(paths.size() / 2), repo));
    return counts;
}

LineCounts countInBatches(const QStringList& command, const QStringList& paths, const Location& repo) {
    LineCounts counts;
    for (const QStringList& batch : batches(paths)) counts.insert(countSome(command, batch, repo));
    return counts;
}

LineCounts answer(const Question& question, const Location& repo) {
    constexpr int fewPaths = 200;                  // Git compares each path of the index with all of them
    const QStringList command = numstat(question.revisions, 0);
    LineCounts counts;
    if (question.paths.size() <= fewPaths) {
        counts = countInBatches(command, question.paths, repo);
    } else {
        // From 201 paths on, one run compares the whole folder. It may also answer for files whose
        // counts were known, and `countLines` then takes the fresh ones.
        QStringList all = command + QStringList(".");
        // Long files get their own run below. Excluding is pathspec magic, so this command goes
        // without `literalPathspecs`, and `literal` keeps a `*` in a name from matching other
        // files.
        for (const QString& path : question.longFiles) all.append(":(exclude,literal)" + path);
        try {
            counts = parseNumstat(runData(all, repo));
        } catch (const Failure&) {
            // One failing filter ends the whole run. In batches, `countSome` can single out its
            // file.
            counts = countInBatches(command, question.paths, repo);
        }
    }
    counts.insert(countInBatches(numstat(question.revisions, std::numeric_limits<qint64>::max()), question.longFiles, repo));
    return counts;
}

// Before the first commit there is no HEAD, so files are compared with the empty tree. Its name
// differs between SHA-1 and SHA-256 repositories, hence the hash of a tracked file is handed
// along.
QString baseOf(const RepoStatus& status) {
    if (!status.isInitial) return "HEAD";
    const auto tracked =
        std::ranges::find_if(status.changes, [](const FileChange& change) { return change.indexHash.has_value(); });
    return emptyTree(tracked == status.changes.end() ? QString() : *tracked->indexHash);
}

// Renamed files that `diff` counts as new, since they have little in common with the old one. They are shown beside the old one
// all the same, so their lines are counted like that, too.
QList<FileChange> torn(const QList<FileChange>& changes, const LineCounts& counts) {
    QList<FileChange> found;
    for (const FileChange& change : changes) {
        // Had Git paired the two, the former name would have no entry of its own. If `a` is listed
        // with 100 lines removed and `b` with 120 added, it has not.
        const bool isRenamed = change.kind == Kind::renamed && change.oldPath && comparedWith(change) == withHead;
        if (isRenamed && counts.contains(change.path) && counts.contains(*change.oldPath)) found.append(change);
    }
    return found;
}

QStringList besideOld(const FileChange& change) {
    return QStringList(literalPathspecs) + numstat({"HEAD:" + *change.oldPath}, 0) + QStringList(change.path);
}

// What is known of a status already, and what has to be counted.
struct ToCount {
    KnownCounts known;
    Question questions[3];                         // by `Compared`
    QList<FileChange> untracked;

    ToCount(const RepoStatus& status, const KnownCounts& before, const Location& repo)
        : questions{{{baseOf(status)}, {}, {}}, {{"--cached"}, {}, {}}, {{}, {}, {}}} {
        // The files are examined before Git counts them. If one is edited meanwhile, its number is
        // that of the older state, and the next call counts it again.
        const Versions versions(status, repo);
        for (const auto* list : {&status.changes, &status.halves}) {
            for (const FileChange& change : *list) {
                const QString key = keyOf(change);
                if (known.contains(key)) continue;
                const Version version = versions.of(change);
                const auto found = before.find(key);
                const bool isKnown = found != before.end() && found->version == version.number;
                // A count of version 7 is taken over while the number is still 7. Otherwise the
                // entry starts without counts and a question is added. If that fails, the empty
                // entry stays until the version changes.
                known.insert(key, isKnown ? *found : CountedLines{version.number});
                if (!isKnown) add(change, version);
            }
        }
    }

    auto count(const RepoStatus& status, const Location& repo) const {
        const auto ask = [&](Compared how) {
            const bool isNothing = questions[how].paths.isEmpty() && questions[how].longFiles.isEmpty();
            return isNothing ? LineCounts() : quietly([&] { return answer(questions[how], repo); });
        };
        // Which renames are torn shows only in the answer, so their runs follow in the same task,
        // while the other comparisons go on.
        const auto askOfHead = [&] {
            LineCounts counts = ask(withHead);
            for (const FileChange& change : torn(status.changes, counts))
                counts.insert(quietly([&] { return parseNumstat(runData(besideOld(change), repo)); }));
            return counts;
        };
        return inParallel(askOfHead, [&] { return ask(staged); }, [&] { return ask(unstaged); }, [&] {
            QList<FileChange> counted = untracked;
            countUntrackedLines(counted, repo);
            return counted;
        });
    }

   private:
    void add(const FileChange& change, const Version& version) {
        if (change.kind == Kind::untracked) return untracked.append(change);
        Question& question = questions[comparedWith(change)];
        // A former name goes into the same list as the new one, since Git can pair them only
        // within one command.
        QStringList& paths = diffAlgorithm(version.size) == diffAlgorithm(0) ? question.paths : question.longFiles;
        paths.append(change.path);
        if (change.oldPath) paths.append(*change.oldPath);
    }
};

void putCounts(const LineCounts& counts, int comparison, QList<FileChange>& changes) {
    for (FileChange& change : changes) {
        // `comparedWith` gives `withHead` for untracked files as well, and as Git doesn't list
        // them, their counts would be cleared here.
        if (change.kind == Kind::untracked || comparedWith(change) != comparison) continue;
        const auto found = counts.find(change.path);
        change.additions = found == counts.end() ? std::nullopt : found->added;
        change.deletions = found == counts.end() ? std::nullopt : found->removed;
    }
}

// Asks for all counts in one exchange, and for the stamps of the files, by which later edits are noticed. A status is read every
// few seconds for each repository on a host, so a clean one asks nothing here.
void countOnHost(RepoStatus& status, const Location& repo) {
    const QStringList paths = pathsOnDisk(status.changes);
    const bool isTracked =
        std::ranges::any_of(status.changes, [](const FileChange& change) { return change.kind != Kind::untracked; });
    QStringList scripts;
    if (isTracked) {
        // The sizes on the host are not known before it answers, so all files go by the algorithm
        // for size 0.
        scripts = {hostCommand(numstat({baseOf(status)}, 0), repo)};
        if (status.isSplit) scripts += {hostCommand(numstat({"--cached"}, 0), repo), hostCommand(numstat({}, 0), repo)};
    }
    // The diffs come first, in the order of `Compared`, and the survey last. The replies are told
    // apart by these places.
    const qsizetype comparisons = scripts.size();
    if (!paths.isEmpty()) scripts.append(HostFiles::surveyScript(paths, repo));
    if (scripts.isEmpty()) return HostFiles::remember({}, repo);

    const QList<SSHReply> replies = quietly([&] { return SSHSession::runTogether(scripts, *repo.sshTarget()); });
    if (replies.isEmpty()) return;                 // the host was not reached
    const auto found = paths.isEmpty() ? QMap<QString, HostFiles::Survey>() : HostFiles::surveyIn(replies.last().output, paths);
    HostFiles::remember(found, repo);
    QList<LineCounts> counts;
    for (int i = 0; i < comparisons; i++) counts.append(parseNumstat(replies[i].output));
    // Torn renames are known only from the first replies, so they need a second exchange, if there
    // are some.
    scripts.clear();
    if (isTracked)
        for (const FileChange& change : torn(status.changes, counts.first()))
            scripts.append(hostCommand(besideOld(change), repo));
    if (!scripts.isEmpty())
        for (const SSHReply& reply : quietly([&] { return SSHSession::runTogether(scripts, *repo.sshTarget()); }))
            counts.first().insert(parseNumstat(reply.output));
    for (auto* list : {&status.changes, &status.halves}) {
        for (int i = 0; i < comparisons; i++) putCounts(counts[i], i, *list);
        putLines(found, *list);
    }
}

}  // namespace

void countUntrackedLines(QList<FileChange>& changes, const Location& repo) {
    if (repo.isRemote()) {
        putLines(HostFiles::survey(pathsOnDisk(changes), repo), changes);
        return;
    }
    // The threads only read, through `at`, which doesn't detach the list. Writing through `[]` may
    // copy it, so that waits for the loop below.
    const auto lines = makeInParallel(changes.size(), 20, [&](qsizetype i) {
        return changes.at(i).kind == Kind::untracked ? linesOf(join(repo.path(), changes.at(i).path)) : std::nullopt;
    });
    for (qsizetype i = 0; i < changes.size(); i++) {
        if (changes.at(i).kind != Kind::untracked) continue;
        changes[i].additions = lines[size_t(i)];
        changes[i].deletions = lines[size_t(i)] ? std::optional(0) : std::nullopt;
    }
}

void putCounts(RepoStatus& status, const KnownCounts& known) {
    if (known.isEmpty()) return;
    for (auto* list : {&status.changes, &status.halves}) {
        // The threads return pointers into `known`, which stays unchanged until the loop below has
        // used them. A null pointer leaves the change as it is.
        const auto counts = makeInParallel(list->size(), 4000, [&](qsizetype i) {
            const auto found = known.constFind(keyOf(list->at(i)));
            return found == known.cend() ? nullptr : &*found;
        });
        for (qsizetype i = 0; i < list->size(); i++) {
            const CountedLines* count = counts[size_t(i)];
            const FileChange& change = list->at(i);
            if (!count || (change.additions == count->additions && change.deletions == count->deletions)) continue;
            (*list)[i].additions = count->additions;           // only where it differs: writing would copy the list
            (*list)[i].deletions = count->deletions;
        }
    }
}

// Version 0 stands for no known version: for a host `countLines` doesn't look at `before`, so
// nothing is compared with it there.
static KnownCounts countsIn(const RepoStatus& status) {
    KnownCounts known;
    for (const auto* list : {&status.changes, &status.halves})
        for (const FileChange& change : *list) known.insert(keyOf(change), {0, change.additions, change.deletions});
    return known;
}

KnownCounts countLines(RepoStatus& status, const KnownCounts& before, const Location& repo) {
    if (repo.isRemote()) {
        countOnHost(status, repo);
        return countsIn(status);
    }
    ToCount left(status, before, repo);
    const auto [fromHead, inIndex, onDisk, untracked] = left.count(status, repo);
    for (const FileChange& change : untracked) {
        left.known[keyOf(change)].additions = change.additions;
        left.known[keyOf(change)].deletions = change.deletions;
    }
    const LineCounts* const answers[] = {&fromHead, &inIndex, &onDisk};
    for (auto* list : {&status.changes, &status.halves}) {
        for (FileChange& change : *list) {
            CountedLines& count = left.known[keyOf(change)];
            const LineCounts& answer = *answers[comparedWith(change)];
            // Without an answer the known count stays, or none. Untracked files are passed over,
            // since the answer may hold a tracked file of the same path that was removed.
            if (const auto found = answer.find(change.path); found != answer.end() && change.kind != Kind::untracked) {
                count.additions = found->added;
                count.deletions = found->removed;
            }
            change.additions = count.additions;
            change.deletions = count.deletions;
        }
    }
    // Built from this status alone, so keys of files that are no longer listed are dropped.
    return left.known;
}

}  // namespace qorv::Git
