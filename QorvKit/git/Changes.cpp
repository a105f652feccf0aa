/*
 * Builds lists of changed files from Git's output, with line counts where they can be had. Diffs
 * go through diffChanges into parseChanges, which reads the raw records and then the numbers
 * behind them. Untracked files are listed separately and counted by reading them, here or on the
 * host. The functions that take a RepoStatus only fill counts into its lists, and a failed count
 * leaves the list itself intact.
 */
#include "git/Changes.h"

#include "diff/TextFormat.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "remote/HostFiles.h"

#include <algorithm>
#include <span>

namespace qorv {

// A last line without a line break counts as well: "a\nb" gives 2, "a\n" gives 1 and empty bytes
// give 0.
int lineCount(QByteArrayView bytes) { return int(bytes.count('\n')) + (bytes.isEmpty() || bytes.endsWith('\n') ? 0 : 1); }

namespace Git {

namespace {

using Kind = FileChange::Kind;

constexpr qint64 mostCountedBytes = 512 * 1024;

// The fields of one file: ":100644 100644 422c2b7 422c2b7 R100", the path, and for renames and copies the new path.
std::optional<FileChange> readChange(const std::vector<QByteArrayView>& all, size_t& at) {
    // The letter opens the last of the blank-separated fields, so "R100" reads as R. Letters
    // without a case below, such as M, keep the kind that FileChange starts with.
    const char letter = records(all[at], ' ').back().front();
    const bool hasTwoPaths = letter == 'R' || letter == 'C';
    const size_t path = at + (hasTwoPaths ? 2 : 1);
    if (path >= all.size()) return {};

    FileChange change{.path = pathFromBytes(all[path])};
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
    // Leaves the index on the last field used, since the loop in parseChanges steps on by one.
    at = path;
    return change;
}

void setCounts(QList<FileChange>& changes, const LineCounts& counts) {
    for (FileChange& change : changes) {
        const auto found = counts.find(change.path);
        // The numbers are Git's and belong to tracked files; a file without an entry keeps what it
        // had.
        if (change.kind == Kind::untracked || found == counts.end()) continue;
        change.additions = found->first;
        change.deletions = found->second;
    }
}

LineCounts countsOf(const QStringList& arguments, const Location& repo) {
    try {
        return parseNumstat(runData(QStringList{"diff", "--numstat", "-z"} + arguments, repo));
    } catch (const Error&) {
        return {};
    }
}

QList<FileChange> untrackedFiles(const Location& repo) {
    QList<FileChange> files;
    try {
        const QByteArray output = runData({"ls-files", "-z", "--others", "--exclude-standard"}, repo);
        for (const QByteArrayView path : records(output)) files.append({.path = pathFromBytes(path), .kind = Kind::untracked});
    } catch (const Failure&) {
        return {};
    }
    return files;
}

// A link may lead to a device or to gigabytes, so only what lies in the repository itself is read.
std::optional<int> countLines(const QString& file) {
    const files::Contents contents = files::read(file, mostCountedBytes, files::Links::Refuse);
    if (contents.state != files::ReadState::Read || isBinary(contents.bytes)) return {};
    return lineCount(contents.bytes);
}

// Over SSH all files are asked about in one exchange.
QMap<QString, HostFiles::Survey> survey(const QList<FileChange>& changes, const Location& repo, const auto& isWanted) {
    QStringList paths;
    for (const FileChange& change : changes)
        if (isWanted(change.kind)) paths.append(change.path);
    return HostFiles::survey(paths, repo);
}

void setLines(QList<FileChange>& changes, const QMap<QString, HostFiles::Survey>& survey) {
    for (FileChange& change : changes) {
        const auto found = survey.find(change.path);
        // The survey may hold tracked files too, whose counts come from Git and must stay.
        if (change.kind != Kind::untracked || found == survey.end() || !found->lines) continue;
        change.additions = found->lines;
        change.deletions = 0;
    }
}

}  // namespace

QList<FileChange> parseChanges(QByteArrayView output) {
    QList<FileChange> changes;
    const auto all = records(output);
    size_t at = 0;
    for (; at < all.size() && all[at].startsWith(':'); at++)
        if (auto change = readChange(all, at)) changes.append(std::move(*change));
    // The numbers begin at the first record without a colon. The offset is taken from its address,
    // so the records must point into the output itself.
    if (at < all.size()) setCounts(changes, parseNumstat(output.sliced(all[at].data() - output.data())));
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
        // With -z a rename leaves the third field empty and puts both paths in records of their
        // own. The count is filed under the new path, the one readChange uses.
        if (path.isEmpty() && i + 2 < all.size()) path = all[i += 2];  // a rename: old path, new path
        bool isCounted = false, isCountedToo = false;
        const int added = parts[0].toInt(&isCounted), removed = parts[1].toInt(&isCountedToo);
        // Git writes "-" for both numbers of a binary file, so it gets no entry.
        if (isCounted && isCountedToo) counts[pathFromBytes(path)] = {added, removed};
    }
    return counts;
}

QList<FileChange> diffChanges(const QStringList& revisions, const QStringList& paths, const Location& repo) {
    checkRevisions(revisions);
    const auto arguments = [&](const QStringList& formats) {
        return QStringList{literalPathspecs, "diff"} + formats + QStringList{"-z", "-M"} + revisions + QStringList("--") + paths;
    };
    try {
        return parseChanges(runData(arguments({"--raw", "--numstat"}), repo));
    } catch (const Failure&) {
        return parseChanges(runData(arguments({"--raw"}), repo));  // a damaged file costs only the counts
    }
}

QList<FileChange> changesOf(const Commit& commit, const Location& repo) {
    // A merge is compared with its first parent only, and a commit without parents with the empty
    // tree, so its files come as added.
    return diffChanges({commit.parents.isEmpty() ? emptyTree(commit.hash) : commit.parents.first(), commit.hash}, {}, repo);
}

QList<FileChange> changesSince(const QString& base, const std::optional<QString>& other, const Location& repo) {
    if (other) return diffChanges({base, *other}, {}, repo);
    auto [changes, untracked] =
        inParallel([&] { return diffChanges({base}, {}, repo); }, [&] { return untrackedFiles(repo); });
    // Both lists can name a path, as when the base has a file that was taken out of the index but
    // still lies on disk. The diff's entry is kept.
    QSet<QString> known;
    for (const FileChange& change : changes) known.insert(change.path);
    untracked.removeIf([&](const FileChange& change) { return known.contains(change.path); });
    countUntrackedLines(untracked, repo);
    changes += untracked;
    sortByPath(changes);
    return changes;
}

void countUntrackedLines(QList<FileChange>& changes, const Location& repo) {
    if (repo.isRemote()) {
        setLines(changes, survey(changes, repo, [](Kind kind) { return kind == Kind::untracked; }));
        return;
    }
    // Taking begin() here lets the list detach from shared copies once, before the parallel runs
    // write to its elements.
    const std::span all(changes.begin(), changes.end());
    // Each of the four runs writes only to its own elements, so they need no lock: with ten files
    // the first takes 0, 4 and 8.
    const auto countEveryFourth = [&](size_t first) {
        for (size_t i = first; i < all.size(); i += 4) {
            if (all[i].kind != Kind::untracked) continue;
            all[i].additions = countLines(join(repo.path(), all[i].path));
            // Without a count of additions there is none of deletions either, so an unreadable or
            // binary file does not look like an empty one.
            all[i].deletions = all[i].additions ? std::optional(0) : std::nullopt;
        }
        return true;
    };
    inParallel([&] { return countEveryFourth(0); }, [&] { return countEveryFourth(1); }, [&] { return countEveryFourth(2); },
               [&] { return countEveryFourth(3); });
}

void addLineCounts(RepoStatus& status, const Location& repo) {
    const auto isTracked = [](const FileChange& change) { return change.kind != Kind::untracked; };
    const auto tracked = std::ranges::find_if(status.changes, isTracked);
    if (tracked != status.changes.end()) {
        // Before the first commit there is no HEAD to compare with, so the empty tree takes its
        // place.
        const QString base = status.isInitial ? emptyTree(tracked->indexHash.value_or(QString())) : "HEAD";
        setCounts(status.changes, countsOf({"-M", base, "--"}, repo));
    }
    if (!repo.isRemote()) return countUntrackedLines(status.changes, repo);

    // The same answer tells later edits whether a file has changed meanwhile.
    const auto found = survey(status.changes, repo, [](Kind kind) { return kind != Kind::deleted; });
    HostFiles::remember(found, repo);
    setLines(status.changes, found);
}

void addSplitLineCounts(RepoStatus& status, const Location& repo) {
    // The first compares the index with HEAD, the second the working tree with the index, so a
    // file changed in both gets separate numbers in each list.
    const auto [staged, unstaged] =
        inParallel([&] { return countsOf({"--cached", "-M"}, repo); }, [&] { return countsOf({}, repo); });
    setCounts(status.staged, staged);
    setCounts(status.unstaged, unstaged);
}

}  // namespace Git
}  // namespace qorv
