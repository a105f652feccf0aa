/*
 * Builds the card that tells what is compared with what, shows how many commits either side has
 * alone, and ends the comparison. The headline and the explanation are worded from the same
 * Comparison, while titles, counts and the error are read from the project. These may not be there
 * yet, so the card can also stand without pills and without a warning.
 */
#include "ui/changes/ComparisonBanner.h"

#include "model/ChangeList.h"
#include "platform/text/language.h"
#include "store/Comparisons.h"
#include "themes/ChromeColors.h"
#include "ui/changes/ComparisonCountPills.h"
#include "ui/controls/BannerCard.h"

namespace qorv {

using namespace view;

// A second revision is tested first and so wins over a fork point; the plain wording is left for
// one revision against the working tree.
static QString headline(const Comparison& comparison) {
    const auto& title = comparison.title;
    if (comparison.other) return fill(say("Comparing %1 with %2", "比较 %1 与 %2"), title, comparison.other->title);
    if (comparison.forkPoint) return fill(say("Since forking from %1", "自从与 %1 分叉以来"), title);
    return fill(say("Compared with %1", "与 %1 比较"), title);
}

static QString explanation(const Comparison& comparison) {
    // A fork point gets the working tree wording too, since only the other side is tested.
    const QString base = comparison.base.left(7);
    if (!comparison.other) return fill(say("%1 → working tree, commits included", "%1 → 工作区，含其间的提交"), base);
    return fill(say("%1 → %2, what the later commits changed", "%1 → %2，其间提交的全部改动"), base, comparison.other->hash.left(7));
}

View ComparisonBanner::body() {
    auto& c = chrome();
    const auto titles = project->compareRevisions();
    const auto& counts = *project->compareCounts;
    ComparisonCountPills pills{
        .sides = titles.value_or(Project::CompareTitles()),
        .counts = counts.value_or(CompareCounts()),
        .onPick = [this](bool newer) { Comparisons::showComparisonCommits(*store, newer, *project); },
    };
    // An empty list tells it in the place of its files.
    const auto& problem = *project->compareError;
    // Both conditions are needed: ComparisonList::emptyState shows the same compareError when it
    // has no files, and the text would stand there twice.
    const bool warns = problem && !project->compared.listed().of.changes().isEmpty();
    View warning = warns ? Text(*problem).color(c.warning).lines(3) : nothing;
    View head = bannerHead(Symbol("arrow.left.arrow.right", pt(10.5), Semibold).color(c.textPrimary),
                           Text(headline(comparison)).elide(Qt::ElideMiddle),
                           {Text(explanation(comparison)).lines(2), warning,
                            titles && counts ? pills.padding({.top = 3}) : nothing},
                           say("Stop comparing · back to the local changes", "退出比较 · 回到本地变更"),
                           [this] { Comparisons::endComparison(*store, project.get()); });
    // The whole hashes, one below the other; against the working tree there is just the base.
    QString hashes = comparison.base + (comparison.other ? '\n' + comparison.other->hash : QString());
    return bannerCard(head, c.selection).toolTip(hashes);
}

}  // namespace qorv
