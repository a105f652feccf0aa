// Local changes that a merge or rebase puts aside, and back at the end. Git itself forgets what of them was staged.

#pragma once

#include "git/branches/AssumedFiles.h"
#include "git/committing/AnnouncedFiles.h"
#include "git/rewriting/HeadMove.h"
#include "git/stashes/StagedAgain.h"

#include <functional>
#include <optional>

namespace qorv::Git {

// Has to live as long as the command runs.
class Autostash {
   public:
    // `command`: "merge" or "rebase". The user may have told Git to do it without being asked. Throws
    // when a stash would forget some.
    Autostash(const QString& command, bool isWanted, const Location& repo);

    bool isUsed() const { return announced.has_value(); }
    QStringList options() const { return isUsed() ? QStringList("--autostash") : QStringList(); }         // of the command

   private:
    const AssumedAside assumed;                    // always: a merge that Git calls off throws their edits away
    std::optional<AnnouncedAside> announced;
    std::optional<StagedAgain> staged;
};

// Takes the step, which is never called off half-way, and notes all that it takes to undo it.
HeadMove moveBesideEdits(const QString& command, bool autostash, const std::function<void(const Autostash&)>& step,
                         const Location& repo);

}  // namespace qorv::Git
