// Looking for more repositories in what is listed.

#pragma once

#include "platform/tasks/task.h"

#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace NestedRepositories {

void refreshProject(AppStore&, Project&);          // a line's own Refresh: also its icon, worktrees and nested repositories
void refreshGroup(AppStore&, const QString& folder);
Task<int> findNestedRepositories(AppStore&, std::shared_ptr<Project> outer);  // and adds them

}  // namespace NestedRepositories
}  // namespace qorv
