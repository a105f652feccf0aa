// How the user wants files to be committed where that differs from the default.

#pragma once

#include "git/committing/ChangeLine.h"

#include <QHash>
#include <QSet>
#include <QString>

namespace qorv {

struct CommitChoices {
    QHash<QString, bool> ticks;                    // by path
    QHash<QString, QSet<ChangeLine>> leftOut;      // lines of ticked files, never empty
    bool operator==(const CommitChoices&) const = default;
    bool isSharedWith(const CommitChoices& other) const {                // the very same, however many there are
        return ticks.isSharedWith(other.ticks) && leftOut.isSharedWith(other.leftOut);
    }
};

}  // namespace qorv
