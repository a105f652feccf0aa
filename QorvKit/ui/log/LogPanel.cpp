/*
 * Puts together the log of a project: search and filter buttons, a chip for each filter in force,
 * the list of commits and the details of the selected one. Filters change the log's query, and
 * header, chips and empty state are read from that query, so they agree without telling each
 * other. DetailsFollower lies in the background and loads details when the selection changes;
 * begin() does what was missed before the panel appeared. content() measures the room and splits
 * it between list and details.
 */
#include "ui/log/LogPanel.h"

#include "git/branches/GitRef.h"
#include "model/CommitLog.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "settings/HistorySettings.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/History.h"
#include "store/Viewing.h"
#include "store/sync/Activity.h"
#include "themes/ChromeColors.h"
#include "ui/changes/ComparisonCommitsBar.h"
#include "ui/changes/SyncBar.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/FilterChip.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/SearchBox.h"
#include "ui/controls/Spinner.h"
#include "ui/log/CommitDetail.h"
#include "ui/log/CommitList.h"
#include "ui/log/LogMenus.h"

namespace qorv {

using namespace view;

namespace {

// Stands by itself, so that a move of the selection does not build the panel anew.
struct DetailsFollower : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body() {
        const auto load = [this] { Viewing::loadCommitDetails(*store, *project); };
        // Takes no room and draws nothing; it is there for its handlers.
        return Gap(0)
            .onChange(project->log.selected, load)
            .onChange(project->log.selectedAll, [this, load](const QSet<QString>& old) {
                // A step from one commit to another changes both states, and the handler above has
                // loaded that already. This one acts when several commits are or were selected:
                // going from two to one must load again, even if `selected` stays the same.
                if (old.size() > 1 || project->log.selectedAll.peek().size() > 1) load();
            })
            .onChange(project->log.isLoading, [this] { Viewing::showCommitFileSelection(*store, *project); })
            .onChange(project->selectedCommitFileID, [this] { Viewing::showCommitFileSelection(*store, *project); });
    }
};

}  // namespace

View LogPanel::body() {
    const auto& status = *project->status;
    // Without an upstream there is nothing to be ahead of or behind, and during an operation the
    // bar stays away.
    const bool isApart = !status.operation && status.upstream && (status.ahead > 0 || status.behind > 0);
    const auto& range = project->log.query->range;
    return VStack({.spacing = 0}, {
        isApart ? View(SyncBar{.project = project}) : nothing,
        header(),
        historyChip(),
        range ? View(ComparisonCommitsBar{.range = *range, .project = project}) : nothing,
        authorChip(),
        refsChip(),
        content(),
    }).background(DetailsFollower{.project = project}).onAppear([this] { begin(); });
}

void LogPanel::begin() const {
    const CommitLog& log = project->log;
    const auto& details = log.details.peek();
    // A log that was never read is read now, unless somebody is at it already. One that was read
    // gets its details loaded only if those at hand belong to another commit.
    if (!log.wasRead()) {
        if (!log.isLoading.peek()) project->log.refresh();
    } else if (!details || details->hash != log.selected.peek()) {       // nobody followed the selection meanwhile
        Viewing::loadCommitDetails(*store, *project);
    }
}

// ---------------------------------------------------------------------------------------------------- Search and filters

View LogPanel::header() const {
    const Binding<QString> query([this] { return project->log.query->text; },
                                 [this](const QString& text) { project->log.search(text); });
    const bool hasAuthor = project->log.query->author.has_value();
    View buttons = HStack({.spacing = 4}, {
        IconButton{
            .symbol = hasAuthor ? "person.fill" : "person",
            .help = say("Filter by author", "按作者筛选"),
            .isActive = hasAuthor,
            .action = [this] {
                // Copies the panel, since the choice comes after the authors are loaded and the
                // menu has been open, when this view may have been built anew.
                const auto pick = [panel = *this](const std::optional<LogAuthor>& author) { panel.pickAuthor(author); };
                popUpAuthorMenu(project, project->log, project->log.query.peek().author, pick);
            },
        },
        IconButton{
            .symbol = "arrow.triangle.branch",
            .help = say("Branches to show", "要显示的分支"),
            .isActive = !project->log.query->refs.isEmpty(),
            .action = [this] { showBranchMenu(); },
        },
    });
    return HStack({.spacing = 4}, {
        inBox({.text = query, .placeholder = say("Search message, author or hash", "搜索提交信息、作者或哈希")},
              [this] { store->focusList(); })
            .padding({.left = 8, .top = 8, .bottom = 2}),
        buttons.padding({.top = 8, .right = 8, .bottom = 2}),
    });
}

void LogPanel::pickAuthor(const std::optional<LogAuthor>& author) const {
    // Starts from the present query, so the search text, branches and history stay as they are.
    LogQuery query = project->log.query.peek();
    query.author = author;
    project->log.show(query);
}

void LogPanel::showBranchMenu() const {
    // The project is held until the refs are read, the store only weakly: if it goes away
    // meanwhile, an error has nobody to be shown to and is dropped. The menu's place is taken
    // before the reading starts.
    spawn(project, [project = project, store = store->weak_from_this(), place = MenuPlace()]() -> Task<> {
        const auto refs = co_await Activity::attempt([repo = project->url] { return Git::refs(repo); });
        if (refs) co_return place.popUp(branchFilterMenu(project, *refs));
        if (const auto kept = store.lock()) kept->showError(say("Could not read the branches", "无法读取分支"), *refs.problem);
    });
}

View LogPanel::historyChip() const {
    const auto& history = project->log.query->history;
    if (!history) return nothing;
    return FilterChip{
        .symbol = history->lines ? "text.line.first.and.arrowtriangle.forward" : "clock.arrow.circlepath",
        .text = fill(say("History of %1", "%1 的历史"), history->title()),
        .help = history->rev == "HEAD" ? history->path : history->path + " @ " + history->rev.left(7),
        .clearHelp = say("Back to the whole Log", "回到完整历史"),
        .onClear = [this] { History::clearHistory(*store); },
    };
}

View LogPanel::authorChip() const {
    const auto& author = project->log.query->author;
    if (!author) return nothing;
    const auto& me = *project->log.me;
    return FilterChip{
        .symbol = "person",
        .text = me && me->isSame(*author) ? say("Author: me", "作者：我") : fill(say("Author: %1", "作者：%1"), shownName(*author)),
        .help = author->email.isEmpty() ? author->name : author->name + " <" + author->email + '>',
        .clearHelp = say("All authors", "所有作者"),
        .onClear = [this] { pickAuthor({}); },
    };
}

View LogPanel::refsChip() const {
    // The query decides by its title whether there is a chip; the help then lists the refs one to
    // a line.
    const auto title = project->log.query->refsTitle();
    if (!title) return nothing;
    QStringList names;
    for (const QString& ref : project->log.query->refs) names.append(shortRefName(ref));
    return FilterChip{
        .symbol = "arrow.triangle.branch",
        .text = *title,
        .help = names.join('\n'),
        .clearHelp = say("Back to the current branch", "回到当前分支"),
        .onClear = [this] { project->showCurrentBranch(); },
    };
}

// ---------------------------------------------------------------------------------------------------- Commits and details

View LogPanel::content() {
    return SizeReader([this](QSizeF size) {
        const bool isBeside = store->settings.regions.layout == WindowLayout::Preset::listTop;
        // Without commits there are no details, and the list with its empty state gets the whole
        // room. The list always goes in front, so it is at the left or at the top.
        Views parts = project->log.commits->isEmpty() ? Views() : isBeside ? detailsBeside(size) : detailsBelow(size);
        parts.insert(parts.begin(), list());
        return isBeside ? HStack({.spacing = 0}, std::move(parts)) : VStack({.spacing = 0}, std::move(parts));
    });
}

static QString noMatch(const LogQuery& query) {
    if (!query.author) return say("Nothing matches the search.", "没有符合搜索条件的提交。");
    // Names the search as a reason only if there is one: with an author alone the commits are
    // missing because of him.
    return fill(query.searched().isEmpty() ? say("None is by %1.", "没有 %1 的提交。")
                                           : say("Nothing by %1 matches the search.", "%1 的提交都不符合搜索条件。"),
                shownName(*query.author));
}

// Goes from the nearest reason to the most general. Errors come first, since an empty list then
// says nothing about the history. Author and search come before file history and range, because
// they narrow these further and may be what emptied them.
View LogPanel::emptyState() const {
    if (const auto& error = *project->errorMessage) return UnreadableState(*error, project->url);
    if (const auto& problem = *project->log.problem) return UnreadableState(*problem, project->url);
    const LogQuery& query = *project->log.query;
    if (query.author || !query.searched().isEmpty()) {
        return EmptyListState("magnifyingglass", say("No matching commits", "没有匹配的提交"), noMatch(query));
    }
    if (const auto& history = query.history) {
        return EmptyListState("clock", history->lines ? say("No commits changed these lines", "没有提交改动过这些行")
                                                      : say("No commits changed this file", "没有提交改动过这个文件"));
    }
    if (const auto& range = query.range) {
        return EmptyListState("checkmark.circle", fill(say("No commits only on %1", "没有只在 %1 上的提交"), range->includeTitle),
                              fill(say("Every commit on %1 is on %2 too.", "%1 上的提交，%2 上都有。"),
                                   range->includeTitle, range->excludeTitle));
    }
    return EmptyListState("clock", say("No commits", "没有提交"));
}

// It is there without commits, too: whoever goes there while they are read has the keyboard.
View LogPanel::list() const {
    const bool isEmpty = project->log.commits->isEmpty();
    // While the log is loading an empty list proves nothing yet, so a spinner stands there instead
    // of a reason.
    View state = !isEmpty ? nothing : project->log.isLoading ? Busy{.isBusy = true}.expand() : emptyState();
    const auto& problem = *project->log.problem;
    View note = UnreadPart(say("Git stopped reading here: ", "Git 读到这里就中断了：") + problem.value_or(QString()));
    return VStack({.spacing = 0}, {
        ZStack({View(CommitList{.project = project}).expand(), state}).expand(),
        problem && !isEmpty ? note : nothing,
    }).expand();
}

Views LogPanel::detailsBelow(QSizeF size) {
    const double least = len(120), usual = len(260);
    const double row = len(44);
    const double most = std::max(least, std::floor(size.height() - 1 - 2.5 * row));      // two rows and a half stay
    auto& chosen = store->settings.history.logDetailsHeight;
    // The kept height is limited for this size only and not overwritten, so a window that grows
    // again gets it back.
    const double wanted = std::min(most, std::max((*chosen).value_or(usual), least));
    // With len() leaving numbers as they are, a height of 600 allows up to 489 and shows the usual
    // 260. At 150 the least of 120 would leave too little, so one row of the list is kept and the
    // details get 150 - 1 - 44 = 105. At 100 they would get 55, which is below 64, and are left
    // out.
    const double height = std::max(0.0, std::min(size.height() - 1 - row, wanted));
    HorizontalResizeHandle handle{
        .height = {[height] { return height; }, [this](double height) { store->settings.history.logDetailsHeight.set(height); }},
        .range = {least, most},
        .onDoubleClick = [this] { store->settings.history.logDetailsHeight.set({}); },
    };
    if (height < len(64)) return {};               // nothing of them could be read
    return {handle, View(CommitDetail{.project = project, .height = height}).frame({.height = height}, Align::Top).clip()};
}

static constexpr double leastDetailsWidth = 300;

Views LogPanel::detailsBeside(QSizeF size) {
    // Leaves 320 to the list as long as the details still get their 300: a width of 1000 allows
    // 680. At 500 only 180 would be left, so the details keep 300 and the list gets less.
    const double most = std::max(size.width() - 320, leastDetailsWidth);
    const double width = std::min(std::max(*store->settings.history.logDetailsWidth, leastDetailsWidth), most);
    DividerGrip grip{
        .axis = ResizeAxis::columns,
        .color = chrome().border,
        .onDrag = [=, this](std::optional<double> right) { resizeDetails(right, width, most); },
    };
    return {grip, View(CommitDetail{.project = project, .height = size.height()}).frame({.width = width})};
}

void LogPanel::resizeDetails(std::optional<double> right, double shown, double most) {
    // The details lie to the right of the grip, hence -1: a drag to the right makes them narrower.
    const auto wanted = draggedLength(detailsWidthStart, shown, right, -1);
    if (!wanted) return;
    // Limited before it is kept, so a drag beyond the edge does not leave a width that was never
    // shown.
    store->settings.history.logDetailsWidth.set(rounded(std::min(std::max(*wanted, leastDetailsWidth), most)));
}

}  // namespace qorv
