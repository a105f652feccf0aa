// What the actions that rewrite history have in common: a result that can be taken back, and what to say when Git stops.

#pragma once

#include "git/rewriting/HeadMove.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/task.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

namespace HeadMoves {

// With a button that takes the move back, if there was one; or says which local changes clash, or are not back.
void showMoved(AppStore&, Project&, const QString& message, const HeadMove&);

struct Failed {
    RepoOperation operation;
    Error problem = {};
    Action again = {};                             // the action once more; none: Continue does it
    Action withStash = {};                         // the same with local changes put aside; none: they were, or can't be
    QString stoppedTitle = {}, title = {};         // none: those of the operation
    std::optional<StashEntry> kept = {};           // has edits that the step has put aside, and not brought back
};
// Stopped at conflicts or at an empty commit, kept back by local changes, or simply failed.
Task<> report(AppStore&, std::shared_ptr<Project>, Failed);

}  // namespace HeadMoves
}  // namespace qorv
