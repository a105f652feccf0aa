// Taking projects off the list. Nothing on disk changes.

#pragma once

#include "view/view.h"

#include <QList>
#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace RemovingProjects {

void remove(AppStore&, Project&);                  // with the worktrees that were added for it
void confirmRemove(AppStore&, Project&);           // asks only when programs run in its terminals
void confirmRemoveGroup(AppStore&, const QString& folder, const QList<Project*>& members);
void endingPrograms(AppStore&, const QList<Project*>& leaving, Action remove);

}  // namespace RemovingProjects
}  // namespace qorv
