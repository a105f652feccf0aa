/*
 * Makes a plus button that adds projects on a click and repeats that in its context menu.
 */
#include "ui/sidebar/AddProjectButton.h"

#include "platform/text/language.h"
#include "store/AddingProjects.h"
#include "store/CommandKeys.h"
#include "ui/controls/IconButton.h"

namespace qorv {

View AddProjectButton(AppStore& store) {
    const Action add = [&store] { AddingProjects::chooseProjectsToAdd(store); };
    const auto overSSH = buildCommand("project.addSSH", store);
    // A command may be absent or lack an action; either drops the SSH entry and the hint about it.
    const bool hasSSH = overSSH && overSSH->action;
    // Copies what it needs, as it can run after this function returns. The store is still held by
    // reference.
    const auto menu = [=] {
        Menu menu{{.title = say("Add Project…", "添加项目…"), .run = add}};
        if (hasSSH) menu.push_back({.title = say("Add Repository over SSH…", "通过 SSH 添加仓库…"), .run = overSSH->action});
        return menu;
    };
    const QString help = CommandKeys::titleWithShortcut(store, say("Add Project", "添加项目"), "project.add");
    return IconButton{
        .symbol = "plus",
        .help = hasSSH ? help + say(" · right-click for SSH", " · 右键可通过 SSH 添加") : help,
        .size = 12,
        .action = add,
    }.contextMenu(menu);
}

}  // namespace qorv
