// Taking submodules to the commits that their repository has recorded. Git leaves them where they are when it pulls or checks out.

#pragma once

#include "git/status/FileChange.h"
#include "platform/windows/menu.h"

namespace qorv {

class AppStore;
class Project;

namespace Submodules {

// The item for those among the changes that stand at another commit. None: there are none.
std::optional<MenuItem> updateItem(AppStore&, Project&, const QList<FileChange>& changes);

}  // namespace Submodules
}  // namespace qorv
