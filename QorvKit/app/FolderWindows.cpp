// Windows of single folders: each folder has one, and asking for it again brings it forward.

#include "app/AppDelegate.h"
#include "app/AppWindow.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "settings/ProjectSettings.h"
#include "store/AppStore.h"

namespace qorv {

void AppDelegate::openFolderWindow(const QString& folder, const std::shared_ptr<AppStore>& requester) {
    const QString path = standardPath(folder);
    if (opening.contains(path)) return;
    opening.insert(path);
    spawn(shared_from_this(), [this, path, requester = std::weak_ptr(requester)]() -> Task<> {
        const int depth = Settings::shared().projects.scanDepth.peek();
        const auto place = Location::folder(co_await background([path] { return files::isFile(path) ? parentPath(path) : path; }));
        auto found = co_await background([=] { return SingleRepository::find(place, depth); });
        opening.remove(path);
        if (found) co_return showFolder(std::move(*found));
        auto asking = requester.lock();
        if (!asking || asking == main->store) showMainWindow();
        (asking ? *asking : mainStore()).reportNoRepository(place);
    });
}

void AppDelegate::showFolder(SingleRepository folder) {
    for (const auto& open : folderWindows) {
        if (open->store->single->path() == folder.path()) return open->window.bringForward();
    }
    Window::Options options{.title = lastName(folder.path())};
    for (auto* open : windows()) {                 // as large as the one that it stands beside
        const bool ordinary = !open->window.isFullScreen() && !open->window.isMaximized();
        if (&open->window == keyWindow() && ordinary) options.size = open->window.size();
    }
    folderWindows.push_back(makeWindow(AppStore::make(std::move(folder)), options));
    auto& made = *folderWindows.back();
    made.store->start();
    made.window.bringForward();
}

}  // namespace qorv
