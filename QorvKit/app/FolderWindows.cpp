// Windows of single folders: each folder has one, and asking for it again brings it forward.

#include "app/AppDelegate.h"
#include "app/AppWindow.h"
#include "model/Project.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "settings/ProjectSettings.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/Viewing.h"

namespace qorv {

// The path without links in its folders, since Git names a repository that way. None: there is no such file.
static std::optional<QString> fileAt(const QString& path) {
    return files::isFile(path) ? std::optional(join(realPath(parentPath(path)), lastName(path))) : std::nullopt;
}

// Opens the file that the window was asked for, in place of the first change.
static void showFile(const QString& file, AppStore& store) {
    for (const auto& project : store.projects.peek()) {
        const QString root = project->url.path() + '/';
        if (file.startsWith(root)) return Viewing::openFile(store, file.sliced(root.size()), *project);
    }
}

void AppDelegate::openFolderWindow(const QString& folder, const std::shared_ptr<AppStore>& requester) {
    const QString path = standardPath(folder);
    if (opening.contains(path)) return;
    opening.insert(path);
    spawn(shared_from_this(), [this, path, requester = std::weak_ptr(requester)]() -> Task<> {
        const int depth = Settings::shared().projects.scanDepth.peek();
        const auto file = co_await background([path] { return fileAt(path); });
        const auto place = Location::folder(file ? parentPath(path) : path);
        auto found = co_await background([=] { return SingleRepository::find(place, depth); });
        opening.remove(path);
        if (found) {
            AppStore& store = showFolder(std::move(*found));
            co_return file ? showFile(*file, store) : void();
        }
        auto asking = requester.lock();
        if (!asking || asking == main->store) showMainWindow();
        AddingProjects::reportNoRepository((asking ? *asking : mainStore()), place);
    });
}

AppStore& AppDelegate::showFolder(SingleRepository folder) {
    for (const auto& open : folderWindows) {
        if (open->store->single->path() != folder.path()) continue;
        open->window.bringForward();
        return *open->store;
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
    return *made.store;
}

}  // namespace qorv
