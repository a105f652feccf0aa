/*
 * Draws the banner of an operation that has stopped: its progress and the reason on one side, the
 * buttons on the other. The conflict count and the kind of stop decide the colour, the sign and
 * whether Continue can be pressed. A small layout puts the buttons beside the texts or, if the
 * width is too small, below them.
 */
#include "ui/changes/OperationBanner.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "store/AppCommand.h"
#include "store/rewriting/Operations.h"
#include "themes/ChromeColors.h"
#include "ui/changes/BannerTexts.h"
#include "ui/controls/BannerButton.h"
#include "ui/controls/BannerCard.h"

namespace qorv {

using namespace view;

// Beside each other if there is room for both in full, else the buttons below.
static View besideOrBelow(const View& texts, const View& buttons) {
    // With texts 200 wide and buttons 150, a row needs 200 + 12 + 150 = 362: a width of 400 gives
    // one row, 300 puts the buttons below.
    constexpr double between = 12, lines = 6;
    const auto fits = [=](Children& parts, double width) {
        return width == natural || parts.size(0, {}).width() + between + parts.size(1, {}).width() <= width;
    };
    // Measuring and placing both ask `fits`, so that the height reserved belongs to the
    // arrangement that is then drawn.
    const auto size = [=](Children& parts, Proposal offer) {
        const QSizeF row = parts.size(1, {});
        if (!fits(parts, offer.w)) return QSizeF(offer.w, parts.size(0, {offer.w, natural}).height() + lines + row.height());
        const QSizeF text = parts.size(0, {});
        return QSizeF(offer.w == natural ? text.width() + between + row.width() : offer.w, std::max(text.height(), row.height()));
    };
    const auto place = [=](Children& parts, QSizeF box) {
        const QSizeF row = parts.size(1, {});
        const bool isRow = fits(parts, box.width());
        // In a row the texts get what the buttons leave, 400 - 12 - 150 = 238 in the example
        // above; stacked, they get the whole width.
        const Proposal offer{isRow ? box.width() - between - row.width() : box.width(), natural};
        const double height = parts.size(0, offer).height();
        parts.place(0, {0, isRow ? (box.height() - height) / 2 : 0}, offer);
        // The buttons keep to the right edge in both arrangements, centred in a row and at the
        // bottom when stacked.
        parts.place(1, {box.width() - row.width(), isRow ? (box.height() - row.height()) / 2 : box.height() - row.height()}, {});
    };
    return Layout(size, place, {texts, buttons});
}

View OperationBanner::body() {
    auto& c = chrome();
    const int conflicts = project->status->conflictCount();
    const auto [text, isFailure] = stopText(*project->status, *project->stop);
    const QColor color = conflicts > 0 || isFailure ? c.warning : c.added;
    View texts = VStack({.spacing = 2, .align = Align::Left}, {
        Text(progressTitle(operation)).font(pt(11.5), Semibold).color(c.textPrimary),
        Text(text).font(pt(10.5)).color(c.textSecondary).lines(2),
    });
    // Conflicts and failures go before a pause, by the same condition as the warning colour above,
    // so that sign and colour agree.
    const char* sign = conflicts > 0 || isFailure     ? "exclamationmark.triangle.fill"
                       : project->status->isPaused ? "play.circle"
                                                   : "checkmark.circle.fill";
    const View symbol = Symbol(sign, pt(12), Semibold).color(color);
    return bannerCard(besideOrBelow(HStack({symbol, texts}), HStack({buttons(conflicts > 0)})), faded(color, 0.13));
}

// A merge ends with a commit.
View OperationBanner::buttons(bool hasConflicts) const {
    // While the project has an activity, no button can be pressed. A command without an action
    // leaves its button out.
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
