// Somebody who wrote commits, for the author filter of a log.

#pragma once

#include <QString>

namespace qorv {

struct LogAuthor {
    QString name;
    QString email = {};
    int commits = 0;                               // in the history that was asked about

    QString authorPattern() const;                 // for `--fixed-strings --author=`
    bool isSame(const LogAuthor& other) const;     // the same person, whatever the counts
    bool operator==(const LogAuthor&) const = default;
};

}  // namespace qorv
