/*
 * Turns the output of `git status --porcelain=v2 -z` into a RepoStatus. The parser goes through
 * the records, sends each to a reader by its first character, and skips those that a reader cannot
 * make sense of. Each tracked change keeps both of its state letters beside one overall kind, and
 * splitChanges later uses the letters to divide it into a staged and an unstaged half. Line counts
 * are added afterwards by further calls, first for the whole changes and then for the halves.
 */
#include "git/RepoStatus.h"

#include "git/Changes.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

int RepoStatus::conflictCount() const {
    return int(std::ranges::count(changes, FileChange::Kind::conflicted, &FileChange::kind));
}

namespace Git {

namespace {

using Kind = FileChange::Kind;

// The order of the tests ranks the states: a conflict outweighs a deletion, and a deletion
// outweighs the rest. So "AD" is deleted, "AM" added and "RM" renamed.
Kind kindOfLetters(char index, char worktree) {
    if (index == 'U' || worktree == 'U') return Kind::conflicted;
    if (index == 'D' || worktree == 'D') return Kind::deleted;
    if (index == 'A') return Kind::added;
    return index == 'R' ? Kind::renamed : Kind::modified;
}

// splitChanges relies on the blank: it stands for a side without a change.
QChar shownLetter(char letter) { return letter == '.' ? u' ' : QChar(letter); }

void readHeader(QByteArrayView record, RepoStatus& status) {
    // The limit of 3 leaves the rest of the record in one piece: "# branch.ab +2 -1" has the value
    // "+2 -1", which gives 2 ahead and 1 behind.
    const auto parts = fields(record, ' ', 3);
    if (parts.size() < 3) return;
    const QByteArrayView key = parts[1], value = parts[2];
    if (key == "branch.oid") {
        status.isInitial = value == "(initial)";
        // Before the first commit there is no hash, and headOID keeps its default.
        if (!status.isInitial) status.headOID = decode(value);
    } else if (key == "branch.head") {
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

// "1 XY sub mH mI mW hH hI path", and "2 XY sub mH mI mW hH hI Xscore path" whose old path is the next record.
std::optional<FileChange> readTracked(QByteArrayView record, const std::optional<QString>& oldPath) {
    // The limit also keeps a path with spaces whole, as it is the last field. Field 7 is hI in
    // both forms; the score shifts only the path, from 8 to 9.
    const size_t count = record.startsWith('2') ? 10 : 9;
    const auto parts = fields(record, ' ', count);
    if (parts.size() != count || parts[1].size() != 2) return {};
    const char index = parts[1][0], worktree = parts[1][1];
    FileChange change{.path = pathFromBytes(parts.back()),
                      .kind = kindOfLetters(index, worktree),
                      .isSubmodule = parts[2].startsWith('S'),
                      .indexState = shownLetter(index),
                      .worktreeState = shownLetter(worktree),
                      .indexHash = decode(parts[7])};
    if (count == 9) return change;
    // A copy leaves its source in place, so it counts as a new file and its old path is dropped.
    if (parts[8].startsWith('C')) {
        change.kind = Kind::added;
    } else {
        change.oldPath = oldPath;
        // kindOfLetters looks for R in the index letter only, so ".R" arrives here as modified.
        // "RD" stays deleted but still gets its old path.
        if (change.kind == Kind::modified) change.kind = Kind::renamed;
    }
    return change;
}

std::optional<FileChange> readConflict(QByteArrayView record) {
    const auto parts = fields(record, ' ', 11);
    if (parts.size() != 11) return {};
    return FileChange{.path = pathFromBytes(parts.back()), .kind = Kind::conflicted, .indexState = u'U', .worktreeState = u'U'};
}

}  // namespace

RepoStatus parseStatus(QByteArrayView porcelain) {
    RepoStatus status;
    const auto all = records(porcelain);
    for (size_t i = 0; i < all.size(); i++) {
        const QByteArrayView record = all[i];
        std::optional<FileChange> change;
        switch (record[0]) {
            case '#': readHeader(record, status); break;
            case '1': change = readTracked(record, {}); break;
            case '2':
                // The old path follows even when the record makes no sense.
                i++;
                // `record` still views the entry before the increment, while `all[i]` is now the
                // old path. If the output ends early there is none.
                change = readTracked(record, i < all.size() ? std::optional(pathFromBytes(all[i])) : std::nullopt);
                break;
            case 'u': change = readConflict(record); break;
            case '?':
                // The path starts after "? ", hence at 2.
                if (record.size() > 2)
                    change = FileChange{.path = pathFromBytes(record.sliced(2)),
                                        .kind = Kind::untracked,
                                        .indexState = u'?',
                                        .worktreeState = u'?'};
                break;
        }
        if (change) status.changes.append(std::move(*change));
    }
    sortByPath(status.changes);
    return status;
}

SplitChanges splitChanges(const QList<FileChange>& changes) {
    SplitChanges split;
    for (const FileChange& change : changes) {
        // These have no staged half, so they go over whole, with the line counts they already
        // have.
        if (change.kind == Kind::untracked || change.kind == Kind::conflicted) {
            split.unstaged.append(change);
            split.unstaged.last().stage = FileChange::Stage::unstaged;
            continue;
        }
        FileChange side = change;
        // The counts cover both halves together and would be wrong for either one. Both halves
        // start from this copy, so each block below must set the stage, kind and old path anew.
        side.additions = side.deletions = std::nullopt;
        if (change.indexState != u' ') {
            side.stage = FileChange::Stage::staged;
            side.kind = change.indexState == u'A' || change.indexState == u'C' ? Kind::added
                        : change.indexState == u'D'                            ? Kind::deleted
                        : change.indexState == u'R'                            ? Kind::renamed
                                                                               : Kind::modified;
            // With "RM" the staged half is a rename with its old path, and the unstaged half a
            // plain modification of the new path.
            if (side.kind != Kind::renamed) side.oldPath = std::nullopt;
            split.staged.append(side);
        }
        if (change.worktreeState != u' ') {
            side.stage = FileChange::Stage::unstaged;
            side.kind = change.worktreeState == u'D'   ? Kind::deleted
                        : change.worktreeState == u'A' ? Kind::added
                                                       : Kind::modified;
            side.oldPath = std::nullopt;
            split.unstaged.append(side);
        }
    }
    return split;
}

RepoStatus status(const std::optional<Location>& gitDirectory, bool split, const Location& repo) {
    RepoStatus status = parseStatus(runData({"status", "--porcelain=v2", "--branch", "-z", "--untracked-files=all"}, repo));
    status.isSplit = split;
    // Comes before the early return, since an operation can be under way with no file changed.
    if (gitDirectory) status.operation = currentOperation(*gitDirectory);
    if (status.changes.isEmpty()) return status;

    // Must run before splitChanges, which copies the counts of untracked and conflicted files.
    addLineCounts(status, repo);
    if (split) {
        auto [staged, unstaged] = splitChanges(status.changes);
        status.staged = std::move(staged);
        status.unstaged = std::move(unstaged);
        addSplitLineCounts(status, repo);
    }
    return status;
}

}  // namespace Git
}  // namespace qorv
