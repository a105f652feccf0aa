/*
 * Draws the row above a terminal from its session: a status dot, the program's name and its
 * subtitle, then the close button and the buttons handed in by the panel. Without a session those
 * buttons are all that is left. The colour, the label and the close button stand on their own, so
 * that they can be used outside this row.
 */
#include "ui/terminal/TerminalHeader.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalSession.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

QColor terminalStatusColor(const TerminalSession& tab) {
    auto& c = chrome();
    // A call for attention goes before being busy, so a program that works and calls shows the
    // orange dot.
    if (tab.needsAttention) return tones::orange.in(darkAppearance());
    return tab.isBusy ? c.added : faded(c.textTertiary, 0.6);
}

QString terminalLabel(const TerminalSession& tab) {
    const QString more = tab.subtitle();
    // The separator comes with the subtitle, so a bare program name has no dangling dot.
    return more.isEmpty() ? *tab.processName : *tab.processName + " · " + more;
}

// The keys as they are while a terminal has the keyboard.
QString closeTabHelp() {
    return say("Close Terminal Tab", "关闭终端标签") + " (" + shownKeys(Chord{"w", Mod::Command | Mod::Shift}) + ')';
}

View TerminalHeader::body() {
    auto& c = chrome();
    // The session is tested before its id is read, as it may be null here.
    const bool isFocused = session && *store->terminals->focusedID == session->id;
    const QString more = session ? session->subtitle() : QString();
    // The focus line is an overlay at the top edge, transparent without focus, and takes no room
    // from the content.
    return HStack({.spacing = 6}, {
        session ? Fill(terminalStatusColor(*session), 3).frame({6, 6}) : nothing,
        session ? Text(*session->processName).font(pt(11.5), isFocused ? Semibold : Medium)
                      .color(isFocused ? c.textPrimary : c.textSecondary).lines(1).rigid()
                : nothing,
        more.isEmpty() ? nothing : Text(more).font(pt(11)).color(c.textTertiary).lines(1).elide(Qt::ElideMiddle),
        Spacer(4),
        session ? View(TerminalCloseButton{.session = session}) : nothing,
        buttons,
    }).padding({.left = 12, .right = 6}).frame({.height = len(26)}).background(c.panel)
        .overlay(Fill(isFocused ? c.accent : QColor(Qt::transparent)).frame({.height = 1.5}), Align::Top);
}

// Needs a session: the click follows the pointer unchecked, so the button is built just where
// there is one.
View TerminalCloseButton::body() {
    auto& c = chrome();
    const double side = len(18);
    View cross = Symbol("xmark", pt(8.5), Bold).color(hovering ? c.textPrimary : c.textTertiary).frame({side, side})
        .background(hovering ? c.hover : QColor(Qt::transparent), 5);
    return PlainButton{
        .label = cross,
        .name = closeTabHelp(),
        .shape = 5,
        .action = [this] { store->terminals->closeSession(*session); },
    }.onHover(hovering).toolTip(closeTabHelp());
}

}  // namespace qorv
