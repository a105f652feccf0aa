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
    int stale = 0;                                 // left alone: somebody has changed them since, or their copy is gone
    int failed = 0;                                // left alone by a full disk, a lost connection, …: undoing `rest` may help
    // What was not put back, with all folders of the record: as long as somebody wants it, discard neither it nor the record.
    // None: all was put back, and the record can be discarded.
    std::optional<Record> rest = {};
    std::optional<Error> error = {};               // the first reason, but for changes of others
};

// Puts back each file, and what the index had of it, that is still as the change left it. Never throws, and cannot be called off.
UndoOutcome undo(const Record& record);

// Files that an undo puts back have new times. Tell the records that are left, the latest first, or those files would count as
// changed for them. Each takes in what concerns it, and leaves in `news` what is for those before it.
void follow(Record& older, UndoOutcome& news);

// `undo`, whatever others have changed since. `replaced` brings their versions back.
struct ForcedUndo {
    UndoOutcome outcome;
    Record replaced;
};
ForcedUndo undoAnyway(const Record& rest);         // throws while nothing has changed

}  // namespace qorv::WorkingTree
