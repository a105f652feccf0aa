/*
 * Turns the ahead and behind counts of a project's status into a card with arrows, names of the
 * places compared, and buttons to pull and push. The row is made in three versions, and the first
 * that fits the width is shown.
 */
#include "ui/changes/SyncBar.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "store/AppCommand.h"
#include "themes/ChromeColors.h"
#include "ui/controls/BannerButton.h"
#include "ui/controls/BannerCard.h"

namespace qorv {

using namespace view;

View SyncBar::body() {
    auto& c = chrome();
    const auto& status = *project->status;
    // With a fork, one pulls from one place and pushes to another. Then both are named.
    const QString upstream = status.upstream.value_or(QString()), pushedTo = status.pushedTo.value_or(upstream);
    // Two commits ahead of me/main and one behind up/main name both places. With nothing to pull
    // only me/main is named, with nothing to push only up/main.
    const bool hasTwoPlaces = status.ahead > 0 && status.behind > 0 && pushedTo != upstream;
    const QString place = hasTwoPlaces ? pushedTo + say(" and ", " 和 ") + upstream : status.ahead > 0 ? pushedTo : upstream;
    auto count = [&](const char* arrow, int commits, const QString& pattern) {
        // A count of zero takes its arrow along, so a branch that is only behind shows no "↑".
        return commits > 0 ? Text(QString::fromUtf8(arrow) + fill(pattern, commits))
                                 .font(pt(11.5), Semibold).color(c.textPrimary).rigid()
                           : nothing;
    };
    auto button = [this](const char* command, const QString& title, bool prominent) {
        return BannerButton{.title = title,
                            .prominent = prominent,
                            .isEnabled = !project->work->activity,
                            .action = buildCommand(command, *store)->action};
    };
    const auto name = [&](const QString& text) { return Text(text).font(pt(11)).color(c.textTertiary).lines(1); };
    // With two places each name follows its own count; a single one stands after both. Pull is
    // prominent only when there is nothing to push, so the two are never prominent together.
    const auto row = [&](const QString& toPush, const QString& toPull, bool isNamed) {
        return HStack({
            Symbol("arrow.triangle.branch", pt(11), Semibold).color(c.textTertiary),
            HStack({
                count("↑", status.ahead, toPush),
                isNamed && hasTwoPlaces ? View(name(pushedTo)) : nothing,
                count("↓", status.behind, toPull),
                isNamed ? View(name(hasTwoPlaces ? upstream : place)) : nothing,
            }).toolTip(fill(say("Compared with %1 as of the last fetch", "与 %1 比较，以上次获取为准"), place)).priority(1),
            Spacer(4),
            status.behind > 0 ? View(button("git.pull", say("Pull", "拉取"), status.ahead == 0)) : nothing,
            status.ahead > 0 ? View(button("git.push", say("Push", "推送"), true)) : nothing,
        });
    };
    const QString toPush = say("%1 to push", "%1 待推送"), toPull = say("%1 to pull", "%1 待拉取");
    // From roomy to tight: words and names, words alone, then bare numbers such as "↑2" and "↓1".
    // The tooltip still names the places in the tightest one.
    return bannerCard(FirstThatFits(Qt::Horizontal, {
        row(toPush, toPull, true),
        row(toPush, toPull, false),
        row("%1", "%1", false),
    }), c.chip, {.inside = 6});
}

}  // namespace qorv
