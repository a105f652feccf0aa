/*
 * Draws the card of one stash, with its message, its place in the list and its age, above a row of
 * buttons. The cross ends the comparison in the store, while the buttons hand the same entry to
 * the stash functions.
 */
#include "ui/changes/StashBanner.h"

#include "model/Project.h"
#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "store/Comparisons.h"
#include "store/stashes/Stashes.h"
#include "themes/ChromeColors.h"
#include "ui/controls/BannerButton.h"
#include "ui/controls/BannerCard.h"

namespace qorv {

using namespace view;

static QString place(const StashEntry& entry) {
    // Entry 0 made on main reads "stash@{0} · on main · " and then its age. Without a branch that
    // part is left out, along with its dot.
    QStringList parts{fill("stash@{%1}", entry.index)};
    if (auto branch = entry.branch()) parts << fill(say("on %1", "在 %1 上"), *branch);
    parts << relativeDateText(entry.date, QDateTime::currentDateTimeUtc(), usesChinese());
    return parts.join(" · ");
}

View StashBanner::body() {
    auto& c = chrome();
    View head = bannerHead(Symbol("tray.full", pt(10.5), Semibold).color(c.accent),
                           Text(entry.shortMessage()), {Text(place(entry)).lines(1)},
                           say("Close · back to the local changes", "关闭 · 回到本地变更"),
                           [this] { Comparisons::endComparison(*store, project.get()); });
    return bannerCard(VStack({.spacing = 7, .align = Align::Left}, {head, buttons()}), c.selection)
        .toolTip(fill("stash@{%1} %2", entry.index, entry.hash));
}

View StashBanner::buttons() {
    // `run` is `auto` because each lambda passed in has a type of its own. All three buttons are
    // disabled while the project has an activity.
    const auto button = [this](const QString& title, const QString& help, bool prominent, auto run) {
        return BannerButton{.title = title, .help = help, .prominent = prominent,
                            .isEnabled = !project->work->activity, .action = run};
    };
    // Apply and Pop make the same call; its last argument, true for Pop, is what also drops the
    // entry.
    return HStack({.spacing = 6}, {
        button(say("Apply", "应用"), say("Bring its changes back; it stays in the list", "恢复它的改动；它仍留在列表里"), true,
               [this] { Stashes::apply(*store, *project, entry, false); }),
        button(say("Pop", "弹出"), say("Bring its changes back, then drop it", "恢复它的改动，然后从列表删除"), false,
               [this] { Stashes::apply(*store, *project, entry, true); }),
        Spacer(4),
        button(say("Drop…", "删除…"), say("Delete it from the list without applying it", "不应用，直接从列表删除"), false,
               [this] { Stashes::confirmDrop(*store, *project, entry); }),
    });
}

}  // namespace qorv
