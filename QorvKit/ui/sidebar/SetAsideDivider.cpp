/*
 * Draws the header above the less used projects, which folds that section on a click and lights up
 * as the target of a drag. With a count of zero it is there only for the drag: the title invites a
 * drop, while arrow, click, tool tip and menu are off. The fold state and the drop target come
 * from ProjectList, and clicks and menu items change the store.
 */
#include "ui/sidebar/SetAsideDivider.h"

#include "platform/text/language.h"
#include "store/SidebarTree.h"
#include "themes/ChromeColors.h"
#include "ui/controls/CountBadge.h"

namespace qorv {

using namespace view;

View SetAsideDivider::body() {
    auto& c = chrome();
    QString title = count > 0 ? say("Less Used · ", "不常用 · ") + QString::number(count)
                              : say("Drop here to set it aside as less used", "拖到这里，放进不常用");
    // Counted only while folded, as the open rows show their own badges.
    int changes = isFolded ? SidebarTree::setAsideChangeCount(*store) : 0;
    // The tint of a drop comes before that of hovering, and an empty section does not react to the
    // pointer.
    QColor ground = dropsHere ? faded(c.accent, 0.16) : hovering && count > 0 ? c.hover : QColor(Qt::transparent);
    return HStack({.spacing = 0}, {
        Symbol("chevron.right", pt(9), Semibold).color(hovering ? c.textPrimary : c.textTertiary)
            .rotated(isFolded ? 0 : 90).frame({.width = len(12)}).opacity(count > 0 ? 1 : 0),
        Text(title).font(pt(11), Medium).color(dropsHere ? c.accent : c.textSecondary)
            .lines(1).padding({.left = len(4)}).priority(1),
        Fill(c.hairline).frame({.height = 1}).padding({.left = 8}),
        changes > 0 ? CountBadge(changes).padding({.left = 6})
                          .toolTip(say("Changes in the less used projects", "不常用项目里的改动"))
                    : nothing,
    })
    .padding({.left = 5, .right = 8}).expand().background(ground, 6)
    .onHover(hovering).onClick([this] {
        // canFold is false during a search: the list then shows the section open regardless, and a
        // click would change the stored state with nothing to see.
        if (canFold && count > 0) SidebarTree::toggleSetAsideFolded(*store);
    })
    .toolTip(toolTip()).contextMenu([this] { return menu(); });
}

QString SetAsideDivider::toolTip() const {
    if (count == 0) return {};
    return isFolded ? say("Show the less used projects · drag projects across the line to move them",
                          "展开不常用的项目 · 把项目拖过这条线即可移进移出")
                    : say("Fold the less used projects away · drag projects across the line to move them",
                          "收起不常用的项目 · 把项目拖过这条线即可移进移出");
}

Menu SetAsideDivider::menu() const {
    if (count == 0) return {};
    const auto item = [this](const QString& title, void (*run)(AppStore&)) {
        // Takes the address of the store and not `this`, so the action does not depend on the
        // divider still being there when it runs.
        return MenuItem{.title = title, .run = [store = &*store, run] { run(*store); }};
    };
    return {item(isFolded ? say("Expand", "展开") : say("Collapse", "收起"), &SidebarTree::toggleSetAsideFolded),
            item(say("Move All Out of Less Used", "全部移出不常用"), &SidebarTree::clearSetAside)};
}

}  // namespace qorv
