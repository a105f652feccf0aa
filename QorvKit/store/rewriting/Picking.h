// Applying the changes of commits to the current branch once more, or taking them out of it by new commits.

#pragma once

#include "git/history/Commit.h"

#include <QList>

namespace qorv {

class AppStore;
class Project;

namespace Picking {

// Merge commits are left out, and those that make no difference. Newest first.
void cherryPick(AppStore&, Project&, const QList<Commit>&);
void revert(AppStore&, Project&, const QList<Commit>&);

}  // namespace Picking
}  // namespace qorv
