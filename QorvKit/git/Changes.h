// Which files a commit or a comparison changed, with the lines added and removed in each.

#pragma once

#include "git/Commit.h"
#include "git/FileChange.h"
#include "git/RepoStatus.h"
#include "platform/files/location.h"

#include <QByteArray>
#include <QMap>

#include <optional>
#include <utility>

namespace qorv {

int lineCount(QByteArrayView bytes);               // a last line without a line feed counts

namespace Git {

using LineCounts = QMap<QString, std::pair<int, int>>;                       // added and removed lines by path

// One commit against its first parent.
QList<FileChange> changesOf(const Commit& commit, const Location& repo);

// From one revision to another, or to the working tree with its untracked files.
QList<FileChange> changesSince(const QString& base, const std::optional<QString>& other, const Location& repo);

// What `git diff` finds between the given revisions (one: the working tree), sorted and counted. `paths` narrow it down.
QList<FileChange> diffChanges(const QStringList& revisions, const QStringList& paths, const Location& repo);

// Counts the lines of the untracked files in the list, as far as they are regular, small and no binaries.
void countUntrackedLines(QList<FileChange>& changes, const Location& repo);

// These two never fail: what cannot be counted stays without counts.
void addLineCounts(RepoStatus& status, const Location& repo);
void addSplitLineCounts(RepoStatus& status, const Location& repo);

QList<FileChange> parseChanges(QByteArrayView output);                      // `diff --raw --numstat -z`, sorted and counted
LineCounts parseNumstat(QByteArrayView output);                             // `diff --numstat -z`; binaries are left out

}  // namespace Git
}  // namespace qorv
