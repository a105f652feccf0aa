/*
 * Builds the bar that names the range of commits shown in the log, with pills to switch to the
 * other side and a cross that leaves the range. Both actions go through Comparisons.
 */
#include "ui/changes/ComparisonCommitsBar.h"

#include "platform/text/language.h"
#include "store/Comparisons.h"
#include "themes/ChromeColors.h"
#include "ui/changes/ComparisonCountPills.h"
#include "ui/controls/BannerCard.h"
#include "ui/controls/CloseButton.h"

namespace qorv {

using namespace view;

View ComparisonCommitsBar::body() {
    auto& c = chrome();
    // A heading that came with the range wins. Otherwise the two titles make one: topic and main
    // give "Commits only on topic, not on main".
    const QString title = range.heading.value_or(fill(say("Commits only on %1, not on %2", "只在 %1 上、不在 %2 上的提交"),
                                                      range.includeTitle, range.excludeTitle));
    const auto titles = project->compareRevisions();
    const auto& counts = *project->compareCounts;
    ComparisonCountPills pills{
        .sides = titles.value_or(Project::CompareTitles()),
        .counts = counts.value_or(CompareCounts()),
        .picked = range.newerSide,
        .onPick = [this](bool newer) {
            // The side that is shown already is marked as picked, and a click on it does nothing.
            if (newer != range.newerSide) Comparisons::showComparisonCommits(*store, newer, *project);
        },
    };
    View head = HStack({.spacing = 6}, {
        Symbol("arrow.left.arrow.right", pt(9.5), Semibold),
        Text(title).font(pt(11.5), Medium).lines(2).elide(Qt::ElideMiddle),
        Spacer(4),
        CloseButton{.help = say("Back to the whole Log", "回到完整历史"),
                    .size = 8,
                    .padding = 3,
                    .action = [this] { Comparisons::clearLogRange(*store, *project); }},
    }).color(c.accent);
    // The title can stand alone: with titles or counts missing, the pills with their fallback
    // values are not drawn.
    return bannerCard(VStack({.spacing = 5, .align = Align::Left}, {head, titles && counts ? View(pills) : nothing}), c.selection,
                      {.above = 6});
}

}  // namespace qorv
