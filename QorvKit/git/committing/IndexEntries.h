// What the index holds for single paths. Read before and after a step, it lets the step be undone without touching a file.
//
// Long lists of paths go to Git as input, not as arguments: it compares every argument with every file of the index, which
// takes seconds for ten thousand. An environment with GIT_INDEX_FILE leads a function to another index.

#pragma once

#include "platform/files/location.h"
#include "platform/processes/environment.h"

#include <QByteArray>
#include <QMap>
#include <QSet>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::WorkingTree {

// "100644,<object>" by path; none where the path is not in the index, or only in conflict.
using IndexEntryMap = QMap<QString, std::optional<QString>>;

struct IndexSnapshot {
    IndexEntryMap before, after;                   // of the same paths
    bool operator==(const IndexSnapshot&) const = default;
};

// Every path is a key of the answer.
IndexEntryMap indexEntries(const QStringList& paths, const Location& repo, const Environment& environment = {});

// The same for undo, with all that writing it brings back. A path in conflict has all its sides, "100644,<object>,1
// 100644,<object>,2"; ",S" marks a file that is not checked out, and ",N" one that was only announced.
IndexEntryMap indexState(const QStringList& paths, const Location& repo);

bool isSkipped(const std::optional<QString>& state);       // its file is not checked out
bool isEmptyFile(const std::optional<QString>& entry);

// All of them or, when it throws, none. A path without an entry leaves the index; its file stays.
void writeIndexEntries(const IndexEntryMap& entries, const Location& repo, const Environment& environment = {});

// The same for scripts: the input of `update-index -z --index-info`, and the paths that need their marks afterwards. The length
// of the repository's object names counts where all entries go.
struct IndexInfo {
    QByteArray lines;
    QStringList skipped, announced;
};
IndexInfo indexInfo(const IndexEntryMap& entries, qsizetype nameLength = 40);
QByteArray joined(const QStringList& paths);       // each ended by a NUL, as `--stdin -z` wants them

// Takes each path into the index as the disk has it, ignored or not; what is gone there leaves the index. All or none.
// Answers with the entries of other paths that made way: a file where there is a folder now, or the reverse.
IndexEntryMap addToIndex(const QStringList& paths, const Location& repo, const Environment& environment = {});

// The same on a host, with the state before and after it, in one exchange: a tick is answered there after a single way and back.
// None when it takes more than that, as for a file in the place of a folder; then nothing has changed.
std::optional<IndexSnapshot> addOnHost(const QStringList& paths, const Location& repo);

// The entries of a path in two versions of the whole tree that differ there.
struct EntryChange {
    std::optional<QString> from, to;
    bool inConflict = false;                       // then `to` is none, although the path is not deleted
};
// From a commit to the index; none: from nothing, as before the first commit.
QMap<QString, EntryChange> stagedChanges(const std::optional<QString>& commit, const Location& repo);
QStringList stagedCommand(const std::optional<QString>& commit);           // for one exchange with others, and its output
QMap<QString, EntryChange> parseStaged(const QByteArray& output);
QSet<QString> unstagedChanges(const Location& repo);                     // paths of tracked files that may differ from the index
QMap<QString, EntryChange> changesBetween(const QString& from, const QString& to, const Location& repo);     // commits or trees

// Makes the index agree with the last commit for these paths. The answer also covers others that made way.
IndexSnapshot resetIndex(const QStringList& paths, const Location& repo);

// Replaces whatever stands in their places.
void writeFilesFromIndex(const QStringList& paths, const Location& repo);

// Lets the index learn the times of files whose contents it knows. Without that some commands take a file that was saved
// unchanged for a changed one, and others read it each time.
void refreshIndex(const Location& repo);

}  // namespace qorv::WorkingTree
