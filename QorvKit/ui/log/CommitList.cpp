#include "ui/log/CommitList.h"

#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/KeyboardList.h"
#include "ui/log/CommitHoverCard.h"
#include "ui/log/CommitRowView.h"
#include "ui/log/GraphLanes.h"

namespace qorv {

using namespace view;

// By their numbers, since a copy of the list would have to be torn away from it whenever it grows.
View CommitList::body() {
    const auto openFiles = [this] { store->logFilesFocusToken.set(FocusToken::next()); };
    const auto commitAt = [this](int index) { return project->commits.peek().value(index); };
    return View(KeyboardRows{
        .count = int(project->commits->size()),
        .id = [this](int index) {
            const auto& commits = project->commits.peek();
            return index < commits.size() ? commits[index].hash : QString();
        },
        .selection = selection(),
        .multiSelection = project->selectedCommitIDs,
        .focusToken = store->listFocusToken,
        .name = "list",
        .rowHeight = 44,
        .onKey = [openFiles](const InputEvent& event, std::optional<int>) {
            const bool opens = event.key == Key::Right || event.key == Key::Return;
            if (opens) openFiles();
            return opens;
        },
        .onClick = {},
        .onDoubleClick = [openFiles](int) { openFiles(); },
        .onLastRowAppear = [this] { if (project->hasMoreCommits.peek()) project->loadLog(false); },
        .onScroll = {},
        .canSelect = {},
        .menu = [=, this](int index) { return store->logCommitMenu(commitAt(index), *project); },
        .dragURLs = {},
        .dropOutline = {},
        .drop = {},
        .content = [this](int index, bool selected, bool focused) { return row(index, selected, focused); },
    }).task("minutes", [this] { return countMinutes(); });
}

Binding<std::optional<QString>> CommitList::selection() const {
    return {[this] { return project->selectedCommitID.get(); },
            [this](const std::optional<QString>& hash) {
                project->selectedCommitID.set(hash);
                store->dropBrowsedFile(*project, true);
            }};
}

View CommitList::row(int index, bool selected, bool focused) const {
    auto& c = chrome();
    minute.get();
    const Commit commit = project->commits->value(index);
    const auto& avatars = *store->settings.authorAvatars;
    CommitRowView row{.commit = commit, .unpushed = project->unpushed->contains(commit.hash), .avatars = avatars, .onGitHub = project->onGitHub};
    const auto graph = project->logGraph();
    if (const int place = graph ? graph->index.value(commit.hash, -1) : -1; place >= 0) {
        row.graph = graph->rows[place];
        row.lanes = LogGraph::visibleLanes(graph->lanes, len(store->settings.listWidth), GraphLanes::laneWidth());
    }
    if (selected) row.under = focused ? c.selection : c.hover;
    return View(row).expand().onHover([=, this](bool inside) {
        CommitHoverCard::shared().hover(commit, project->url, inside, avatars, project->onGitHub.peek());
    });
}

Task<> CommitList::countMinutes() {
    while (true) {
        co_await sleepFor(std::chrono::minutes(1));
        minute = minute.peek() + 1;
    }
}

}  // namespace qorv
