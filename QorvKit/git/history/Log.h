// The commit log: its messages and the record format that all lists of commits share.

#pragma once

#include "git/Git.h"
#include "git/history/Commit.h"
#include "platform/files/location.h"

#include <QByteArray>

#include <optional>
#include <utility>
#include <vector>

namespace qorv::Git {

// Newest first, with their whole messages; revisions that are gone are left out. To page through a
// log, open a `CommitStream`.
QList<Commit> logWithBodies(const QStringList& revisions, int maxCount, const Location& repo);
QString message(const QString& revision, const Location& repo);              // the full message; empty on failure

// How many commits only `a` and only `b` can reach.
std::optional<std::pair<int, int>> aheadBehind(const QString& a, const QString& b, const Location& repo);

// Arguments after `log` that make Git print records for `parseLog`.
QStringList recordFormat();
QStringList recordFormatWithBodies();
QStringList recordFormatWithNames();               // for `--name-only`: a path follows the record
// Runs `git log`; paths mean exactly the files of that name. In a repository without commits, and for a revision that does
// not exist, the output is empty.
QByteArray runLog(const QStringList& arguments, const Location& repo);
// Without a commit, or with a revision that is gone, there is nothing to list. What else ends a log is a failure to tell.
bool meansNothingToList(const Failure&);

// A message may contain every control character but NUL, even a whole forged record. Only `logRecords` knows where records
// end; it takes separators after each record or before it, ended by NUL (with `-z`) or by a line feed.
std::vector<QByteArrayView> logRecords(QByteArrayView output);
struct LogRecord {
    QByteArrayView hash, parents, author, email, date, refs, subject, message;
    bool hasMessage;                               // the whole one, and no subject
};
std::optional<LogRecord> splitRecord(QByteArrayView record);                 // nothing for what is no record
std::optional<Commit> parseCommit(QByteArrayView record);                    // nothing for what is no commit
QList<Commit> parseLog(QByteArrayView output);

}  // namespace qorv::Git
