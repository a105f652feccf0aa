// Taking one commit out of the checked-out branch. Those after it are made anew.

#pragma once

#include "git/history/Commit.h"

namespace qorv {

class AppStore;
class Project;

namespace Dropping {

void confirm(AppStore&, Project&, const Commit&);

}  // namespace Dropping
}  // namespace qorv
