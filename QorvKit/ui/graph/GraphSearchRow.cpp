/*
 * Builds the row that steers the commit graph: a text box, an author filter and, where there is
 * room, a switch for the details. Text and author go through the same graph.search call, so each
 * control passes on the other's current value and neither filter wipes out the other. Moving or
 * submitting in the box hands the focus to the graph.
 */
#include "ui/graph/GraphSearchRow.h"

#include "model/CommitLog.h"
#include "platform/text/language.h"
#include "settings/HistorySettings.h"
#include "store/AppStore.h"
#include "store/graph/GitGraphModel.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/SearchBox.h"
#include "ui/log/LogMenus.h"

namespace qorv {

using namespace view;

View GraphSearchRow::body() {
    GitGraphModel& graph = *store->gitGraph;
    // Reading shows the graph's own text; writing starts a search instead of only storing the
    // value.
    const Binding<QString> text([&graph] { return graph.text.get(); },
                                [&graph](const QString& text) { graph.search(text, graph.author.peek()); });
    const bool hasAuthor = graph.author.get().has_value(), hasDetails = store->settings.history.gitGraphDetails;
    const IconButton details{
        .symbol = "sidebar.right",
        .help = hasDetails ? say("Hide commit details", "隐藏提交详情") : say("Show commit details", "显示提交详情"),
        .isActive = hasDetails,
        .action = [this, hasDetails] { store->settings.history.gitGraphDetails.set(!hasDetails); },
    };
    return HStack({.spacing = 4}, {
        inBox({.text = text,
               .placeholder = say("Search message, author or hash", "搜索提交信息、作者或哈希"),
               .onMove = [&graph](int) { graph.focusGraph(); },
               .onSubmit = [&graph] { graph.focusGraph(); }}),
        IconButton{
            .symbol = hasAuthor ? "person.fill" : "person",
            .help = say("Filter by author", "按作者筛选"),
            .isActive = hasAuthor,
            .action = [&graph] {
                // Without a log there are no authors to offer, so the click does nothing.
                const auto log = graph.log.peek();
                if (!log) return;
                popUpAuthorMenu(log, *log, graph.author.peek(), [&graph](const std::optional<LogAuthor>& author) {
                    graph.search(graph.text.peek(), author);
                });
            },
        },
        hasRoomForDetails ? View(details) : nothing,
    }).padding({.left = 8, .top = 8, .right = 8, .bottom = 2});
}

}  // namespace qorv
