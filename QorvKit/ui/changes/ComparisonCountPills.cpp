/*
 * Draws two pills, the newer side first, and hands a click on one to onPick with the side it
 * stands for.
 */
#include "ui/changes/ComparisonCountPills.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/changes/BannerTexts.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

// Where there is too little room, they stand below each other.
View ComparisonCountPills::body() {
    return FirstThatFits(Qt::Horizontal, {HStack({.spacing = 6}, {pill(true), pill(false)}),
                                          VStack({.spacing = 4, .align = Align::Left}, {pill(true), pill(false)})});
}

View ComparisonCountPills::pill(bool newer) const {
    // With newer true, a count of 3 and the sides topic and main, the help reads "3 commits on
    // topic that main does not have"; the other pill swaps the sides.
    auto& c = chrome();
    const int count = newer ? counts.newer : counts.older;
    const QString side = newer ? sides.newer : sides.older, other = newer ? sides.older : sides.newer;
    // An empty picked equals neither true nor false, so then no pill is marked.
    const bool isPicked = picked == newer;
    const QString help = fill(count == 1 ? say("%1 commit on %2 that %3 does not have · show it in the Log",
                                               "%2 上有、%3 上没有的 %1 个提交 · 在提交历史里查看")
                                         : say("%1 commits on %2 that %3 does not have · show them in the Log",
                                               "%2 上有、%3 上没有的 %1 个提交 · 在提交历史里查看"), count, side, other);
    // Being picked outranks the count. A count of 0 changes just the color of the text.
    View face = Text(onlyOnText(newer, count, side)).font(pt(11), Semibold).lines(1).elide(Qt::ElideMiddle)
        .color(isPicked ? c.onAccent : count > 0 ? c.accent : c.textTertiary)
        .padding(7, 0).frame({.height = len(20)}).background(isPicked ? c.accent : faded(c.window, 0.7), Shape::Capsule);
    // onPick is called without a test, so whoever builds the pills has to set it.
    return PlainButton{.label = face, .shape = Shape::Capsule, .action = [this, newer] { onPick(newer); }}.toolTip(help);
}

}  // namespace qorv
