#include "ui/graph/CommitGraphList.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "settings/HistorySettings.h"
#include "store/AppStore.h"
#include "store/graph/GitGraphModel.h"
#include "store/graph/GraphMenus.h"
#include "store/graph/GraphPopup.h"
#include "store/graph/LinkedSearch.h"
#include "themes/ChromeColors.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/KeyboardList.h"
#include "ui/controls/Spinner.h"
#include "ui/graph/GraphRowView.h"
#include "ui/log/CommitHoverCard.h"
#include "ui/log/GraphLanes.h"

namespace qorv {

using namespace view;

View CommitGraphList::body() {
    const auto log = *store->gitGraph->log;
    if (!log) return nothing;
    // The list is there before its commits, so that it can have the keyboard.
    const bool isEmpty = log->commits->isEmpty();
    return ZStack({rows(log), !isEmpty ? nothing : log->isLoading ? Busy{.isBusy = true}.expand() : emptyState(*log)});
}

View CommitGraphList::emptyState(const CommitLog& log) const {
    const GitGraphModel& graph = *store->gitGraph;
    if (const auto& problem = *log.problem) {
        return EmptyListState("point.3.connected.trianglepath.dotted", say("Could not read the history", "无法读取提交历史"), *problem);
    }
    if (!graph.isSearching()) return EmptyListState("point.3.connected.trianglepath.dotted", say("No commits yet", "还没有提交"));
    const QString part = say("Only the latest %1 commits were searched; search older ones in the Log.",
                             "只搜索了最近 %1 个提交，更早的请在“历史”里搜索。");
    return EmptyListState("magnifyingglass", say("No matching commits", "没有匹配的提交"),
                          graph.searchedPart ? fill(part, mostSearched) : QString());
}

View CommitGraphList::rows(const std::shared_ptr<CommitLog>& log) {
    return KeyboardRows{
        .count = int(log->commits->size()),
        .id = [log](int index) { return log->commits.peek().value(index).hash; },
        .place = [log](const QString& hash) { return log->place(hash); },
        .selection = log->selected,
        .multiSelection = log->selectedAll,
        .focusToken = store->gitGraph->graphFocusToken,
        .name = "graph",
        .title = say("Git graph", "Git 树"),
        .rowHeight = 26,
        .onKey = [this, log](const InputEvent& event, std::optional<int> row) { return handleKey(event, *log, row); },
        .onClick = {},
        .onDoubleClick = [this, log](int row, QPointF place) { open(*log, row, place); },
        .onLastRowAppear = [log] { log->more(); },
        .rowsAhead = 60,
        .newestFirst = true,
        .onScroll = {},
        .canSelect = {},
        .menu = [this](int row) { return GraphMenus::ofCommit(*store, row); },
        .dragURLs = {},
        .dropOutline = {},
        .drop = {},
        .content = [this, log](int index, bool selected, bool focused) { return row(*log, index, selected, focused); },
    };
}

View CommitGraphList::row(const CommitLog& log, int index, bool selected, bool focused) {
    auto& c = chrome();
    const Commit commit = log.commits->value(index);
    const auto project = store->gitGraph->project();
    const GraphRow* graph = log.row(index);
    if (!project || !graph) return nothing;
    const auto avatars = *store->settings.history.authorAvatars;
    GraphRowView shown{
        .row = *graph,
        .columns = GraphRowColumns::of(width, log.lanes(), avatars != Settings::AuthorAvatars::off),
        .unpushed = project->unpushed->contains(commit.hash),
        .avatars = avatars,
        .onGitHub = project->onGitHub,
        .under = !selected ? c.elevated : blended(focused ? c.selection : c.hover, c.elevated),
        .onChips = [this, index](const RefChipFrames& frames) { chips->insert(index, frames); },
        .menu = [this, index](const std::optional<QList<RefLabel>>& chip) {
            const Menu menu = chip ? GraphMenus::ofLabels(*store, *chip) : Menu();
            return menu.empty() ? GraphMenus::ofCommit(*store, index) : menu;
        },
    };
    return View(shown).expand().onHover([=, repo = project->url, onGitHub = project->onGitHub.peek()](bool inside) {
        CommitHoverCard::shared().hover(commit, repo, inside, avatars, onGitHub);
    });
}

// A branch is checked out, a commit shown in the Log.
void CommitGraphList::open(const CommitLog& log, int row, QPointF place) const {
    if (const auto chip = refLabelsAt(place, chips->value(row))) return GraphMenus::checkOut(*store, *chip);
    GraphPopup::showInLog(*store, log.commits.peek().value(row).hash);
}

bool CommitGraphList::handleKey(const InputEvent& event, const CommitLog& log, std::optional<int> row) const {
    if (event.key == Key::Tab && event.mods & Mod::Shift) return false;      // back to the search
    switch (event.key) {
        case Key::Return:
            if (row) GraphPopup::showInLog(*store, log.commits.peek().value(*row).hash);
            return true;
        case Key::Right:
            store->gitGraph->focusFiles();
            return true;
        case Key::Tab:
        case Key::Left: store->gitGraph->focusBranches(); return true;
        default: return false;
    }
}

}  // namespace qorv
