// Moving the checked-out branch to another commit.

#pragma once

#include "git/history/Commit.h"

namespace qorv {

class AppStore;
class Project;

namespace Resetting {

void confirm(AppStore&, Project&, const Commit& to);         // tells what leaves the branch, and asks what becomes of the changes

}  // namespace Resetting
}  // namespace qorv
