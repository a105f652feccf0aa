// Copies of files that are about to change, on the machine of the repository, and stamps that tell afterwards whether somebody else
// has changed them since.

#pragma once

#include "git/Record.h"

namespace qorv::WorkingTree {

Location makeUndoFolder(const Location& repo);     // fresh and empty; belongs to the record that names it

// One answer for each path; none: there is nothing. Links stay links and folders come whole, unless only contents are wanted.
QList<std::optional<Location>> copy(const QStringList& paths, const Location& undoFolder, bool contentsOnly, const Location& repo);

QList<std::optional<Stamp>> stamps(const QStringList& paths, const Location& repo);    // none: nothing there

// For scripts that compare stamps on the host: qv_stamp puts the one of a path into $s as a line, "-" where nothing is.
extern const QString stampFunction;
QString stampLine(const std::optional<Stamp>& stamp);
std::optional<Stamp> stampIn(const QString& line);

// Runs lines of a POSIX shell in the repository's folder on its host and answers with one line for each of `count` items.
// Throws `Failure` with what the host said, and when lines are missing.
QStringList runOnHost(const QString& script, qsizetype count, const Location& repo);
QString shellWords(const QStringList& paths);      // quoted, each after a space; none can be taken for an option

}  // namespace qorv::WorkingTree
