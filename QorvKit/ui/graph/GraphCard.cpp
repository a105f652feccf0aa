#include "ui/graph/GraphCard.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "settings/HistorySettings.h"
#include "store/AppStore.h"
#include "store/graph/GitGraphModel.h"
#include "themes/ChromeColors.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/KeyCaps.h"
#include "ui/controls/Spinner.h"
#include "ui/graph/BranchList.h"
#include "ui/graph/CommitDetailsPane.h"
#include "ui/graph/CommitGraphList.h"
#include "ui/graph/GraphLayer.h"
#include "ui/graph/GraphSearchRow.h"
#include "ui/graph/RemoteButtons.h"

namespace qorv {

using namespace view;

static View hint(const QString& keys, const QString& text) {
    return HStack({.spacing = 4}, {KeyCaps(keys, 10), Text(text).rigid()}).rigid();
}

View GraphCard::header() const {
    auto& c = chrome();
    GitGraphModel& graph = *store->gitGraph;
    const bool isMaximized = store->settings.history.gitGraphMaximized;
    const auto* selected = store->selectedProject();
    const auto log = *graph.log;
    View hints = HStack({.spacing = 14}, {
        hint("↑↓", say("Select", "选择")),
        hint("↩", say("Show in Log", "在历史中查看")),
        hint("⇥", say("Branches ⇄ commits", "分支 ⇄ 提交")),
        hint("⎋", say("Close", "关闭")),
    }).font(pt(11)).color(c.textTertiary).lines(1);
    return HStack({.spacing = 4}, {
        IconButton{
            .symbol = isMaximized ? "arrow.down.right.and.arrow.up.left" : "arrow.up.left.and.arrow.down.right",
            .help = isMaximized ? say("Restore", "还原") : say("Maximize", "最大化"),
            .size = 11,
            .action = [this, isMaximized] { store->settings.history.gitGraphMaximized.set(!isMaximized); },
        },
        Fill(c.hairline).frame({1, len(16)}).padding(4, 0),
        selected && selected->id == *graph.projectID
            ? View(RemoteButtons{.project = store->selectedProject()->shared_from_this()})
            : nothing,
        Text(graph.summary()).font(pt(11)).color(c.textTertiary).lines(1),
        log && log->isLoading && !log->commits->isEmpty() ? View(Spinner{.size = 10}) : nothing,
        Spacer(16),
        FirstThatFits(Qt::Horizontal, {hints, Gap(0)}),
    }).padding({.left = 8, .right = 14}).frame({.height = len(34)});
}

View GraphCard::body() {
    auto& c = chrome();
    auto& history = store->settings.history;
    const auto columns = GraphColumns::of(width, history.gitGraphBranchesWidth, history.gitGraphDetailsWidth,
                                          history.gitGraphDetails);
    ResizeHandle branchesEdge{
        .width = {[width = columns.branches] { return width; },
                  [this](double width) { store->settings.history.gitGraphBranchesWidth.set(width); }},
        .range = {len(140), columns.mostBranches},
        .color = c.hairline,
        .onDoubleClick = [this] { store->settings.history.gitGraphBranchesWidth.set({}); },
    };
    DividerGrip detailsEdge{
        .axis = ResizeAxis::columns,
        .color = c.hairline,
        .onDrag = [=, this](std::optional<double> moved) { resizeDetails(moved, columns.details, columns.mostDetails); },
        .onDoubleClick = [this] { store->settings.history.gitGraphDetailsWidth.set({}); },
    };
    return VStack({.spacing = 0}, {
        header(),
        Fill(c.hairline).frame({.height = 1}),
        HStack({.spacing = 0}, {
            View(BranchList{.width = columns.branches}).frame({.width = columns.branches}).expandHeight(),
            branchesEdge,
            VStack({.spacing = 0}, {
                GraphSearchRow{.hasRoomForDetails = columns.hasRoomForDetails},
                View(CommitGraphList{.width = columns.commits}).expand(),
            }).expand(),
            columns.details > 0 ? View(detailsEdge) : nothing,
            columns.details > 0 ? View(CommitDetailsPane{}).frame({.width = columns.details}).expandHeight() : nothing,
        }).expand(),
    });
}

// They lie to the right of their edge.
void GraphCard::resizeDetails(std::optional<double> moved, double shown, double most) {
    const auto wanted = draggedLength(detailsStart, shown, moved, -1);
    if (!wanted) return;
    const double least = len(220);
    store->settings.history.gitGraphDetailsWidth.set(rounded(std::min(std::max(*wanted, least), std::max(most, least))));
}

}  // namespace qorv
