// How the user wants files to be committed where that differs from the default.

#pragma once

#include "git/committing/SeenChange.h"

#include <QHash>
#include <QString>

namespace qorv {

struct CommitChoices {
    QHash<QString, bool> ticks;                    // by path. Without one a file stays out with all that comes
    // By path, the changes of which something is left out: of files without a tick all, of others some lines or each of them.
    // Those that are away are remembered, too; until they are back, the tick of their file says nothing.
    QHash<QString, SeenChange> leftOut;
    // By path, what the last commit has left out of its files. The next one takes it, an amendment of that one does not.
    QHash<QString, SeenChange> leftOutOfLast = {};
    bool operator==(const CommitChoices&) const = default;
    bool isEmpty() const { return ticks.isEmpty() && leftOut.isEmpty() && leftOutOfLast.isEmpty(); }
    bool isSharedWith(const CommitChoices& other) const {                // the very same, however many there are
        return ticks.isSharedWith(other.ticks) && leftOut.isSharedWith(other.leftOut) &&
               leftOutOfLast.isSharedWith(other.leftOutOfLast);
    }
};

}  // namespace qorv
