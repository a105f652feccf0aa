// Copies of files that are about to change, on the machine of the repository, and stamps that tell
// afterwards whether somebody else has changed them since.

#pragma once

#include "git/files/Record.h"

namespace qorv::WorkingTree {

Location makeUndoFolder(const Location& repo);     // fresh and empty; belongs to the record that names it

// Where the backup of each path lies in an undo folder. Those of one folder lie together, under their own names: one process can
// copy or move them all, and on a host it is the processes that thousands of files wait for.
QStringList backupPlaces(const QStringList& paths);

// One answer for each path; none: there is nothing. Links stay links and folders come whole, unless only contents are wanted.
QList<std::optional<Location>> copy(const QStringList& paths, const Location& undoFolder, bool contentsOnly,
                                    const Location& repo);

QList<std::optional<Stamp>> stamps(const QStringList& paths, const Location& repo);    // none: nothing there

// For scripts that compare stamps on the host: qv_stamp puts the one of a path into $s as a line, "-" where nothing is. qv_stamps
// prints those of up to `mostTogether` paths.
extern const QString stampFunctions;
inline constexpr qsizetype mostTogether = 250;
QString stampLine(const std::optional<Stamp>& stamp);
std::optional<Stamp> stampIn(const QString& line);

// Lets `command`, "mv" or "cp" with options, bring items of a host to their `places` in one of its folders. For each item a
// letter: '1' is there, 'e' could not be brought, '0' does not exist. Throws as `runOnHost` does.
QString bring(const QString& command, const QStringList& paths, const QStringList& places, const Location& folder,
              const Location& repo);

// Runs lines of a POSIX shell in the repository's folder on its host and answers with one line for each of `count` items.
// Throws `Failure` with what the host said, and when lines are missing.
QStringList runOnHost(const QString& script, qsizetype count, const Location& repo);
QString shellWords(const QStringList& paths);      // quoted, each after a space; none can be taken for an option

}  // namespace qorv::WorkingTree
