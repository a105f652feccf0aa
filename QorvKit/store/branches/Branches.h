// Renaming and deleting branches, here and on remotes, and the way back.

#pragma once

#include "git/branches/GitRef.h"

namespace qorv {

class AppStore;
class Project;

namespace Branches {

void askRename(AppStore&, Project&, const GitRef&);          // a local one
void askRenameCurrent(AppStore&, Project&);

void remove(AppStore&, Project&, const GitRef&);             // a local one; asks when commits would be lost
void confirmRemoveFromRemote(AppStore&, Project&, const GitRef&);

}  // namespace Branches
}  // namespace qorv
