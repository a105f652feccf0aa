#include "ui/changes/OperationBanner.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/rewriting/Operations.h"
#include "themes/ChromeColors.h"
#include "ui/changes/BannerTexts.h"
#include "ui/controls/BannerButton.h"
#include "ui/controls/BannerCard.h"

namespace qorv {

using namespace view;

View OperationBanner::body() {
    auto& c = chrome();
    const int conflicts = project->status->conflictCount();
    const QColor color = conflicts > 0 ? c.warning : c.added;
    View texts = VStack({.spacing = 2, .align = Align::Left}, {
        Text(progressTitle(operation)).font(pt(11.5), Semibold).color(c.textPrimary),
        Text(conflictStatusText(conflicts, operation != RepoOperation::merge)).font(pt(10.5)).color(c.textSecondary).lines(2),
    });
    const View symbol = Symbol(conflicts > 0 ? "exclamationmark.triangle.fill" : "checkmark.circle.fill", pt(12), Semibold).color(color);
    const View row = buttons(conflicts > 0);
    return bannerCard(FirstThatFits(Qt::Horizontal, {
        HStack({symbol, texts, Spacer(4), row}),
        VStack({.spacing = 6}, {HStack({symbol, texts, Spacer(4)}), HStack({Spacer(0), row})}),
    }), faded(color, 0.13));
}

// A merge ends with a commit.
View OperationBanner::buttons(bool hasConflicts) const {
    auto button = [this](const char* command, const QString& title, bool prominent, bool isPossible) {
        return BannerButton{.title = title,
                            .prominent = prominent,
                            .isEnabled = isPossible && !project->work->activity,
                            .action = buildCommand(command, *store)->action};
    };
    View proceed = button("git.continue", say("Continue", "继续"), true, !hasConflicts).opacity(hasConflicts ? 0.45 : 1);
    const View skip = BannerButton{
        .title = say("Skip", "跳过"),
        .help = say("Leave out the commit it stopped at, and go on", "略过停下的这个提交，继续后面的"),
        .isEnabled = !project->work->activity,
        .action = [this] { Operations::skip(*store, *project); },
    };
    return Group({
        operation == RepoOperation::merge ? nothing : proceed,
        operation == RepoOperation::merge ? nothing : skip,
        button("git.abort", say("Abort", "中止"), false, true),
    });
}

}  // namespace qorv
