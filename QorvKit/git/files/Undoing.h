// Taking back a change that left a record.

#pragma once

#include "git/files/Record.h"
#include "platform/tasks/error.h"

#include <QMap>

#include <optional>

namespace qorv::WorkingTree {

struct UndoOutcome {
    QMap<QString, std::optional<Stamp>> restored = {};     // paths that are as they were before, and their stamps now
    QMap<QString, std::optional<Stamp>> before = {};       // the stamps of `restored` paths before the change, for `follow`
    bool hasIndexBack = false;                     // staged versions were put back
    int stale = 0;  // items that were left alone, since somebody has changed them or their copy is gone
    int failed = 0;  // items that could not be put back, say on a full disk: undoing `rest` again may help
    // What was not put back. It shares the folders of the record: discard neither of them as long as this may still be needed.
    // None: all was put back, and the record can be discarded.
    std::optional<Record> rest = {};
    std::optional<Error> error = {};               // why the first item could not be put back; changes by others are no error
};

// Puts back each file that is still as the change has left it, and its staged version with it. Never throws, and can't be called
// off.
UndoOutcome undo(const Record& record);

// An undo gives files new times, by which they would count as changed for older records. So tell those that are left, the latest
// first. Each takes what concerns it, and leaves the rest in `news` for the next.
void follow(Record& older, UndoOutcome& news);

// Undoes even what others have changed since. `replaced` can bring their versions back.
struct ForcedUndo {
    UndoOutcome outcome;
    Record replaced;
};
ForcedUndo undoAnyway(const Record& rest);         // throws while nothing has changed

}  // namespace qorv::WorkingTree
