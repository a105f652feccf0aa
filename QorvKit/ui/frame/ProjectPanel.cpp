/*
 * Lays out the panel of one project: a header with tabs and buttons, a hairline, and the content
 * taking the rest. The project's `tab` and `comparison` decide both which list is shown and which
 * buttons the header offers, so the two have to be read the same way in both places. The header is
 * described in three widths, and the first that fits is used.
 */
#include "ui/frame/ProjectPanel.h"

#include "model/ChangeList.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/ChangeTargets.h"
#include "store/CommandKeys.h"
#include "store/Regions.h"
#include "store/RollingBack.h"
#include "store/Viewing.h"
#include "themes/ChromeColors.h"
#include "ui/changes/ChangesList.h"
#include "ui/changes/ComparisonList.h"
#include "ui/changes/RollableRows.h"
#include "ui/controls/CommandButton.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/Spinner.h"
#include "ui/controls/TabButton.h"
#include "ui/log/LogPanel.h"
#include "ui/regions/LayoutSwitches.h"
#include "ui/regions/WindowDragArea.h"

namespace qorv {

using namespace view;
using WindowLayout::Region;

View ProjectPanel::body() {
    auto& c = chrome();
    return VStack({.spacing = 0}, {header(), Fill(c.hairline).frame({.height = 1}), content().expand()}).background(c.panel);
}

// The tab is asked first: a comparison replaces the list of changes but leaves the log as it is.
View ProjectPanel::content() const {
    if (project->tab == ProjectTab::log) return View(LogPanel{.project = project}).id(project->id);
    return project->comparison ? View(ComparisonList{.project = project}) : View(ChangesList{.project = project});
}

namespace {

// Stands by itself: it follows every move of the selection.
struct RollbackButton : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body() {
        // Whether the button is enabled is worked out when it is drawn, but the changes to roll
        // back are gathered when it is pressed, from the selection at that moment.
        return IconButton{
            .symbol = "arrow.uturn.backward",
            .help = CommandKeys::titleWithShortcut(*store, say("Rollback…", "回滚…"), "git.rollback"),
            .isEnabled = canRollBack(project->selectedChangeIDs, project->selectedChangeID, project->changes.listed().rows,
                                     project->changes.listed().open),
            .action = [this] { RollingBack::confirmRollBack(*store, rollable(selectedChanges(*project)), *project); },
        };
    }
};

}  // namespace

// ---------------------------------------------------------------------------------------------------- The header

View ProjectPanel::header() const {
    // Goes from the fullest row to the barest. In a narrow panel the other commands go first and
    // refreshing next, while the tabs stay in all three.
    View row = FirstThatFits(Qt::Horizontal, {buttons(Buttons::All), buttons(Buttons::Refresh), buttons(Buttons::Tabs)})
        .expandWidth(Align::Left).padding(8, 0).frame({.height = store->titlebarHeight}).clip();
    // Only a header at the top edge of the window serves for dragging it.
    return row.background(Regions::reachesWindowTop(*store, Region::list) ? View(WindowDragArea{}) : nothing);
}

// The comparison with `Refresh` relies on the order of the enumerators: `Tabs` below `Refresh`,
// `Refresh` below `All`. The layout switches don't depend on the width, only on where the region
// stands.
View ProjectPanel::buttons(Buttons shown) const {
    bool all = shown == Buttons::All;
    return HStack({.spacing = 4}, {
        tabs(),
        Spacer(),
        all && project->tab == ProjectTab::changes && !project->comparison ? View(RollbackButton{.project = project}) : nothing,
        shown >= Buttons::Refresh ? refreshButton() : nothing,
        all && project->tab == ProjectTab::changes ? View(CommandButton{.command = "git.stashes"}) : nothing,
        all ? View(CommandButton{.command = "view.flat",
                                 .symbol = store->settings.changes.flatList ? "list.bullet" : "list.bullet.indent"})
            : nothing,
        Regions::isTopTrailingRegion(*store, Region::list) ? View(LayoutSwitches{}) : nothing,
    });
}

View ProjectPanel::tabs() const {
    // The same command that names the shortcut is not run by a click: that goes to
    // `Viewing::showTab` directly.
    auto tab = [this](ProjectTab tab, const QString& title, const char* command, std::optional<int> count) {
        return TabButton{
            .title = title,
            .count = count,
            .shortcut = CommandKeys::shortcutLabel(*store, command),
            .isSelected = project->tab == tab,
            .action = [this, tab] { Viewing::showTab(*store, tab); },
        };
    };
    // During a comparison the tab counts the compared changes, otherwise those in the project's
    // status. A count of 0 may be passed on, as TabButton leaves it out.
    auto changes = project->comparison ? project->compared.listed().of.changes().size() : project->status->changes.size();
    return Group({
        tab(ProjectTab::changes, say("Changes", "变更"), "view.changes", int(changes)),
        tab(ProjectTab::log, say("Log", "历史"), "view.log", {}),
    });
}

// Follows the project's own flag, so a refresh that was started elsewhere shows here too.
View ProjectPanel::refreshButton() const {
    return Busy{.isBusy = project->isRefreshing, .content = CommandButton{.command = "git.refresh"}, .size = 10};
}

}  // namespace qorv
