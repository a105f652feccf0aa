// The user's own edits while Git takes a step that would refuse them, commit them, or throw them away.

#pragma once

#include "git/branches/Snapshot.h"
#include "git/branches/StashEntry.h"
#include "git/files/Record.h"
#include "git/status/FileChange.h"
#include "platform/tasks/error.h"

#include <functional>

namespace qorv::Git {

// So begin the messages of stashes with edits that come back by themselves, unless the program is killed
// meanwhile: the next start offers them.
inline const char asideMark[] = "Qorvel: ";

struct Carried {
    std::optional<Error> refusal = {};             // why the step was not taken
    std::optional<Error> clash = {};               // why some edits are not back, or only with conflicts: the stash keeps them
};

// Puts these edits aside, takes the step, and brings them back whatever has become of it: byte for byte, and staged what
// was staged. In files that the step has changed as well, both are joined. Meanwhile a file is as the last commit has it
// where its edit is a staged one, else as it is staged.
//
// Throws when they cannot be put aside; then nothing has changed.
Carried carryEdits(const QList<FileChange>& edits, const QString& message, const std::function<void()>& step,
                   const Location& repo);

// All there are, but for submodules, which keep their own, and files in conflict.
QList<FileChange> ownEdits(const Location& repo);
Carried carryChanges(const QString& message, const std::function<void()>& step, const Location& repo);   // with all of them

// The two halves of it, for edits that may stay away.
struct Aside {
    EditedFiles files;
    StashEntry copy;                               // for whoever looks for them should all of this be killed
    WorkingTree::Record record;
};
Aside putAside(const QList<FileChange>& edits, const QString& message, const Location& repo);
std::optional<Error> bringBack(const Aside& aside, const Location& repo);
// The files as they were, whatever the step has made of them; the index stays.
void putBackWhole(const Aside& aside, const Location& repo);

}  // namespace qorv::Git
