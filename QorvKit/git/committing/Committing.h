// Commits made from the working tree: of what is staged, of ticked files, of ticked files with some lines left out, and the
// one that concludes a merge.
//
// When one of these functions throws, there is no new commit. What goes wrong once it exists is told by the result.

#pragma once

#include "git/committing/CommitResult.h"
#include "git/committing/FileVersions.h"
#include "git/committing/SeenChange.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <QList>

namespace qorv::WorkingTree {

struct PartialFile {
    FileChange change;
    SeenChange seen;                               // with the lines that the commit leaves out
    bool seemsWhole = false;                       // it had none of them when it was last looked at, but they may come back
};

CommitResult commitStaged(const QString& message, bool amend, const Location& repo);

// What is staged of other files stays staged, and out of the commit.
CommitResult commitFiles(const QList<FileChange>& changes, const QString& message, bool amend, const Location& repo);
CommitResult commitPartial(const QList<FileChange>& whole, const QList<PartialFile>& partial, const QString& message, bool amend,
                           const Location& repo);

// Concludes the merge with everything that it has staged, and with what was edited in these files.
CommitResult commitMerge(const QList<FileChange>& whole, const QList<PartialFile>& partial, const QString& message,
                         const Location& repo);

// Stages what was edited in these files since the operation has stopped. `versions` has those beside which lines were left out.
void addToMerge(const QList<FileChange>& whole, const QList<PartialFile>& partial,
                FileVersions (*versions)(const FileChange&, const Location&), const Location& repo);

// Takes the last commit back; its changes are staged then. Answers with its message, which has what hooks have added: the next
// commit is to keep its "Change-Id". Refuses when HEAD has moved since, or when it was pushed.
QString undoCommit(const CommitResult& commit, const Location& repo);

}  // namespace qorv::WorkingTree
