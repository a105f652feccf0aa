// The small picture beside a project's name.

#include "model/IconSearch.h"
#include "model/Project.h"
#include "remote/BrokenLine.h"

namespace qorv {

void Project::loadIcon(bool force) {
    constexpr int mostPixels = 96;
    if (needsAccess.peek() || (iconLooked && !force)) return;
    if (url.isRemote() && !hasLoaded.peek()) return;           // its changes come first; then the refresh asks again
    iconLooked = true;
    iconTask.replace(weak_from_this(), [this]() -> Task<> {
        if (!url.isRemote())
            co_return icon.set(
                co_await background([folder = url.path()] { return IconSearch::find(folder, mostPixels); }, Lane::Quiet));
        try {
            icon.set(co_await untilAnswered(url, [repo = url] { return IconSearch::findOnHost(repo, mostPixels); }));
        } catch (const Error&) {                   // letters stand in its place
        }
    });
}

}  // namespace qorv
