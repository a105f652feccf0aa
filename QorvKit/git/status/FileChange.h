// One changed path: of the working tree, of a commit, of a comparison or of a stash.

#pragma once

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

struct FileChange {
    enum class Kind { modified, added, deleted, renamed, untracked, conflicted };
    enum class Stage { staged, unstaged };
    enum class IndexShare { all, part };

    QString path;                                  // below the repository's top folder; after a rename the new one
    std::optional<QString> oldPath = {};           // only of renames
    Kind kind = Kind::modified;
    bool isSubmodule = false;
    bool isBehind = false;                         // a submodule still at a commit before the recorded one, as after a pull
    bool isOnlyInside = false;                     // a submodule whose changes only it can commit
    bool isOfOperation = false;                    // in conflict, or as a merge or the like has brought it: to throw it away
                                                   // would drop the other side's work
    std::optional<int> additions = {};             // none: not counted, as in binary files. Never to be shown as 0
    std::optional<int> deletions = {};
    std::optional<Stage> stage = {};               // only in the split lists of a status
    bool isStillThere = false;                     // deleted only from the index: the file is also listed as untracked
    QChar indexState = u' ';                       // Git's two letters, with a space for "unchanged"
    QChar worktreeState = u' ';
    std::optional<QString> indexHash = {};         // the staged version

    // How much of the change is staged; none of it, or not a question for this entry: nothing.
    std::optional<IndexShare> indexShare() const;
    // For a file that is listed twice: the staged half of it.
    bool isIndexHalf() const { return stage == Stage::staged || isStillThere; }
    QString committedPath() const { return oldPath.value_or(path); }     // before a rename
    bool operator==(const FileChange&) const = default;
};

// As a file manager sorts: file2 before file10. Every list of changes is shown in this order.
void sortByPath(QList<FileChange>&);
// Sorts them in. Those that the list has already stay as they are there.
void addUntracked(QList<FileChange>& changes, const QList<FileChange>& untracked);

}  // namespace qorv
