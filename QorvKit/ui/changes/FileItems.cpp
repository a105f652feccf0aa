/*
 * Adds the entries for one path, given relative to the project's folder, and returns them for the
 * caller to append.
 */
#include "ui/changes/FileItems.h"

#include "model/Project.h"
#include "platform/desktop/desktop.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/EditorLauncher.h"

namespace qorv {

Menu fileItems(const QString& path, const Project& project, AppStore& store) {
    Menu menu;
    EditorLauncher::addMenuItem(store, menu, project.url, path);
    // The file manager needs a path on this machine, so a remote project gets no such entry.
    if (!project.url.isRemote()) {
        menu.push_back({.title = say("Show in File Manager", "在文件管理器中显示"),
                        .run = [file = join(project.url.path(), path)] { showInFileManager({file}); }});
    }
    // Copies the relative path as it was given. The store is held by reference and must outlive
    // the menu.
    menu.push_back({.title = say("Copy Path", "复制路径"),
                    .run = [&store, path] { store.copyToPasteboard(path); }});
    return menu;
}

}  // namespace qorv
