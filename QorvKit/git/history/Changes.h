// Which files a commit or a comparison changed, with the lines added and removed in each.

#pragma once

#include "git/history/Commit.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <QByteArray>
#include <QHash>
#include <QMap>

#include <optional>
#include <utility>

namespace qorv {

int lineCount(QByteArrayView bytes);               // a last line without a line feed counts

namespace Git {

struct ChangedLines {
    std::optional<int> added = {}, removed = {};   // none: a binary file
    bool operator==(const ChangedLines&) const = default;
};
using LineCounts = QMap<QString, ChangedLines>;    // by path

// One commit against its first parent.
QList<FileChange> changesOf(const Commit& commit, const Location& repo);

// Of each of many, in one run.
QList<QList<FileChange>> changesOfEach(const QList<Commit>& commits, const Location& repo);

// Of one commit together with its whole message, in one run.
struct CommitContents {
    QString message;
    QList<FileChange> files;
};
CommitContents contentsOf(const Commit& commit, const Location& repo);

// From one revision to another, or to the working tree with its untracked files.
QList<FileChange> changesSince(const QString& base, const std::optional<QString>& other, const Location& repo);

// What `git diff` finds between the given revisions (one: the working tree), sorted and counted. `paths` narrow it down.
QList<FileChange> diffChanges(const QStringList& revisions, const QStringList& paths, const Location& repo);

// The files that got another name between two revisions: the new ones by the old ones.
QHash<QString, QString> renamesBetween(const QString& before, const QString& now, const Location& repo);

QList<FileChange> parseChanges(QByteArrayView output);                      // `diff --raw --numstat -z`, sorted and counted
LineCounts parseNumstat(QByteArrayView output);                             // `diff --numstat -z`

}  // namespace Git
}  // namespace qorv
