/*
 * Builds menu items whose actions run later, when the user picks one, so it matters what they hold
 * on to. They refer to the store, which has to outlive the menu, but copy folders and keys and
 * share ownership of projects. groupMenu() is complete, while projectItems() makes only the first
 * part of a menu, to which ProjectRow adds its own.
 */
#include "ui/sidebar/ProjectMenus.h"

#include "model/Project.h"
#include "platform/desktop/edition.h"
#include "platform/text/language.h"
#include "remote/SSHLocation.h"
#include "store/AppStore.h"
#include "store/EditorLauncher.h"
#include "store/Groups.h"
#include "store/NestedRepositories.h"
#include "store/SidebarTree.h"
#include "store/Tabs.h"
#include "store/Viewing.h"

namespace qorv {

MenuItem asideItem(const QString& key, AppStore& store) {
    // Read once when the menu is built. The action sets the opposite of this value and does not
    // toggle, so it does what its title says even if the project was moved meanwhile.
    const bool aside = store.setAsideProjects.peek().contains(key);
    return {
        .title = aside ? say("Move Out of Less Used", "移出不常用") : say("Move to Less Used", "移到不常用"),
        .run = [&store, key, aside] { SidebarTree::setAside(store, key, !aside); },
    };
}

Menu groupMenu(const QString& folder, AppStore& store) {
    // Copies `folder` into the action, as the reference may be gone by the time it runs.
    const auto item = [&](const QString& title, auto run) {
        return MenuItem{.title = title, .run = [&store, folder, run] { run(store, folder); }};
    };
    Menu menu{
        item(say("Show Changes of All Repositories", "查看所有仓库的改动"),
             [](auto& store, auto& folder) { Groups::openGroup(store, folder); }),
        item(say("Copy Path", "复制路径"),
             [](auto& store, auto& folder) { store.copyToPasteboard(displayLocation(Location::fromProjectKey(folder))); }),
        item(say("Refresh", "刷新"), [](auto& store, auto& folder) { NestedRepositories::refreshGroup(store, folder); }),
        MenuItem::separator(),
        asideItem(folder, store),
        item(say("Ungroup", "取消分组"), [](auto& store, auto& folder) { SidebarTree::ungroup(store, folder); }),
        item(say("Remove from Qorvel…", "从 Qorvel 中移除…"), [](auto& store, auto& folder) { Tabs::removeTab(store, folder); }),
    };
    // Marks the removal, which has to stay the last item of the list above.
    menu.back().destructive = true;
    if (const auto place = Location::fromProjectKey(folder); !place.isRemote()) {
        // Goes right after the first item, and only for folders on this computer.
        menu.insert(menu.begin() + 1, {.title = say("Show in File Manager", "在文件管理器中显示"),
                                       .run = [&store, place] { Viewing::revealInFileManager(store, place); }});
    }
    return menu;
}

MenuItem projectItem(const QString& title, Project& project, AppStore& store, std::function<void(AppStore&, Project&)> run) {
    // Keeps the project alive as long as the item exists, even if the store lets go of it. The
    // project has to be owned by a shared pointer already, or shared_from_this() throws.
    auto act = [&store, project = project.shared_from_this(), run = std::move(run)] { run(store, *project); };
    return {.title = title, .run = act};
}

Menu projectItems(Project& project, AppStore& store) {
    const auto item = [&](const QString& title, auto run) { return projectItem(title, project, store, run); };
    Menu menu;
    // A remote project gets only the two items below, as there is no local folder to open.
    if (!project.url.isRemote()) {
        if (edition() == Edition::direct) menu.push_back(item(EditorLauncher::openProjectTitle(), EditorLauncher::openFolder));
        menu.push_back(item(say("Show in File Manager", "在文件管理器中显示"), [](auto& store, auto& project) {
            Viewing::revealInFileManager(store, project.url);
        }));
    }
    menu.push_back(item(say("Copy Path", "复制路径"), [](auto& store, auto& project) {
        store.copyToPasteboard(displayLocation(project.url));
    }));
    menu.push_back(item(say("Refresh", "刷新"), [](auto& store, auto& project) {
        NestedRepositories::refreshProject(store, project);
    }));
    return menu;
}

}  // namespace qorv
