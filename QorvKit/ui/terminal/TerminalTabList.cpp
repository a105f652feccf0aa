/*
 * Builds a scrolling column of terminal tabs, one row for each session in the order the terminal
 * manager gives, and turns clicks and menu choices into calls on that manager. The list holds the
 * scroller and brings the shown tab into view; each row gets its session, whether it is shown and
 * whether to draw itself compact. Label, icon and menu go through the same project lookup, so a
 * session without a project gets the home look and the home folder in all three.
 */
#include "ui/terminal/TerminalTabList.h"

#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/files/realplaces.h"
#include "platform/text/language.h"
#include "remote/SSHLocation.h"
#include "store/AppStore.h"
#include "store/ProjectNames.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalSession.h"
#include "themes/ChromeColors.h"
#include "ui/controls/ProjectAvatar.h"
#include "ui/terminal/TerminalHeader.h"
#include "view/currentrow.h"

namespace qorv {

using namespace view;

View TerminalTabList::body() {
    View rows = VStack({.spacing = 2}, {ForEach(store->terminals->orderedSessions(), [this](TerminalSession* tab) {
        return TerminalTabRow{.session = tab, .isShown = tab->id == shownID, .compact = compact}.id(tab->id);
    })}).padding(compact ? 4 : 6, 6);
    keepInSight(scroller, {.id = [this] { return shownID ? Id(*shownID) : Id(); }});
    // Runs when the list appears and again when shownID changes; without a shown tab the scroller
    // stays where it is.
    const auto reveal = [this] {                   // a key may have chosen one out of sight
        if (shownID) scroller.revealId(*shownID);
    };
    return Scroll(rows, {.bars = Bars::Hidden, .scroller = scroller}).onAppear(reveal).onChange(shownID, reveal)
        .frame({.width = compact ? len(44) : len(184)}).expandHeight(Align::Top).background(chrome().panel);
}

Project* TerminalTabRow::project() const { return session->projectID ? store->project(*session->projectID) : nullptr; }

// A tab that stands elsewhere than in its project's folder tells where.
QString TerminalTabRow::projectLabel() const {
    // Both places are compared by projectKey, the session's directory only after realPlace. A
    // project named "app" gives plain "app" while the two keys agree, otherwise "app › " and the
    // shown path of the directory.
    const auto* owner = project();
    if (!owner) return say("Home", "主目录");
    const bool isElsewhere = owner->url.projectKey() != realPlace(session->directory).projectKey();
    const QString name = shownName(*owner, *store);
    return isElsewhere ? name + " › " + shownPath(session->directory.name()) : name;
}

View TerminalTabRow::icon() const {
    const auto* owner = project();
    const double side = len(20);
    View picture = owner ? View(ProjectAvatar{.name = owner->name, .icon = owner->icon, .size = 20})
                         : Symbol("house.fill", pt(10), Semibold).color(chrome().textSecondary)
                               .frame({side, side}).background(chrome().chip, side * 0.22);
    // A quiet session in the wide list needs no dot. The compact list has no texts, so there the
    // dot is shown in every state.
    if (!compact && !session->isBusy && !session->needsAttention) return picture;
    // The border has the panel's colour, which is the list's background, so the dot looks cut out
    // of the picture it overlaps.
    View dot = Fill(terminalStatusColor(*session), 3.5).frame({7, 7}).border(chrome().panel, 1.5, 3.5);
    return picture.overlay(dot.offset(2, 2), Align::BottomRight);
}

View TerminalTabRow::texts() const {
    auto& c = chrome();
    return VStack({.spacing = 1, .align = Align::Left}, {
        Text(projectLabel()).font(pt(12), isShown ? Semibold : Medium).color(isShown ? c.textPrimary : c.textSecondary).lines(1)
            .elide(Qt::ElideMiddle),
        Text(terminalLabel(*session)).font(pt(11)).color(c.textTertiary).lines(1).elide(Qt::ElideMiddle),
    });
}

View TerminalTabRow::body() {
    auto& c = chrome();
    const QString folder = displayLocation(session->directory);
    // The compact row shows no texts, so its tooltip has to name the project and the process as
    // well as the folder.
    const QString help = compact ? projectLabel() + " · " + *session->processName + '\n' + folder : folder;
    // The last gap of the wide row keeps the texts clear of the close button, which is laid over
    // the right edge and takes no room of its own.
    View row = HStack({.spacing = 8}, {
        icon(),
        compact ? nothing : texts(),
        compact ? nothing : Spacer(),
        compact ? nothing : Gap(len(18), len(18)),
    }).padding(compact ? 0 : 8, 0).expandWidth(compact ? Align::Center : Align::Left)
        .frame({.height = compact ? len(36) : len(40)})
        .background(isShown ? c.selection : hovering ? c.hover : QColor(Qt::transparent), 7)
        .onClick([this] { store->terminals->activate(*session); })
        .selected(isShown).label(projectLabel() + say(", ", "，") + terminalLabel(*session));
    View close = TerminalCloseButton{.session = session}.opacity(hovering || isShown ? 1 : 0).padding({.right = 8});
    return row.overlay(compact ? nothing : close, Align::Right)
        .onHover(hovering).toolTip(help).contextMenu([this] { return menu(); });
}

Menu TerminalTabRow::menu() const {
    auto* terminals = store->terminals.get();
    const auto* owner = project();
    // Without a project, the new tab opens in the home folder and not in the session's directory,
    // to match the "Home" label.
    const auto id = owner ? std::optional(owner->id) : std::nullopt;
    const Location folder = owner ? session->directory : Location::folder(homeFolder());
    return {
        {.title = say("New Tab Here", "在这里新建标签"), .run = [=] { terminals->open(id, folder); }},
        {.title = say("Clear", "清屏"), .run = [this, terminals] {
            // Activated first, so that the tab being cleared is the one the user sees.
            terminals->activate(*session);
            session->clear();
        }},
        MenuItem::separator(),
        {.title = say("Close Terminal Tab", "关闭终端标签"), .run = [this, terminals] { terminals->closeSession(*session); }},
    };
}

}  // namespace qorv
