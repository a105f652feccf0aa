// The user's own edits while Git takes a step that would refuse them, commit them, or throw them away.

#pragma once

#include "git/files/Record.h"
#include "git/rewriting/Snapshot.h"
#include "git/stashes/StashEntry.h"
#include "git/status/FileChange.h"
#include "platform/tasks/error.h"

#include <functional>

namespace qorv::Git {

// How the messages of stashes begin whose edits come back by themselves. If the program is killed before that, the next start
// offers them.
inline const char asideMark[] = "Qorvel: ";

struct Carried {
    std::optional<Error> refusal = {};             // why the step was not taken
    std::optional<Error> clash = {};  // why some edits are not back in the files, or only with conflicts: the stash keeps them
};

// Puts these edits aside, takes the step, and brings them back, whether it has succeeded or not: byte for byte, and staged what
// was staged. In files that the step has changed as well, both are joined. During the step a file whose edit is staged is as in
// the last commit, any other as it is staged.
Carried carryEdits(const QList<FileChange>& edits, const QString& message, const std::function<void()>& step,
                   const Location& repo);

// All local changes but those in submodules, which keep their own, and in files in conflict.
QList<FileChange> ownEdits(const Location& repo);
Carried carryChanges(const QString& message, const std::function<void()>& step, const Location& repo);   // with all of them

// The two halves of `carryEdits`, for edits that may have to stay away.
struct Aside {
    EditedFiles files;
    StashEntry copy;                               // the stash in which they are found if the program is killed
    WorkingTree::Record record;
};
Aside putAside(const QList<FileChange>& edits, const QString& message, const Location& repo);
std::optional<Error> bringBack(const Aside& aside, const Location& repo);
// Makes the files what they were, whatever the step has written there. The index stays.
void putBackWhole(const Aside& aside, const Location& repo);

}  // namespace qorv::Git
