/*
 * Builds the terminal panel: an optional bar at the top, a list of tabs beside the terminal, and
 * the terminal itself. The store's terminal manager holds the sessions and says which one is
 * shown; shown() asks it, and the label, the tab list and content() all follow that answer. The
 * buttons go into the window's bar when the panel has one, else into the TerminalHeader. When a
 * still picture is given, it takes the place of the live terminal.
 */
#include "ui/terminal/TerminalPanel.h"

#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/ProjectNames.h"
#include "store/Regions.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalSession.h"
#include "themes/ChromeColors.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/KeyCaps.h"
#include "ui/controls/PlainButton.h"
#include "ui/regions/LayoutSwitches.h"
#include "ui/regions/WindowDragArea.h"
#include "ui/terminal/TerminalHeader.h"
#include "ui/terminal/TerminalHost.h"
#include "ui/terminal/TerminalTabList.h"

namespace qorv {

using namespace view;
using Region = WindowLayout::Region;

// May be null, when the manager has no session to show. It is asked anew each time and not kept,
// so the parts of the panel do not hold on to a closed one.
TerminalSession* TerminalPanel::shown() const { return store->terminals->shownSession(project.get()); }

View TerminalPanel::body() {
    auto& c = chrome();
    // Either the top bar or the TerminalHeader is built, never both, so label and buttons do not
    // appear twice.
    const bool hasTopBar = atTop || maximized;
    View panel = SizeReader([this, hasTopBar](QSizeF size) {
        // The list turns compact by the width of the whole panel, not by its own. If len(560) is
        // 560, a panel of 500 gets the compact one and a panel of 700 does not.
        const bool hasList = store->terminals->showsTabList(store->sidebarVisible);
        const auto* tab = shown();
        return HStack({.spacing = 0}, {
            hasList ? View(TerminalTabList{.shownID = tab ? std::optional(tab->id) : std::nullopt,
                                           .compact = len(560) > size.width()})
                    : nothing,
            hasList ? Fill(chrome().hairline).frame({.width = 1}) : nothing,
            VStack({.spacing = 0}, {
                hasTopBar ? nothing : View(TerminalHeader{.session = shown(), .buttons = buttons()}),
                content(),
            }).expand(),
        });
    });
    return VStack({.spacing = 0}, {
        hasTopBar ? topBar() : nothing,
        hasTopBar ? Fill(c.hairline).frame({.height = 1}) : nothing,
        panel,
    }).background(c.window);
}

// ---------------------------------------------------------------------------------------------------- The window's head

View TerminalPanel::topBar() const {
    // The full version is tried first. The short one gives up the title, the label and the close
    // button, but keeps the panel's buttons and the layout switches, which have to stay within
    // reach; clip() cuts off what still does not fit.
    View bar = FirstThatFits(Qt::Horizontal, {topBarParts(true), topBarParts(false)})
        .padding({.left = 14, .right = 10}).frame({.height = *store->titlebarHeight}).clip();
    // A still picture of the panel gets no area to drag the window by.
    return still ? bar : bar.background(WindowDragArea{});
}

View TerminalPanel::topBarParts(bool complete) const {
    auto& c = chrome();
    // Leaving the tab null in the short version drops both its label and its close button below.
    const auto* tab = complete ? shown() : nullptr;
    // The switches belong to the region in the window's upper trailing corner. They are left out
    // while maximized, together with the line before them.
    const bool hasSwitches = !maximized && Regions::isTopTrailingRegion(*store, Region::terminal);
    return HStack({.spacing = 6}, {
        complete ? Text(say("Terminal", "终端")).font(pt(12), Semibold).color(c.textSecondary).lines(1).rigid() : nothing,
        tab ? Text(terminalLabel(*tab)).font(pt(11.5)).color(c.textTertiary).lines(1).elide(Qt::ElideMiddle) : nothing,
        tab ? View(TerminalCloseButton{.session = shown()}) : nothing,
        Spacer(),
        buttons(),
        hasSwitches ? Fill(c.hairline).frame({1, len(14)}) : nothing,
        hasSwitches ? View(LayoutSwitches{.terminalButton = false}) : nothing,
    });
}

// ---------------------------------------------------------------------------------------------------- Buttons

View TerminalPanel::buttons() const {
    // The maximize button captures this pointer and not the panel, so its action does not need the
    // component that built it.
    auto* terminals = store->terminals.get();
    const auto help = [this](const QString& title, const char* command) {
        return CommandKeys::titleWithShortcut(*store, title, command);
    };
    // The arrow for hiding points right where the panel is a column, and down elsewhere. A
    // maximized panel gets the one pointing down, even if it is a column otherwise.
    return HStack({.spacing = 2}, {
        IconButton{
            .symbol = "plus",
            .help = help(say("New Terminal Tab", "新建终端标签"), "term.new"),
            .action = [this] { openTab(); },
        },
        IconButton{
            .symbol = maximized ? "arrow.down.right.and.arrow.up.left" : "arrow.up.left.and.arrow.down.right",
            .help = help(maximized ? say("Restore Terminal", "还原终端") : say("Maximize Terminal", "最大化终端"), "term.maximize"),
            .size = 10.5,
            .action = [terminals] { terminals->toggleMaximize(); },
        },
        IconButton{
            .symbol = column && !maximized ? "chevron.right" : "chevron.down",
            .help = help(say("Hide Terminal", "隐藏终端"), "view.terminal"),
            .size = 11,
            .action = [store = &*store] { Regions::hideTerminal(*store); },
        },
    }).rigid();
}

// While the panel hides the projects, it has to be said where the tab is to open.
void TerminalPanel::openTab() const {
    auto* terminals = store->terminals.get();
    // While the projects are in sight, the manager picks the place itself and no menu is needed.
    if (!maximized) return terminals->newTab();
    const auto* tab = shown();
    // The shown tab's project goes first. A tab without a project, such as one opened in the home
    // folder, or one whose project the store does not find, falls back to the panel's own project.
    const auto* owner = tab && tab->projectID ? store->project(*tab->projectID) : nullptr;
    const Project& target = owner ? *owner : *project;
    // The first entry copies the id and the folder, so it keeps no reference to the target. The
    // second opens without a project id, so its tab belongs to no project.
    popUpWhereAsked({
        {.title = fill(say("New Tab in %1", "在 %1 中新建标签"), target.name.peek()),
         .run = [terminals, id = target.id, folder = target.url] { terminals->open(id, folder); }},
        {.title = say("New Tab in Home Folder", "在主目录新建标签"),
         .run = [terminals] { terminals->open({}, Location::folder(homeFolder())); }},
    });
}

// ---------------------------------------------------------------------------------------------------- The terminal

View TerminalPanel::content() const {
    // Comes first, so that a panel with a still picture does not create a live terminal view.
    if (still) return stillPicture();
    const auto& tabs = *store->terminals->sessions;
    for (const auto& tab : tabs) {
        // shown() gives a plain pointer, but terminalHost() wants shared ownership, so the
        // matching entry is looked up in the list. If nothing is shown, no entry matches and the
        // empty state follows.
        if (tab.get() == shown()) return terminalHost(tab);
    }
    return emptyState();
}

// Where the terminal itself has its text.
View TerminalPanel::stillPicture() const {
    // A null picture leaves just the terminal's background colour. Fit::Natural and rigid() keep
    // the picture at its own size, and clip() cuts what reaches beyond the panel.
    const View text = still->isNull() ? nothing : Picture(*still, Fit::Natural).rigid().padding({.left = 10, .top = 4});
    return Fill(QColor::fromRgb(currentTerminalPalette().background)).overlay(text, Align::TopLeft).clip().expand();
}

// Needs a project, for the name in the text and for the place of the new tab.
View TerminalPanel::emptyState() const {
    auto& c = chrome();
    View label = HStack({.spacing = 7}, {
        Symbol("plus", pt(12.5), Medium),
        Text(say("New Terminal Tab", "新建终端标签")).lines(1),
        KeyCaps(CommandKeys::shortcutLabel(*store, "term.new"), 11),
    }).font(pt(12.5), Medium).color(c.textPrimary).padding(13, 7).background(c.selection, 8);
    return VStack({.spacing = 10}, {
        Text(fill(say("No terminal open in %1", "%1 里还没有打开终端"), shownName(*project, *store))).font(pt(12.5)).color(c.textTertiary)
            .textAlign(Align::Center),
        PlainButton{
            .label = label,
            .shape = 8,
            .action = [terminals = store->terminals.get(), id = project->id, folder = project->url] {
                // The id and the folder were copied when the view was built, so the tab opens in
                // the project that the text names, even if the selection has moved on.
                terminals->open(id, folder);
            },
        },
    }).expand();
}

}  // namespace qorv
