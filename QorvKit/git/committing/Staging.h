// Putting changes into the index and taking them out again: whole files, hunks and single lines. No file is ever touched.

#pragma once

#include "git/committing/ChangeLine.h"
#include "git/committing/IndexEntries.h"
#include "git/status/FileChange.h"

#include <QList>
#include <QSet>

namespace qorv::WorkingTree {

// Each path once, with the old ones of renames.
QStringList touchedPaths(const QList<FileChange>& changes);

// A new file that was only announced to Git (`add --intent-to-add`). The index has an empty version of it, which nobody has
// staged and which must never take the place of the file.
bool isAnnounced(const FileChange& change);

IndexSnapshot stage(const QList<FileChange>& changes, const Location& repo);
IndexSnapshot unstage(const QList<FileChange>& changes, const Location& repo);         // back to the last commit

// Stages the lines, or unstages them when the change is the staged half of a file. Refuses when the file is no longer the one
// that they were picked from.
IndexSnapshot stageLines(const QSet<ChangeLine>& lines, const FileChange& change, const Location& repo);

}  // namespace qorv::WorkingTree
