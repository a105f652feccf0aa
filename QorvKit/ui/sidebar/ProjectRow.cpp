/*
 * Draws one repository of the project list and builds its menu. What depends on the list as a
 * whole, such as depth, folder and whether it can move, is handed in by ProjectList; everything
 * else is read from the project and the store. body() puts the parts in a row, and parts with
 * nothing to tell give `nothing`. Clicks and menu items change the store, not the row.
 */
#include "ui/sidebar/ProjectRow.h"

#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "remote/SSHLocation.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "store/ProjectNames.h"
#include "store/RemovingProjects.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"
#include "store/branches/Worktrees.h"
#include "themes/ChromeColors.h"
#include "ui/controls/CountBadge.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/ProjectAvatar.h"
#include "ui/sidebar/BranchLabel.h"
#include "ui/sidebar/ProjectMenus.h"
#include "ui/sidebar/SidebarLine.h"
#include "ui/terminal/TerminalMarks.h"

namespace qorv {

using namespace view;

bool ProjectRow::isCollapsed() const { return store->collapsedProjects->contains(project->key); }

View ProjectRow::body() {
    // Changes of the projects folded away below this one, so that folding does not hide them. With
    // 3 changes of its own and 2 folded away the badge shows 5, and the tool tip accounts for the
    // 2.
    int folded = SidebarTree::hiddenChangeCount(*store, *project);
    // Below a folder the title is the rest of the path, cut at the left when it is too long, so
    // that its end stays readable. A plain name is cut at the right.
    QString title = folder ? project->keySuffix(*folder) : shownName(*project, *store);
    return SidebarLine({
        isInTree ? disclosure() : nothing,
        picture(),
        VStack({.spacing = 1, .align = Align::Left}, {
            Text(shownPath(title)).font(pt(13), Medium).color(chrome().textPrimary)
                .lines(1).elide(folder ? Qt::ElideLeft : Qt::ElideRight),
            BranchLabel{.project = project},
        }).expandWidth(Align::Left),
        remoteMark(),
        terminalSign(*project, *store),
        message(),
        state(int(project->status->changes.size()) + folded),
    }, isSelected, hovering, [this] { Viewing::select(*store, *project); })
        .toolTip(toolTip(folded)).contextMenu([this] { return menu(); });
}

View ProjectRow::disclosure() {
    // The gap keeps the room of the arrow, so that rows without children line up with the others.
    // In a flat list body() leaves out both.
    View arrow = hasChildren ? Disclosure(!isCollapsed(), [this] { SidebarTree::toggleProjectCollapsed(*store, *project); })
                             : Gap(len(12));
    // Each level moves the row in by len(14): where that is 14, depth 2 gives 2 * 14 - 3 = 25.
    return arrow.padding({.left = len(14) * depth - 3, .right = -5});
}

View ProjectRow::picture() {
    // A worktree gets a plain tile and returns before the avatar, so its icon is not loaded. For
    // others loading waits until the picture appears.
    if (*project->worktreeOf) return ProjectTile("square.on.square", 24, 11);
    return ProjectAvatar{.name = project->name, .icon = project->icon, .size = 24}.onAppear([this] { project->loadIcon(false); });
}

View ProjectRow::remoteMark() const {
    auto target = project->url.sshTarget();
    if (!target) return nothing;
    const QString place = fill(say("on %1, over SSH", "在 %1 上，通过 SSH"), target->address());
    return Symbol("network", pt(10), Medium).color(chrome().textTertiary).toolTip(place).label(place);
}

// A mark for a dialog about this repository that waits at the foot of the window, such as of a commit that has failed. Nobody may
// be looking there.
View ProjectRow::message() const {
    // One mark for the first waiting dialog of this project, null if there is none. Its colour
    // tells mere information from what needs attention.
    const auto* late = store->lateDialogs->firstOf(*project);
    if (!late) return nothing;
    const QString told = late->request.title + say(" · It waits at the foot of the window", " · 在窗口底部等待");
    const QColor tint = late->request.style == DialogRequest::Style::info ? chrome().accent : chrome().warning;
    return Symbol(late->request.symbol, pt(11), Semibold).color(tint).toolTip(told).label(told);
}

View ProjectRow::state(int changes) const {
    // An error takes the place of the badge, so no number stands beside a repository that could
    // not be read.
    if (const auto& error = *project->errorMessage) {
        const QString told = unreadableTip(*error, project->url);
        return Symbol("exclamationmark.triangle.fill", pt(11)).color(tones::orange.in(darkAppearance()))
            .toolTip(told).label(told);
    }
    return changes > 0 ? CountBadge(changes, isSelected) : nothing;
}

QString ProjectRow::toolTip(int foldedChanges) const {
    QString place = shownPath(displayLocation(project->url));
    if (foldedChanges > 0)
        return place + '\n' + counted(foldedChanges, say("1 change folded away under it", "折叠起来的项目里有 1 处改动"),
                                       say("%1 changes folded away under it", "折叠起来的项目里有 %1 处改动"));
    return *project->worktreeOf ? "Worktree · " + place : place;
}

// Starts with the shared items and adds what only a row knows. The order of lines matters:
// menu.back() always means the item pushed just before it.
Menu ProjectRow::menu() const {
    const auto item = [this](const QString& title, auto run) { return projectItem(title, *project, *store, run); };
    Menu menu = projectItems(*project, *store);
    menu.push_back(MenuItem::separator());
    // Worktree items need a local repository that can be accessed; removal is offered only on a
    // worktree itself.
    if (!project->url.isRemote() && !project->needsAccess) {
        menu.push_back(item(say("New Worktree…", "新建 worktree…"), Worktrees::askNew));
        if (*project->worktreeOf) {
            menu.push_back(item(say("Remove Worktree", "删除 worktree"), Worktrees::remove));
            menu.back().destructive = true;
        }
        menu.push_back(MenuItem::separator());
    }
    // hasChildren is also false during a search, when nothing can be folded.
    if (hasChildren) {
        menu.push_back(item(isCollapsed() ? say("Expand", "展开") : say("Collapse", "折叠"), [](auto& store, auto& project) {
            SidebarTree::toggleProjectCollapsed(store, project);
        }));
    }
    // What follows would move, set aside or remove the project on its own, which makes no sense
    // for a derived one.
    if (*project->isDerived) return menu;          // it comes and goes with its repository

    menu.push_back(item(say("Move Up", "上移"), [](auto& store, auto& project) { SidebarTree::moveProject(store, project, -1); }));
    // Holds a copy of the flag and not the row, so it can be asked after the row has been rebuilt.
    menu.back().enabled = [can = canMoveUp] { return can; };
    menu.push_back(item(say("Move Down", "下移"), [](auto& store, auto& project) { SidebarTree::moveProject(store, project, 1); }));
    menu.back().enabled = [can = canMoveDown] { return can; };
    // Only top lines are set aside; nested ones go with the line they stand under.
    if (depth == 0) menu.push_back(asideItem(project->key, *store));
    menu.push_back(MenuItem::separator());
    menu.push_back(item(say("Remove from Qorvel", "从 Qorvel 中移除"), [](auto& store, auto& project) {
        RemovingProjects::confirmRemove(store, project);
    }));
    menu.back().destructive = true;
    return menu;
}

}  // namespace qorv
