// How the user wants files to be committed where that differs from the default.

#pragma once

#include "git/committing/SeenChange.h"

#include <QHash>
#include <QString>

namespace qorv {

struct CommitChoices {
    QHash<QString, bool> ticks;                    // by path
    // By path, the changes of which something is left out: of ticked files some lines, of others all.
    // Those that are away are remembered, too.
    QHash<QString, SeenChange> leftOut;
    bool operator==(const CommitChoices&) const = default;
    bool isEmpty() const { return ticks.isEmpty() && leftOut.isEmpty(); }
    bool isSharedWith(const CommitChoices& other) const {                // the very same, however many there are
        return ticks.isSharedWith(other.ticks) && leftOut.isSharedWith(other.leftOut);
    }
};

}  // namespace qorv
