/*
 * Builds the list region of a shown group as one column: the header, a hairline, the files, and
 * below them the commit composer when it is needed. The group's list in the store is the shared
 * state: the header takes its count from it, and the files and the composer get the same pointer.
 * The rollback button is a component of its own, so that the panel needn't be built anew for each
 * change of the selection.
 */
#include "ui/changes/GroupPanel.h"

#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/ProjectNames.h"
#include "store/Regions.h"
#include "store/groups/GroupChanges.h"
#include "store/groups/GroupList.h"
#include "store/groups/ShownGroup.h"
#include "themes/ChromeColors.h"
#include "ui/changes/GroupCommitPanel.h"
#include "ui/changes/GroupFiles.h"
#include "ui/changes/RollableRows.h"
#include "ui/controls/CommandButton.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/TabButton.h"
#include "ui/regions/LayoutSwitches.h"
#include "ui/regions/WindowDragArea.h"

namespace qorv {

using namespace view;
using WindowLayout::Region;

namespace {

// Stands by itself: it follows every move of the selection.
struct GroupRollbackButton : Component {
    Provided<AppStore> store = {};

    View body() {
        // Whether it is enabled is asked with the ids alone; the changes behind them are gathered
        // only on a click.
        return IconButton{
            .symbol = "arrow.uturn.backward",
            .help = CommandKeys::titleWithShortcut(*store, say("Rollback…", "回滚…"), "git.rollback"),
            .isEnabled = canRollBack(store->group.selectedIDs, store->group.selection, store->group.list->listed().rows,
                                     store->group.list->listed().open),
            .action = [this] { Groups::confirmRollBack(Groups::selectedChanges(*store), *store); },
        };
    }
};

}  // namespace

View GroupPanel::body() {
    auto& c = chrome();
    return VStack({.spacing = 0}, {
        header(),
        Fill(c.hairline).frame({.height = 1}),
        SizeReader([this](QSizeF room) {
            const auto& list = store->group.list;
            // A message being written keeps the composer in place even when the last change has
            // gone from the list. The height it is told is that of the column below the header.
            const bool hasComposer = list->listed().count() > 0 || list->isMessageBeingWritten;
            return VStack({.spacing = 0}, {
                View(GroupFiles{.list = list}).expand(),
                hasComposer ? View(GroupCommitPanel{.list = list, .columnHeight = room.height()}).priority(1) : nothing,
            });
        }).expand(),
    }).background(c.panel);
}

// ---------------------------------------------------------------------------------------------------- The header

View GroupPanel::header() const {
    // The roomier version comes first, since the first that fits is taken. The narrower one goes
    // without rollback and the switch to a flat list.
    View row = FirstThatFits(Qt::Horizontal, {buttons(true), buttons(false)})
        .expandWidth(Align::Left).padding(8, 0).frame({.height = store->titlebarHeight}).clip();
    // Only a header at the window's top edge serves to drag the window.
    return row.background(Regions::reachesWindowTop(*store, Region::list) ? View(WindowDragArea{}) : nothing);
}

View GroupPanel::buttons(bool all) const {
    return HStack({.spacing = 4}, {
        TabButton{.title = say("Changes", "变更"),
                  .count = store->group.list->listed().count(),
                  .shortcut = CommandKeys::shortcutLabel(*store, "view.changes"),
                  .isSelected = true,
                  .action = [this] { store->focusList(); }},
        Text(groupName(folder)).font(pt(11.5)).color(chrome().textTertiary).elide(Qt::ElideMiddle)
            .toolTip(groupPlace(folder)),
        Spacer(),
        all ? View(GroupRollbackButton{}) : nothing,
        CommandButton{.command = "git.refresh"},
        all ? View(CommandButton{.command = "view.flat",
                                 .symbol = store->settings.changes.flatList ? "list.bullet" : "list.bullet.indent"})
            : nothing,
        Regions::isTopTrailingRegion(*store, Region::list) ? View(LayoutSwitches{}) : nothing,
    });
}

}  // namespace qorv
