// The variables that child processes get, and the programs they find through them.
//
// A program started from a desktop inherits a shorter search path than a terminal has. So the user's login shell is asked
// once, in the background, and its folders come first for every child.

#pragma once

#include <QString>
#include <QStringList>

#include <chrono>
#include <map>
#include <optional>

namespace qorv {

using Environment = std::map<QString, QString>;

void startLoginPathProbe();                        // once at start; returns at once, later calls do nothing

// What we inherited, filtered, with the login shell's search path in front as soon as that is known. Workers wait at most so
// long for it, the main thread never does.
Environment processEnvironment(double waitSeconds = 0);

// Without the names that no child may inherit: those that tie Git to one repository, when we were started from a hook.
Environment filteredEnvironment(Environment);

// A path (with "~") when it is executable; a bare name from the folders of its PATH, then from the usual places for tools.
std::optional<QString> findExecutable(const QString& name, const Environment&);

QString mergePathLists(const QStringList& lists);  // each entry once, at its first place; empty ones dropped

// The search path that `shell` has after its start-up files; killed after `limit`. Blocks.
std::optional<QString> resolveLoginPath(const QString& shell, Environment, std::chrono::milliseconds limit);

bool hasLocale(const QString& name);

}  // namespace qorv
