/*
 * Draws one tab, for a single project or for a group, and offers to select it, remove it or open
 * its menu. project() is what most parts branch on: with a project they show its icon, errors and
 * branch, without one a folder and texts for the group. body() builds content() three times, twice
 * hidden to fix the width and once to be seen, and lays the close button over the result. The
 * hover flags decide what is shown, while clicks go to the store by the tab's key.
 */
#include "ui/frame/ProjectTabItem.h"

#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "remote/SSHLocation.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "store/ProjectNames.h"
#include "store/Tabs.h"
#include "store/terminals/TerminalManager.h"
#include "themes/ChromeColors.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/ProjectAvatar.h"
#include "ui/sidebar/ProjectCounts.h"
#include "ui/sidebar/ProjectMenus.h"
#include "ui/terminal/TerminalMarks.h"

namespace qorv {

using namespace view;

// A group is named after its path, a project by looking up its id. If the store no longer has that
// project, the title is empty.
QString tabTitle(const TopTab& tab, const AppStore& store) {
    if (auto* group = std::get_if<TopTab::OfGroup>(&tab.kind)) return groupName(group->path);
    auto* project = store.project(std::get<TopTab::OfProject>(tab.kind).id);
    return project ? shownName(*project, store) : QString();
}

Project* ProjectTabItem::project() const {
    auto* single = std::get_if<TopTab::OfProject>(&tab.kind);
    return single ? store->project(single->id) : nullptr;
}

View ProjectTabItem::body() {
    auto& c = chrome();
    bool showsClose = isActive || hovering;
    // Both the hidden and the visible contents go through these limits, so they are bounded alike,
    // at len(88) and len(232).
    auto sized = [](const View& content, double right) {
        return content.padding({.left = 10, .right = right}).limits({.minWidth = len(88), .maxWidth = len(232)});
    };
    // The tab keeps its width when the button comes and goes: a long title is shortened instead, but a short one never.
    View room = ZStack({sized(content(false), 9), sized(content(true, len(96)), 5)}).hidden();
    // The room is as wide as the wider of its two contents. At normal text size and without a
    // status, a title of 60 needs about 102 alone and 118 with the cross, so the tab is 118 wide
    // in both states. A title of 150 gets 192 from the first content, since the second counts only
    // 96 of it; when the cross shows, about 134 are left and the title is shortened.
    View face = room.overlay(sized(content(showsClose), showsClose ? 5 : 9))
        .frame({.height = std::min(len(28), *store->titlebarHeight - 6)})   // large texts grow, the bar does not
        .background(isActive ? c.selection : hovering ? c.hover : QColor(Qt::transparent), 7);
    // The key is handed over as a copy, so it stays valid even if selecting rebuilds the bar and
    // this item goes.
    PlainButton button{
        .label = face,
        .name = tabTitle(tab, *store),
        .shape = 7,
        .action = [this] { Tabs::selectTab(*store, QString(tab.key)); },
    };
    // The cross lies over the button and not in its label, where content() leaves just a gap of
    // its size. That gives it a click of its own.
    return button.selected(isActive).overlay(closeButton().padding({.right = 5}), Align::Right)
        .opacity(isDragged ? 0.45 : 1).onHover(hovering).toolTip(toolTipText()).contextMenu([this] { return menu(); });
}

View ProjectTabItem::content(bool showsClose, double widestTitle) const {
    auto& c = chrome();
    // One project that needs attention or has a dialog waiting is enough to put the dot on a whole
    // group.
    const bool isCalled = std::ranges::any_of(tab.projects, [&](auto* one) {
        return store->terminals->needsAttention(*one) || store->lateDialogs->firstOf(*one);
    });
    return HStack({.spacing = 7}, {
        picture().overlay(isCalled ? callDot(len(7)).offset(len(3), -len(3)) : nothing, Align::TopRight),
        Text(tabTitle(tab, *store)).font(pt(12.5), isActive ? Semibold : Medium).color(c.textPrimary).lines(1)
            .limits({.minWidth = 0, .maxWidth = widestTitle, .align = Align::Left}),
        status(),
        showsClose ? Gap(len(16), len(16)).padding({.left = -3}) : nothing,
    });
}

View ProjectTabItem::picture() const {
    if (auto* shown = project()) {
        // The handler holds the project weakly: a tab does not keep a removed project alive, and
        // if it has gone by then no icon is loaded.
        return ProjectAvatar{.name = shown->name, .icon = shown->icon, .size = 16}
            .onAppear([shown = shown->weak_from_this()] {
                if (auto project = shown.lock()) project->loadIcon(false);
            });
    }
    return ProjectTile("folder", 16, 8.5);
}

View ProjectTabItem::status() const {
    auto& c = chrome();
    auto* shown = project();
    // An error takes the place of the counts. It is shown for a single project only; a group goes
    // on to its count of changes.
    if (shown && *shown->errorMessage) {
        return Symbol("exclamationmark.triangle.fill", pt(11)).color(tones::orange.in(darkAppearance()))
            .toolTip(unreadableTip(**shown->errorMessage, shown->url));
    }
    int changes = changeCount(tab.projects);
    QString arrows = shown ? aheadBehindText(shown->status) : QString();
    // Returns nothing rather than an empty stack, so that a tab without changes or arrows gives no
    // room to them.
    if (changes == 0 && arrows.isEmpty()) return nothing;
    return VStack({.spacing = len(-1), .align = Align::Right}, {
        changes == 0 ? nothing
                     : Text(QString::number(changes)).font(pt(10), Semibold, Design::Rounded)
                           .color(isActive ? c.textPrimary : c.textSecondary),
        arrows.isEmpty() ? nothing : Text(arrows).font(pt(9.5), Medium).color(c.textSecondary),
    }).rigid();
}

View ProjectTabItem::closeButton() {
    auto& c = chrome();
    // Must stay the same condition as showsClose in body(): otherwise the cross would lie on the
    // title, or its gap would stand empty. The button is always built and merely hidden.
    bool shows = isActive || hovering;
    View face = Symbol("xmark", pt(8.5), Bold).color(closeHovering ? c.textPrimary : c.textSecondary).frame({len(16), len(16)})
        .background(faded(c.textPrimary, closeHovering ? 0.1 : 0), 4);
    QString help = project() ? say("Remove from Qorvel · the folder stays as it is", "从 Qorvel 中移除 · 文件夹不受影响")
                             : say("Remove the group from Qorvel", "从 Qorvel 中移除这个分组");
    return face.onHover(closeHovering).onClick([this] { Tabs::removeTab(*store, QString(tab.key)); }).toolTip(help).label(help)
        .hidden(!shows);
}

QString ProjectTabItem::toolTipText() const {
    auto* shown = project();
    QString place = shown ? shownPath(displayLocation(shown->url)) : groupPlace(tab.key);
    QString contents = shown ? shown->branchTitle() : repositoriesText(tab.projects);
    // The number joins the second line, after the branch or the repositories, and is left out when
    // it is zero.
    int changes = changeCount(tab.projects);
    return place + '\n' + contents + (changes == 0 ? QString() : " · " + changesText(changes));
}

// ---------------------------------------------------------------------------------------------------- Menu

Menu ProjectTabItem::menu() const {
    if (auto* group = std::get_if<TopTab::OfGroup>(&tab.kind)) return groupMenu(group->path, *store);
    auto* shown = project();
    // The project may have gone since the tab was built, and then there is nothing to offer.
    if (!shown) return {};
    Menu menu = projectItems(*shown, *store);
    menu.push_back(MenuItem::separator());
    menu.push_back(asideItem(tab.key, *store));
    menu.push_back(MenuItem::separator());
    // Holds the store and a copy of the key, not this item, which may be replaced while the menu
    // is open.
    auto remove = [store = &*store, key = tab.key] { Tabs::removeTab(*store, key); };
    menu.push_back({.title = say("Remove from Qorvel", "从 Qorvel 中移除"), .run = remove, .destructive = true});
    return menu;
}

}  // namespace qorv
