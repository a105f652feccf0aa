/*
 * Asks Git which files differ in a commit, between revisions or in the working tree, and turns the
 * answers into lists of `FileChange`, with line counts where they can be had. Most queries request
 * the raw list and the counts in one output separated by NUL. `parseChanges` takes it apart:
 * `readChanges` stops where the raw records end, `parseNumstat` reads on from there, and
 * `setCounts` joins the two by path. When such a query fails, the callers fall back to smaller
 * ones, down to a raw list without counts.
 */
#include "git/history/Changes.h"

#include "git/AwayServer.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "git/comparing/DiffAlgorithm.h"
#include "git/history/Log.h"
#include "git/status/LineCounts.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

// A last line without a line end counts too: `a\nb` has one line end and gives 2, as `a\nb\n`
// does. Empty bytes give 0.
int lineCount(QByteArrayView bytes) { return int(bytes.count('\n')) + (bytes.isEmpty() || bytes.endsWith('\n') ? 0 : 1); }

namespace Git {

namespace {

using Kind = FileChange::Kind;

// The fields of one file: ":100644 100644 422c2b7 422c2b7 R100", the path, and for renames and copies the new path.
std::optional<FileChange> readChange(const std::vector<QByteArrayView>& all, size_t& at) {
    // The status is the last field, and its first character is enough: `R100` gives `R` without
    // the score.
    const char letter = records(all[at], ' ').back().front();
    const bool hasTwoPaths = letter == 'R' || letter == 'C';
    // With the header at 0, a rename has its old path at 1 and its new one at 2, other changes
    // have their only path at 1. An output that ends too early gives none.
    const size_t path = at + (hasTwoPaths ? 2 : 1);
    if (path >= all.size()) return {};

    FileChange change{.path = pathFromBytes(all[path])};
    // A copy counts as a new file, and its source is not kept. Letters without a case leave the
    // kind at its default.
    switch (letter) {
        case 'A':
        case 'C': change.kind = Kind::added; break;
        case 'D': change.kind = Kind::deleted; break;
        case 'U': change.kind = Kind::conflicted; break;
        case 'R':
            change.kind = Kind::renamed;
            change.oldPath = pathFromBytes(all[at + 1]);
            break;
    }
    // This is the last record of the file, not the next header: the loop in `readChanges` adds the
    // one step that is left.
    at = path;
    return change;
}

QList<FileChange> readChanges(const std::vector<QByteArrayView>& all, size_t& at) {
    QList<FileChange> changes;
    for (; at < all.size() && all[at].startsWith(':'); at++)
        if (auto change = readChange(all, at)) changes.append(std::move(*change));
    return changes;
}

void setCounts(QList<FileChange>& changes, const LineCounts& counts) {
    for (FileChange& change : changes) {
        // Renames match as well, since `parseNumstat` also files them under the new path. A file
        // without a count keeps its defaults.
        const auto found = counts.find(change.path);
        if (change.kind == Kind::untracked || found == counts.end()) continue;
        change.additions = found->added;
        change.deletions = found->removed;
    }
}

// What `git log` lists below a commit.
QList<FileChange> parseListed(QByteArrayView output) { return parseChanges(output.startsWith('\n') ? output.sliced(1) : output); }

QList<FileChange> untrackedFiles(const Location& repo) {
    QList<FileChange> files;
    try {
        const QByteArray output = runData({"ls-files", "-z", "--others", "--exclude-standard"}, repo);
        for (const QByteArrayView path : records(output)) files.append({.path = pathFromBytes(path), .kind = Kind::untracked});
    } catch (const Failure&) {
        // The list of untracked files is an extra for `changesSince`, which can still tell the
        // tracked changes without it.
        return {};
    }
    return files;
}

}  // namespace

QList<FileChange> parseChanges(QByteArrayView output) {
    const auto all = records(output);
    size_t at = 0;
    QList<FileChange> changes = readChanges(all, at);
    // The records are views into `output`, so the distance between the pointers is the offset at
    // which the counts begin.
    const LineCounts counts = at < all.size() ? parseNumstat(output.sliced(all[at].data() - output.data())) : LineCounts();
    // Since it may not lock the index, Git also lists files that only have a new time. In those it counts no lines.
    changes.removeIf([&](const FileChange& change) { return change.kind == Kind::modified && !counts.contains(change.path); });
    setCounts(changes, counts);
    sortByPath(changes);
    return changes;
}

LineCounts parseNumstat(QByteArrayView output) {
    LineCounts counts;
    const auto all = records(output);
    for (size_t i = 0; i < all.size(); i++) {
        const auto parts = fields(all[i], '\t', 3);
        if (parts.size() != 3) continue;
        QByteArrayView path = parts[2];
        // With `-z`, the path field of a rename is empty, and two records follow: `3\t1\t`, then
        // the old path, then the new one. Moving `i` by 2 takes the new path and keeps the loop
        // from reading either as a count.
        if (path.isEmpty() && i + 2 < all.size()) path = all[i += 2];  // a rename: old path, new path
        bool isCounted = false, isCountedToo = false;
        const int added = parts[0].toInt(&isCounted), removed = parts[1].toInt(&isCountedToo);
        const bool isBinary = parts[0] == "-" && parts[1] == "-";
        // A binary file has `-` for both numbers. It still needs its key here, or `parseChanges`
        // would drop it as a file that only has a new time.
        if (isBinary) counts[pathFromBytes(path)] = {};
        if (isCounted && isCountedToo) counts[pathFromBytes(path)] = {added, removed};
    }
    return counts;
}

QList<FileChange> diffChanges(const QStringList& revisions, const QStringList& paths, const Location& repo) {
    checkRevisions(revisions);
    const auto arguments = [&](const QStringList& formats) {
        return QStringList{literalPathspecs, "diff"} + formats + QStringList{"-z", "-M", "--diff-algorithm=" + diffAlgorithm(0)} +
               revisions + QStringList("--") + paths;
    };
    try {
        return parseChanges(runData(arguments({"--raw", "--numstat"}), repo));
    } catch (const Failure&) {                     // a damaged file costs only the counts
        // Without counts, files that only have a new time can't be told from modified ones, so
        // they stay in this list. A second failure goes to the caller.
        const QByteArray output = runData(arguments({"--raw"}), repo);
        size_t at = 0;
        QList<FileChange> changes = readChanges(records(output), at);
        sortByPath(changes);
        return changes;
    }
}

QHash<QString, QString> renamesBetween(const QString& before, const QString& now, const Location& repo) {
    const QStringList command{"diff", "--name-status", "-z", "-M", "--diff-filter=R", "--no-ext-diff", before, now, "--"};
    const QByteArray answer = runData(command, repo, {.startsByItself = true});
    const auto all = records(answer);
    QHash<QString, QString> names;
    // Each rename takes three records: the status, the old path and the new one. The result leads
    // from old to new, and an incomplete group at the end is left out.
    for (size_t i = 0; i + 2 < all.size(); i += 3) names.insert(pathFromBytes(all[i + 1]), pathFromBytes(all[i + 2]));
    return names;
}

QList<FileChange> changesOf(const Commit& commit, const Location& repo) {
    // A commit without parents is compared with the empty tree, so all its files come out as
    // added. A merge is compared with its first parent alone.
    return diffChanges({commit.parents.isEmpty() ? emptyTree(commit.hash) : commit.parents.first(), commit.hash}, {}, repo);
}

QList<QList<FileChange>> changesOfEach(const QList<Commit>& commits, const Location& repo) {
    QList<QList<FileChange>> all;
    try {
        QByteArray hashes;
        for (const Commit& commit : commits) hashes += commit.hash.toLatin1() + '\n';
        const QStringList formats = {"-z", "--format=%H", "--raw", "--numstat", "-M", "--diff-algorithm=" + diffAlgorithm(0)};
        // The hashes go through the input, since a long list could exceed the limit for arguments.
        // `--no-walk=unsorted` keeps their order, on which the slicing below relies.
        const QByteArray output = runData(QStringList{"log", "--no-walk=unsorted", "--stdin", "-m", "--first-parent"} + formats,
                                          repo, {.input = hashes});
        // Each begins with its hash, in the order in which they were asked for.
        qsizetype begin = 0;
        for (qsizetype i = 0; i < commits.size(); i++) {
            begin += commits[i].hash.size() + 1;
            const bool isLast = i + 1 == commits.size();
            // The search starts at the NUL behind the current hash, as a commit without files is
            // followed at once by the next hash. With 40 digits, `begin` is 41 and that NUL is at
            // 40, so `next` is 41 too and the slice is empty. A hash that is not found gives -1 +
            // 1 = 0, less than `begin`.
            const qsizetype next = isLast ? output.size()
                                          : output.indexOf('\0' + commits[i + 1].hash.toLatin1() + '\0', begin - 1) + 1;
            if (next < begin) throw Failure();     // Git has left one out
            all.append(parseListed(QByteArrayView(output).sliced(begin, next - begin)));
            begin = next;
        }
    } catch (const Failure&) {                     // the others are still told
        // What was read so far is dropped, so that the list again has one item for each commit, in
        // order.
        all.clear();
        for (const Commit& commit : commits) all.append(changesOf(commit, repo));
    }
    return all;
}

// Without contents there are no counts, and only files that were moved as they are count as renamed.
static CommitContents namesOf(const Commit& commit, const Location& repo) {
    const QStringList options = {"log", "-1", "-m", "--first-parent", "-z", "--format=%B", "--raw", "-M100%"};
    const QByteArray output = runData(options + QStringList{commit.hash, "--"}, repo);
    // The message ends at the first NUL. Splitting into two parts at most leaves the NULs of the
    // file list in place.
    const auto parts = fields(output, '\0', 2);
    QByteArrayView listed = parts.back();
    if (listed.startsWith('\n')) listed = listed.sliced(1);
    size_t at = 0;
    CommitContents contents{trimmedText(parts.front()), readChanges(records(listed), at)};
    sortByPath(contents.files);
    return contents;
}

CommitContents contentsOf(const Commit& commit, const Location& repo) {
    if (isServerAway(repo)) return namesOf(commit, repo);
    try {
        const QStringList formats = {"-z", "--format=%B", "--raw", "--numstat", "-M", "--diff-algorithm=" + diffAlgorithm(0)};
        const QByteArray output =
            runData(QStringList{"log", "-1", "-m", "--first-parent"} + formats + QStringList{commit.hash, "--"}, repo);
        const auto parts = fields(output, '\0', 2);
        return {trimmedText(parts.front()), parseListed(parts.back())};
    } catch (const Failure&) {                     // a damaged file costs only the counts
        // The server may have gone away during the call, so this is asked again before trying
        // queries that need file contents.
        if (isServerAway(repo)) return namesOf(commit, repo);
        return {message(commit.hash, repo), changesOf(commit, repo)};
    }
}

QList<FileChange> changesSince(const QString& base, const std::optional<QString>& other, const Location& repo) {
    if (other) return diffChanges({base, *other}, {}, repo);
    auto [changes, untracked] =
        inParallel([&] { return diffChanges({base}, {}, repo); }, [&] { return untrackedFiles(repo); });
    // `git diff` tells nothing of untracked files, so their lines are counted separately, before
    // both lists become one.
    countUntrackedLines(untracked, repo);
    addUntracked(changes, untracked);
    return changes;
}

}  // namespace Git
}  // namespace qorv
