// The small picture beside a project's name.

#include "model/IconSearch.h"
#include "model/Project.h"

namespace qorv {

void Project::loadIcon(bool force) {
    constexpr int mostPixels = 96;
    if (url.isRemote() || needsAccess.peek() || (iconLooked && !force)) return;
    iconLooked = true;
    iconTask.replace(weak_from_this(), [this, folder = url.path()]() -> Task<> {
        icon.set(co_await background([folder] { return IconSearch::find(folder, mostPixels); }, Lane::Quiet));
    });
}

}  // namespace qorv
