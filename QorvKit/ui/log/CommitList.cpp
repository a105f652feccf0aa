/*
 * Shows a project's log as rows that are looked up by number. body() hands KeyboardRows the
 * callbacks that find, select, open and draw a commit, and the last row coming into sight asks the
 * log for more. row() joins a commit with its piece of the graph and reports the pointer to the
 * shared hover card. Beside this, countMinutes() raises a counter that the rows read, so that
 * their ages are worked out anew.
 */
#include "ui/log/CommitList.h"

#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "settings/HistorySettings.h"
#include "settings/RegionSettings.h"
#include "store/AppStore.h"
#include "store/History.h"
#include "store/HistoryMenus.h"
#include "store/Viewing.h"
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
    const auto commitAt = [this](int index) { return project->log.commits.peek().value(index); };
    return View(KeyboardRows{
        .count = int(project->log.commits->size()),
        .id = [this](int index) {
            const auto& commits = project->log.commits.peek();
            // The number may lie past the end of the list; it then has an empty id instead of
            // reading outside it.
            return index < commits.size() ? commits[index].hash : QString();
        },
        .place = [this](const QString& hash) { return project->log.place(hash); },
        .selection = selection(),
        .multiSelection = project->log.selectedAll,
        .focusToken = store->listFocusToken,
        .name = "list",
        .title = say("Log", "历史"),
        .home = project->log.commits->isEmpty() ? Home::Empty : Home::First,
        .rowHeight = 44,
        .onKey = [this, openFiles](const InputEvent& event, std::optional<int>) {
            // widen() tells whether there was anything to leave, so an Escape without a search or
            // file history counts as not handled.
            if (event.key == Key::Escape) return widen();
            const bool opens = event.key == Key::Right || event.key == Key::Return;
            if (opens) openFiles();
            return opens;
        },
        .onClick = {},
        .onDoubleClick = [openFiles](int, QPointF) { openFiles(); },
        .onLastRowAppear = [this] { project->log.more(); },
        .rowsAhead = 60,                           // some screens: nobody waits for the next ones
        .newestFirst = true,
        .onScroll = {},
        .canSelect = {},
        .menu = [=, this](int index) { return HistoryMenus::logCommitMenu(*store, commitAt(index), *project); },
        .dragURLs = {},
        .dropOutline = {},
        .drop = {},
        .content = [this](int index, bool selected, bool focused) { return row(index, selected, focused); },
    }).task("minutes", [this] { return countMinutes(); });
}

// Escape leaves the search, then the history of a file.
bool CommitList::widen() const {
    // Both are read before search() or clearHistory() changes the query, so the result tells what
    // was there when the key came. With a search inside the history of a file, the first Escape
    // clears the search and the second one the history.
    const bool isSearched = !project->log.query.peek().text.isEmpty(), isOfFile = project->log.query.peek().history.has_value();
    if (isSearched) project->log.search({});
    else if (isOfFile) History::clearHistory(*store);
    return isSearched || isOfFile;
}

Binding<std::optional<QString>> CommitList::selection() const {
    return {[this] { return project->log.selected.get(); },
            [this](const std::optional<QString>& hash) {
                project->log.selected.set(hash);
                // A newly selected commit takes the place of a browsed file, so whoever selects
                // through this binding need not drop that file.
                Viewing::dropBrowsedFile(*store, *project, true);
            }};
}

View CommitList::row(int index, bool selected, bool focused) const {
    auto& c = chrome();
    // The value is not used: reading it ties the row to the counter, so that a new minute draws it
    // again.
    minute.get();
    const Commit commit = project->log.commits->value(index);
    const auto& avatars = *store->settings.history.authorAvatars;
    CommitRowView row{.commit = commit, .unpushed = project->unpushed->contains(commit.hash),
                      .avatars = avatars, .onGitHub = project->onGitHub};
    // Without a graph row `graph` stays empty, and CommitRowView draws no lanes but a wider left
    // margin.
    if (const GraphRow* graph = project->log.row(index)) {
        row.graph = *graph;
        row.lanes = GraphLanes::inAQuarterOf(len(store->settings.regions.listWidth), project->log.lanes());
    }
    if (selected) row.under = focused ? c.selection : c.hover;
    // The handler keeps copies of the commit and the avatar setting. It must not look the commit
    // up by index later, as the log may have changed by then.
    return View(row).expand().onHover([=, this](bool inside) {
        CommitHoverCard::shared().hover(commit, project->url, inside, avatars, project->onGitHub.peek());
    });
}

Task<> CommitList::countMinutes() {
    // Has no end of its own; it runs until the task that body() attached to the view is stopped.
    while (true) {
        co_await sleepFor(std::chrono::minutes(1));
        minute = minute.peek() + 1;
    }
}

}  // namespace qorv
