#include "ui/graph/GraphLayer.h"

#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "settings/HistorySettings.h"
#include "store/AppStore.h"
#include "store/Regions.h"
#include "ui/controls/PopupCard.h"
#include "ui/graph/GraphCard.h"

namespace qorv {

using namespace view;

GraphColumns GraphColumns::of(double card, std::optional<double> branches, std::optional<double> details, bool wantsDetails) {
    const double leastBranches = len(140), leastCommits = len(400), leastDetails = len(220);
    const bool hasRoom = card >= leastBranches + leastCommits + leastDetails + 2, hasDetails = wantsDetails && hasRoom;
    const double room = card - (hasDetails ? 2 : 1);
    GraphColumns columns{.hasRoomForDetails = hasRoom};
    columns.mostBranches = std::max(room - leastCommits - (hasDetails ? leastDetails : 0), leastBranches);
    columns.branches = branches ? std::clamp(*branches, leastBranches, columns.mostBranches)
                                : std::clamp(rounded(card / 5), len(200), len(270));
    columns.mostDetails = std::max(room - leastCommits - columns.branches, leastDetails);
    if (hasDetails) {
        const double wanted = details.value_or(std::min(rounded(card / 4), len(300)));
        columns.details = std::clamp(wanted, leastDetails, columns.mostDetails);
    }
    columns.commits = std::max(0.0, room - columns.branches - columns.details);
    return columns;
}

// Below the branch that it was opened from, as large as the window allows.
QRectF GraphLayer::frame(QSizeF window) const {
    const auto& settings = store->settings;
    const double header = store->titlebarHeight, top = (Regions::showsProjectTabs(*store) ? header : 0) + header + 4;
    if (settings.history.gitGraphMaximized) {
        return {8, top, std::max(0.0, window.width() - 16), std::max(0.0, window.height() - top - 8)};
    }
    const QPointF anchor = store->gitGraphAnchor.get().value_or(QPointF(12, top));
    const double y = std::min(0.4 * window.height(), anchor.y());
    const double width = std::min(window.width() - 16, len(940) + (settings.history.gitGraphDetails ? len(300) + 1 : 0));
    const double height = std::min(window.height() - y - 12, len(580));
    return {std::min(window.width() - width - 8, std::max(anchor.x(), 8.0)), y, std::max(0.0, width), std::max(0.0, height)};
}

View GraphLayer::body() {
    return SizeReader([this](QSizeF window) {
        const QRectF place = frame(window);
        View card = GraphCard{.width = place.width()};
        return ZStack(Align::TopLeft, {
            Fill(faded(Qt::black, 0.06)).onClick([this] { store->closePopup(true); }).label(say("Close", "关闭")),
            popupCard(card.frame({place.width(), place.height()}), 12).offset(place.x(), place.y()).keepsTab(),
        }).onExit([this] { store->closePopup(true); });
    });
}

}  // namespace qorv
