// Which lines of the shown file go into the next commit.

#pragma once

#include "diff/EditableText.h"
#include "diff/Hunk.h"
#include "git/status/Inclusion.h"

#include <QSet>

namespace qorv {

struct CommitTicks {
    bool included = true;                          // false: nothing of the file
    QSet<int> removed = {}, added = {};            // lines left out: of the left side, of the right side
    bool operator==(const CommitTicks&) const = default;

    bool leavesOut(Side side, int line) const { return !included || (side == Side::left ? removed : added).contains(line); }
    Inclusion inclusionOf(const Hunk& hunk) const;
    CommitTicks after(const QList<LineEdit>&) const;           // of the right side
};

}  // namespace qorv
