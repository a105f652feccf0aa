/*
 * Draws the line of a group with its name, repository count and change badge, and opens the group
 * on a click. The folded state is kept in the store under the folder, so the arrow, the icon and
 * the menu entry follow the same value.
 */
#include "ui/sidebar/GroupRow.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/ProjectNames.h"
#include "store/SidebarTree.h"
#include "themes/ChromeColors.h"
#include "ui/controls/CountBadge.h"
#include "ui/controls/ProjectAvatar.h"
#include "ui/sidebar/ProjectCounts.h"
#include "ui/sidebar/ProjectMenus.h"
#include "ui/sidebar/SidebarLine.h"

namespace qorv {

using namespace view;

// A group that can't fold counts as expanded, even if its folder is still in the store's set.
bool GroupRow::isCollapsed() const { return canFold && store->collapsedProjects->contains(folder); }

View GroupRow::body() {
    auto& c = chrome();
    // Nested projects are included, so their changes count in the badge too.
    const auto projects = SidebarTree::withNestedProjects(*store, members);
    int changes = changeCount(projects);
    bool isSelected = Groups::activeGroup(*store) == folder;
    // Without an arrow, a gap takes its place.
    View disclosure = canFold ? Disclosure(!isCollapsed(), [this] { SidebarTree::toggleGroupCollapsed(*store, folder); })
                              : Gap(len(12));
    return SidebarLine({
        disclosure.padding({.left = -3, .right = -5}),
        ProjectTile(isCollapsed() ? "folder.fill" : "folder", 24, 11),
        VStack({.spacing = 1, .align = Align::Left}, {
            Text(groupName(folder)).font(pt(13), Medium).color(c.textPrimary),
            Text(repositoriesText(projects)).font(pt(11)).color(c.textSecondary),
        }).lines(1).expandWidth(Align::Left),
        changes > 0 ? CountBadge(changes, isSelected).toolTip(say("Changes in its repositories", "其中各仓库的改动")) : nothing,
    }, isSelected, hovering, [this] { Groups::openGroup(*store, folder); })
        .toolTip(groupPlace(folder)).contextMenu([this] { return menu(); });
}

Menu GroupRow::menu() const {
    Menu menu = groupMenu(folder, *store);
    // Holds a pointer to the store and a copy of the folder instead of this row, which may be gone
    // when the item runs.
    auto toggle = [store = &*store, folder = folder] { SidebarTree::toggleGroupCollapsed(*store, folder); };
    // Goes in second place, which needs groupMenu to return at least one item.
    menu.insert(menu.begin() + 1, {.title = isCollapsed() ? say("Expand", "展开") : say("Collapse", "折叠"), .run = toggle});
    return menu;
}

}  // namespace qorv
