/*
 * Lays out the row of tabs along the top of a window and turns the drag of one into a new order or
 * a move to the less used. The tabs and the menu report where they stand into frames, measured in
 * barSpace, and tabDrop() reads those places back. body() asks it for the mark while a tab is
 * held, and drag() asks it again on release, so the line shown and the move made follow one rule.
 * The state dragged links the two: it is set by each move and emptied at the end, when changes go
 * to the store through SidebarTree.
 */
#include "ui/frame/ProjectTabBar.h"

#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/SidebarTree.h"
#include "store/Tabs.h"
#include "themes/ChromeColors.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/PopupCard.h"
#include "ui/frame/AllProjectsList.h"
#include "ui/frame/ProjectTabItem.h"
#include "ui/regions/WindowDragArea.h"
#include "ui/sidebar/AddProjectButton.h"
#include "ui/sidebar/ProjectCounts.h"
#include "view/currentrow.h"

namespace qorv {

using namespace view;

static constexpr const char* barSpace = "projectTabs";

// Stops at the first tab whose middle lies right of the point, and that tab's first root will
// follow the dropped one. With tabs from 0 to 100 and 104 to 204, x = 60 is past the middle 50 but
// not 154: the drop goes before the second tab, with the mark at 102. At x = 160 both are passed,
// so before stays empty and the mark stands at 206.
TabDrop tabDrop(QPointF point, const QList<TopTab>& shown, const TabFrames& frames) {
    // Tested before the tabs, with a margin of 4 at the sides and 6 above and below, so the menu
    // wins where they meet.
    if (frames.lessUsed.adjusted(-4, -6, 4, 6).contains(point)) return {.onLessUsed = true};
    std::optional<double> end;
    for (const auto& tab : shown) {
        if (tab.aside) continue;                   // shown only because it is the current one
        QRectF frame = frames.tabs.value(tab.key);
        // Needs a tab with at least one root, since first() may not be called on an empty list.
        if (point.x() < frame.center().x()) return {.before = tab.roots.first(), .mark = frame.left() - 2};
        end = frame.right() + 2;
    }
    return {.mark = end};
}

View ProjectTabBar::body() {
    auto& c = chrome();
    const auto all = Tabs::topTabs(*store);
    const auto shown = Tabs::visibleTopTabs(*store);
    // Taken from all tabs, not from those shown: a current tab that is set aside stands in the row
    // and in the menu too.
    QList<TopTab> aside;
    std::ranges::copy_if(all, std::back_inserter(aside), &TopTab::aside);
    auto* selected = store->selectedProject();
    // An active group goes before the selected project. With neither, no tab is marked as active.
    auto active = Groups::activeGroup(*store);
    if (!active && selected) active = Tabs::tabKey(*store, *selected);

    auto drop = *dragged ? tabDrop((*dragged)->point, shown, *frames) : TabDrop();
    // The line is 2 wide, so taking 1 off centres it on the mark. It is offset from the left edge
    // of the bar, which is also where barSpace begins.
    View mark = drop.mark ? Fill(c.accent, 1).frame({2, len(20)}).offset(*drop.mark - 1, 0).clickThrough() : nothing;
    return HStack({.spacing = 6}, {
        Gap(0),
        tabs(shown, active),
        WindowDragArea{}.expandWidth(),
        *dragged || !aside.isEmpty() ? lessUsedMenu(aside, drop.onLessUsed) : nothing,
        allProjectsButton(),
    }).padding({.left = 2, .right = 8}).expandWidth().frame({.height = *store->titlebarHeight})
        .background(c.sidebar).overlay(Fill(c.border).frame({.height = 1}), Align::Bottom).overlay(mark, Align::Left)
        .space(barSpace);
}

View ProjectTabBar::tabs(const QList<TopTab>& shown, const std::optional<QString>& active) {
    View row = HStack({.spacing = 4}, {
        ForEach(shown, [&](const TopTab& tab) {
            bool isDragged = *dragged && (*dragged)->tab.key == tab.key;
            return ProjectTabItem{.tab = tab, .isActive = tab.key == active, .isDragged = isDragged}
                .onFrame([this, key = tab.key](QRectF frame) { frames->tabs[key] = frame; }, barSpace)
                .onDrag([this, tab](const Drag& drag) { this->drag(tab, drag); }, {.space = barSpace, .scrolls = true})
                .id(tab.key);
        }),
        AddProjectButton(*store),
    }).padding(0, 2);
    keepInSight(scroller, {.id = [active] { return active ? Id(*active) : Id(); }});
    // Runs when the row appears and when another tab becomes active. Without an active tab the row
    // stays where it was scrolled to.
    auto reveal = [this, active] {
        if (active) animate({.spring = false, .seconds = 0.15}, [&] { scroller.revealId(*active); });
    };
    return Scroll(row, {.orientation = Qt::Horizontal, .hugsContent = true, .bars = Bars::Hidden, .scroller = scroller})
        .rigid(false, true).priority(1).onAppear(reveal).onChange(active, reveal);
}

void ProjectTabBar::drag(const TopTab& tab, const Drag& drag) {
    if (drag.state == Drag::Moved) {
        dragged = Dragged{tab, drag.place};
        return;
    }
    // Emptied before the check for a cancelled drag, so that the mark and the faded tab go away in
    // that case too.
    dragged = std::nullopt;
    if (drag.state == Drag::Cancelled) return;
    auto drop = tabDrop(drag.place, Tabs::visibleTopTabs(*store), *frames);
    // The flag is written only if it changes. A set-aside tab let go in the row is first taken out
    // of the less used and then moved to its place; one let go on the menu again changes nothing.
    if (tab.aside != drop.onLessUsed) SidebarTree::setAside(*store, tab.key, drop.onLessUsed);
    if (!drop.onLessUsed) SidebarTree::moveProjects(*store, tab.roots, drop.before);
}

// Also shown, empty, as soon as a tab is dragged: it may be let go here.
View ProjectTabBar::lessUsedMenu(const QList<TopTab>& aside, bool isTarget) {
    auto& c = chrome();
    // Wraps both lambdas and plain functions that take a store. The entries hold the store and not
    // this bar, which may be built anew while the menu is open.
    auto item = [this](auto run) { return [store = &*store, run] { std::invoke(run, *store); }; };
    int changes = 0;
    Menu menu;
    for (const auto& tab : aside) {
        int count = changeCount(tab.projects);
        changes += count;
        menu.push_back({.title = tabTitle(tab, *store) + (count == 0 ? QString() : "    " + QString::number(count)),
                        .run = item([key = tab.key](AppStore& store) { Tabs::selectTab(store, key); })});
    }
    menu.push_back(MenuItem::separator());
    menu.push_back({.title = say("Move All Out of Less Used", "全部移出不常用"), .run = item(&SidebarTree::clearSetAside)});

    QString title = say("Less Used", "不常用"), help = say("Less used projects · drag a tab here to set it aside",
                                                           "不常用的项目 · 把标签拖到这里即可放进不常用");
    if (!aside.isEmpty()) title += " · " + QString::number(aside.size());
    if (changes > 0) {
        help += '\n' + counted(changes, say("1 change in them", "其中共有 1 处改动"), say("%1 changes in them", "其中共有 %1 处改动"));
    }
    View face = Text(title).font(pt(11.5), Medium).color(isTarget ? c.accent : c.textSecondary).rigid()
        .padding(10, 0).frame({.height = len(24)}).background(isTarget ? faded(c.accent, 0.18) : faded(c.textPrimary, 0.05), 6);
    return PlainButton{
        .label = face,
        .action = [this, menu] {
            // The frame counts from the corner of the bar but is used as a place in the window,
            // which fits only while the bar starts at the window's top left.
            if (store->window) popUp(menu, store->window->content(), frames->lessUsed.bottomLeft() + QPointF(0, 4));
        },
    }.toolTip(help).onFrame([this](QRectF frame) { frames->lessUsed = frame; }, barSpace);
}

View ProjectTabBar::allProjectsButton() {
    // The button and the list's own close share listOpen, so either of them can end the popover.
    return IconButton{
        .symbol = "chevron.down",
        .help = say("All Projects", "所有项目"),
        .isActive = listOpen,
        .size = 11,
        .action = [this] { listOpen = !listOpen; },
    }.popover(listOpen, [this] { return popupCard(AllProjectsList{.close = [this] { listOpen = false; }}, 10); });
}

}  // namespace qorv
