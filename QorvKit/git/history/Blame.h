// Which commit last changed each line of a file.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>
#include <QDateTime>
#include <QList>
#include <QString>

#include <optional>

namespace qorv {

struct Blame {
    struct Entry {                                 // one commit
        QString hash;
        QString author = {};
        QString email = {};
        QDateTime date = {};                       // in the year 1 when Git told none
        QString summary = {};
        bool operator==(const Entry&) const = default;
    };

    QList<Entry> entries = {};                     // in the order of their first lines
    QList<int> lines = {};                         // index of the entry for each line; -1: not committed yet
    bool operator==(const Blame&) const = default;
};

namespace Git {

Blame blame(const QString& path, const std::optional<QString>& revision, const Location& repo);   // none: the working tree
Blame parseBlame(QByteArrayView output);           // `blame --porcelain`

}  // namespace Git
}  // namespace qorv
