// Somebody who wrote commits, for the author filter of a log.

#pragma once

#include "platform/files/location.h"

#include <QList>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

struct LogAuthor {
    QString name;
    QString email = {};
    int commits = 0;                               // in the history that was asked about

    QStringList logOptions() const;                // that make `git log` list only this person's commits
    bool isSame(const LogAuthor& other) const;     // the same person, whatever the counts
    bool operator==(const LogAuthor&) const = default;
};

// One entry for each person, the busiest first, however names and addresses were spelled. The name with most commits stays.
QList<LogAuthor> joinedAuthors(const QList<LogAuthor>&);

namespace Git {

// Both answer with nothing when Git fails.
QList<LogAuthor> authors(const QStringList& revisions, const Location& repo);   // the busiest first; no revisions: HEAD
std::optional<LogAuthor> identity(const Location& repo);                        // who the user is for this repository

}  // namespace Git
}  // namespace qorv
