// What the actions that rewrite history have in common: a result that can be taken back, and what to say when Git stops.

#pragma once

#include "git/branches/HeadMove.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/task.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

namespace HeadMoves {

// With a button that takes the move back, if there was one.
void showMoved(AppStore&, Project&, const QString& message, const HeadMove&);

struct Failed {
    RepoOperation operation;
    Error problem;
    Action again = {};                             // the action once more; none: Continue does it
    Action withStash = {};                         // the same with local changes put aside; none: they were, or can't be
    QString stoppedTitle = {}, title = {};         // none: those of the operation
};
// Stopped at conflicts or at an empty commit, kept back by local changes, or simply failed.
Task<> report(AppStore&, std::shared_ptr<Project>, Failed);

struct Carried {
    HeadMove move;
    QStringList unmerged = {};                     // local changes that clash after they were put back; Git calls that a success
    std::optional<QString> staged = {};            // the stash with what was staged, if that clashes
};
// Runs on a worker, behind an engine function that may have put local changes aside.
Carried lookForClashes(const HeadMove&, const Location& repo);
// Instead of `showMoved` where local changes may clash.
void showCarried(AppStore&, Project&, const QString& message, const Carried&);
QString withStaged(const QString& message, const std::optional<QString>& stash);

}  // namespace HeadMoves
}  // namespace qorv
