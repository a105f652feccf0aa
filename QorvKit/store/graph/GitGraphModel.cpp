/*
 * Keeps what the commit graph shows in step with one repository: its refs, the chosen scope and
 * the commits of that scope. Choosing a history goes through showScope, which hands a changed
 * scope to showCommits; that lets the log show the history or, while a text or an author is set,
 * passes on to findMatches. loadRefs reads the refs and what hangs on them, and projectDidRefresh
 * calls it once they or HEAD have changed. Answers come later, when another project may be shown:
 * tasks in a slot are cancelled by reset, spawned ones compare projectID again before they write.
 */
#include "store/graph/GitGraphModel.h"

#include "git/Git.h"
#include "git/branches/Worktrees.h"
#include "git/history/Log.h"
#include "model/Project.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "remote/BrokenLine.h"
#include "settings/HistorySettings.h"
#include "store/AppStore.h"
#include "store/graph/LinkedSearch.h"

namespace qorv {

// Of "ref:refs/heads/main" and "recent:ref:refs/heads/main"; empty for all other rows.
static QString refOfRow(const QString& id) {
    // A Git ref name can't contain a colon, so the first match is the prefix and not a part of the
    // name.
    const qsizetype name = id.indexOf("ref:");
    return name < 0 ? QString() : id.sliced(name + 4);
}

// Looked up anew at each call, since the project may be gone from the store. The shared pointer
// keeps it alive for a caller that goes on after the window has dropped it; callers here return at
// once when there is none.
std::shared_ptr<Project> GitGraphModel::project() const {
    const auto kept = store.lock();
    Project* found = kept && *projectID ? kept->project(**projectID) : nullptr;
    return found ? found->shared_from_this() : nullptr;
}

void GitGraphModel::focusGraph() { graphFocusToken.set(FocusToken::next()); }

void GitGraphModel::focusBranches() { branchFocusToken.set(FocusToken::next()); }

void GitGraphModel::focusFiles() { filesFocusToken.set(FocusToken::next()); }

void GitGraphModel::open(Project& project) {
    constexpr int page = 400, most = 1200;         // older ones are in the Log
    // For the same project this is skipped, so scope, filter and search stay as they were left.
    // reset comes first, while `log` is still the one of the former project, which it clears.
    if (projectID.peek() != project.id) {
        reset();
        projectID.set(project.id);
        log.set(std::make_shared<CommitLog>(project.url, page, most));
        // The model owns the log and the log keeps this function, so a shared pointer in it would
        // be a cycle that frees neither.
        log.peek()->choose = [graph = weak_from_this()] {
            const auto kept = graph.lock();
            return kept ? kept->commitToSelect() : std::nullopt;
        };
        scope.set(LogQuery::allBranches());
        text.set({});
        author.set({});
        selectedBranchID.set("scope:all");
        selectedBranchIDs.set({});
        list.set({});
        // The next project may have a checked out branch of the same name, and its folders are to
        // be opened too.
        revealedHead.reset();
        refs.set(std::make_shared<const SortedRefs>());
        recentCheckouts.set({});
        distances.set({});
        checkedOut.clear();
    }
    // Also for the same project, and after `list` was emptied for another one, which would have
    // dropped the favorites again.
    if (const auto kept = store.lock()) {
        list.modify(
            [&](BranchListState& state) { state.favorites = kept->settings.history.branchFavorites.peek().value(project.key); });
    }
    // The commits of an earlier search may be out of date; without this, findMatches would take
    // them again as long as the scope is the same.
    forgetSearched();
    showCommits();                                 // first: they are waited for
    project.loadUnpushed();
    loadRefs();
    focusGraph();
}

// The chosen scope, text and author are not touched, and the distances stay to be shown until they
// are counted again: only the note of which branches were counted goes.
void GitGraphModel::reset() {
    readingRefs.cancel();
    counting.cancel();
    searching.cancel();
    forgetSearched();
    linked.clear();
    countedBranches.clear();
    branchesToCount.clear();
    if (log.peek()) log.peek()->clear();
}

// ---------------------------------------------------------------------------------------------------- Refs

void GitGraphModel::loadRefs() {
    const auto shown = project();
    if (!shown) return;
    const auto& status = shown->status.peek();
    // HEAD is taken from the status as the reading starts. If it moves meanwhile, headCommit
    // differs from the new status, and the next projectDidRefresh reads again.
    readingRefs.replace(weak_from_this(), [this, repo = shown->url, head = status.headOID, branch = status.branch]() -> Task<> {
        auto [all, branches, recent] = co_await together(
            untilAnswered(repo, [repo] { return quietly([&] { return Git::refs(repo); }); }),
            untilAnswered(repo, [repo] { return Git::checkedOutBranches(repo); }),
            untilAnswered(repo, [repo] { return Git::recentCheckouts(200, repo); }));
        // Before the next line, which moves `all` away.
        leaveGoneBranches(all);
        auto sorted = co_await background([all = std::move(all)] { return std::make_shared<const SortedRefs>(all); });
        // checkedOut and headCommit are plain fields that tell nobody of a change, so they are set
        // before refs: whoever reacts to the new refs finds them in place.
        checkedOut = std::move(branches);
        headCommit = head.value_or(QString());
        countedBranches.clear();                   // the old numbers stay until there are new ones
        // In a repository without commits `head` is empty, so it doesn't count as detached.
        list.modify([&](BranchListState& state) { state.isDetached = head && !branch; });
        refs.set(std::move(sorted));
        recentCheckouts.set(std::move(recent));
        revealHead();
    });
}

// Once for each branch that is checked out: a folder that the user has closed stays closed.
void GitGraphModel::revealHead() {
    const GitRef* head = refs.peek()->head();
    const auto name = head ? std::optional(head->name) : std::nullopt;
    // The name is noted even when there is none. From main to a detached HEAD and back to main,
    // the middle step stores nothing, so main counts as new and its folders are opened again.
    if (std::exchange(revealedHead, name) == name || !head) return;
    const QStringList folders = foldersAround(*head);
    if (folders.isEmpty()) return;
    list.modify([&](BranchListState& state) { state.openFolders.unite({folders.begin(), folders.end()}); });
}

// Nobody tells what a refresh was for, so the refs are compared: they are read in a moment, the history is not.
void GitGraphModel::projectDidRefresh(Project& project) {
    const auto kept = store.lock();
    const bool isOpen = kept && (kept->popup.peek() == Popup::gitGraph || kept->graphUnderDialog.peek());
    // A closed graph needs no reading here, since open reads the refs and commits itself. Under a
    // dialog it still counts as open.
    if (!isOpen || projectID.peek() != project.id) return;
    spawn(weak_from_this(), [this, shown = project.shared_from_this()]() -> Task<> {
        const auto read = [repo = shown->url] { return quietly([&] { return Git::refs(repo); }); };
        const auto all = co_await untilAnswered(shown->url, read);
        // Taken after the wait, because refs may have been replaced during it.
        const SortedRefs& known = *refs.peek();
        qsizetype count = 0;
        for (const auto kind : {GitRef::Kind::local, GitRef::Kind::remote, GitRef::Kind::tag}) count += known.of(kind).size();
        // With equal counts, finding each ref that was read unchanged among the known ones also
        // shows that none is gone. If one of three is renamed, the count is still 3, but the new
        // name isn't found.
        const bool isSame = count == all.size() && std::ranges::all_of(all, [&](const GitRef& ref) {
            const GitRef* before = known.find(ref.name);
            return before && *before == ref;
        });
        // HEAD is compared as well: when it is detached, it can move to another commit while each
        // ref stays the same.
        if (projectID.peek() != shown->id || (isSame && headCommit == shown->status.peek().headOID.value_or(QString())))
            co_return;
        leaveGoneBranches(all);
        forgetSearched();
        showCommits();
        shown->loadUnpushed();
        loadRefs();
    });
}

// Answers at once with the number known so far, or an empty one, and leaves the counting for
// later. The name is noted before there is a result, so asking again doesn't count twice; loadRefs
// clears the notes to have it counted anew. Only the first name in the queue posts countDistances:
// if 30 rows ask in one go, the other 29 just join the list, and Git is asked once for all 30.
Git::UpstreamDistance GitGraphModel::distance(const GitRef& ref) {
    if (ref.kind != GitRef::Kind::local || !ref.upstream || ref.upstreamGone) return {};
    if (!countedBranches.contains(ref.name)) {
        countedBranches.insert(ref.name);
        branchesToCount.append(ref.name);
        if (branchesToCount.size() == 1) onMain(weakly(shared_from_this(), [this] { countDistances(); }));
    }
    return distances->value(ref.name);
}

// Those that came into sight together.
void GitGraphModel::countDistances() {
    const auto shown = project();
    if (!shown) return;
    // Taking the list leaves an empty one behind, so the next branch that asks is the first again
    // and posts the next count.
    spawn(weak_from_this(), [this, repo = shown->url, id = shown->id, branches = std::exchange(branchesToCount, {})]() -> Task<> {
        const auto counted =
            co_await untilAnswered(repo, [&] { return quietly([&] { return Git::upstreamDistances(branches, repo); }); });
        if (projectID.peek() != id) co_return;
        auto all = distances.peek();
        for (const QString& branch : branches) {
            const auto found = counted.find(branch);
            // Without an answer the old number goes too, or it would stay beside a branch it no
            // longer fits.
            if (found == counted.end()) all.remove(branch);
            else all.insert(branch, *found);
        }
        distances.set(std::move(all));
    });
}

// A branch that is checked out in any worktree is left out: moving its ref alone would leave the
// files there at the old commit.
bool GitGraphModel::isUpdatable(const GitRef& ref) const {
    return ref.kind == GitRef::Kind::local && !ref.isHead && ref.upstream && !ref.upstreamGone && !checkedOut.contains(ref.name);
}

// The pointer leads into the refs shown now, so it must not be kept until they are replaced.
// Several selected rows, or a row that isn't a ref, give none.
const GitRef* GitGraphModel::selectedBranchToUpdate() const {
    if (selectedBranchIDs->size() > 1 || !*selectedBranchID) return nullptr;
    const GitRef* ref = (*refs)->find(refOfRow(**selectedBranchID));
    return ref && isUpdatable(*ref) ? ref : nullptr;
}

void GitGraphModel::toggleFavorite(const GitRef& ref) {
    // The right side of an assignment is evaluated first, so isFavorite is asked before [] adds an
    // entry. For main without an entry it says true and false is stored; removing the entry
    // instead would make main a favorite again.
    list.modify([&](BranchListState& state) { state.favorites[ref.name] = !state.isFavorite(ref); });
    const auto kept = store.lock();
    const auto shown = project();
    if (kept && shown) kept->settings.history.branchFavorites.modify([&](auto& all) { all[shown->key] = list.peek().favorites; });
}

// ---------------------------------------------------------------------------------------------------- Choosing a history

// A name that no longer exists leaves what is shown; without any, that is all branches.
void GitGraphModel::leaveGoneBranches(const QList<GitRef>& all) {
    // An empty scope stands for HEAD and names no branch that could go. An empty list of refs
    // changes nothing either.
    if (all.isEmpty() || scope.peek().isEmpty() || scope.peek() == LogQuery::allBranches()) return;
    QSet<QString> names;
    for (const GitRef& ref : all) names.insert(ref.name);
    QStringList left = scope.peek();
    left.removeIf([&](const QString& name) { return !names.contains(name); });
    if (left == scope.peek()) return;
    if (left.isEmpty()) return showScope(LogQuery::allBranches(), "scope:all");
    // Matters when two or more names are left; for a single one showScope replaces the set by the
    // one row.
    QSet<QString> ids = selectedBranchIDs.peek();
    ids.removeIf([&](const QString& id) { return !names.contains(refOfRow(id)); });
    selectedBranchIDs.set(ids);
    showScope(left, ids.contains(selectedBranchID.peek().value_or(QString())) ? *selectedBranchID.peek() : "ref:" + left.first());
}

// Sets the scope directly and not through showScope, so the commits are not loaded again for a
// mere change of name. Without this, leaveGoneBranches would find the old name missing at the next
// reading and drop it from the scope.
void GitGraphModel::followRename(const QString& from, const QString& to) {
    // Cuts the old name off the end and keeps what is before it: "recent:ref:refs/heads/old" loses
    // 14 characters, and "recent:ref:" is put before the new name.
    const auto renamed = [&](const QString& id) { return refOfRow(id) == from ? id.chopped(from.size()) + to : id; };
    QStringList names = scope.peek();
    std::ranges::replace(names, from, to);
    QSet<QString> ids;
    for (const QString& id : selectedBranchIDs.peek()) ids.insert(renamed(id));
    scope.set(names);
    selectedBranchIDs.set(ids);
    if (selectedBranchID.peek()) selectedBranchID.set(renamed(*selectedBranchID.peek()));
    if (list.peek().favorites.contains(from)) {
        list.modify([&](BranchListState& state) { state.favorites[to] = state.favorites.take(from); });
    }
}

// A heading or folder has no history: it becomes the selected row, while the commits on show stay.
void GitGraphModel::select(const BranchRow& row) {
    if (const auto* history = std::get_if<BranchRow::History>(&row.content)) return showScope(history->refs, row.id);
    if (row.ref()) return showScope({row.ref()->name}, row.id);
    selectedBranchID.set(row.id);
    selectedBranchIDs.set({row.id});
}

void GitGraphModel::fold(const BranchRow& row) {
    // One toggle serves opposite meanings: a section is open unless its key is in closedSections,
    // a folder is closed unless its key is in openFolders. While filtering, both are open unless
    // they are in closedWhileFiltering, so the lasting sets are left as they were.
    const auto toggle = [](QSet<QString>& keys, const QString& key) {
        if (!keys.remove(key)) keys.insert(key);
    };
    list.modify([&](BranchListState& state) {
        const bool filters = state.filters();
        if (const auto* section = std::get_if<BranchRow::Heading>(&row.content))
            toggle(filters ? state.closedWhileFiltering : state.closedSections, section->key);
        if (const auto* folder = std::get_if<BranchRow::Folder>(&row.content))
            toggle(filters ? state.closedWhileFiltering : state.openFolders, folder->key);
    });
}

void GitGraphModel::selectNext(int step) {
    QList<BranchRow> choices = rows.peek();
    choices.removeIf([](const BranchRow& row) { return !row.hasHistory(); });
    const auto now =
        std::ranges::find(choices, selectedBranchID.peek(), [](const BranchRow& row) { return std::optional(row.id); });
    // The selected row may not be among the choices, as when it is a folder or hidden in one: then
    // a step down starts at the first and a step up at the last. At the ends the selection stays:
    // with five choices, one step on from index 4 gives 5, which is clamped to 4.
    const qsizetype next = now == choices.end() ? (step > 0 ? 0 : choices.size() - 1) : now - choices.begin() + step;
    select(choices[std::clamp<qsizetype>(next, 0, choices.size() - 1)]);
}

void GitGraphModel::selectBranches(const QSet<QString>& ids) {
    QStringList names;
    // Goes by the rows to get the names in the order of the list, which the set doesn't have. A
    // branch that is also among the recent ones has two rows but gives one name.
    for (const BranchRow& row : rows.peek()) {
        if (row.ref() && ids.contains(row.id) && !names.contains(row.ref()->name)) names.append(row.ref()->name);
    }
    selectedBranchIDs.set(ids);
    if (!names.isEmpty()) showScope(names, selectedBranchID.peek().value_or(QString()));
}

void GitGraphModel::showScope(const QStringList& names, const QString& rowID) {
    // With several names the caller has set the selected rows already. The same scope under
    // another row, such as the recent one of a branch, moves the selection and loads nothing.
    if (names.size() < 2) selectedBranchIDs.set({rowID});
    selectedBranchID.set(rowID);
    if (names == scope.peek()) return;
    scope.set(names);
    if (log.peek()) log.peek()->selected.set({});
    showCommits();
}

QString GitGraphModel::scopeTitle() const {
    if (*scope == LogQuery::allBranches()) return say("All branches", "全部分支");
    if (scope->isEmpty()) return "HEAD";
    return LogQuery{.refs = *scope}.refsTitle().value_or("HEAD");
}

// ---------------------------------------------------------------------------------------------------- Commits

void GitGraphModel::showCommits() {
    if (!log.peek()) return;
    // Before either way of showing, so that a search still under way can't put its rows over the
    // new ones.
    searching.cancel();
    if (isSearching()) return findMatches();
    linked.clear();
    searchedPart.set(false);
    log.peek()->show({.refs = scope.peek()});
}

// The log asks this through `choose`. The tip of the first ref in the scope is preferred; if that
// is no known ref, or its tip isn't among the loaded commits, the commit of HEAD is taken. Git
// labels it "HEAD -> main" on a branch and plain "HEAD" when detached.
std::optional<QString> GitGraphModel::commitToSelect() const {
    if (isSearching()) return {};
    const CommitLog& shown = *log.peek();
    const GitRef* first = scope.peek().isEmpty() ? nullptr : refs.peek()->find(scope.peek().first());
    if (first && shown.place(first->target)) return first->target;
    for (const Commit& commit : shown.commits.peek()) {
        if (std::ranges::any_of(commit.refs, [](const QString& ref) { return ref == "HEAD" || ref.startsWith("HEAD -> "); }))
            return commit.hash;
    }
    return {};
}

bool GitGraphModel::isSearching() const { return !trimBlanks(*text).isEmpty() || *author; }

void GitGraphModel::search(const QString& nextText, const std::optional<LogAuthor>& nextAuthor) {
    const bool wasSearching = isSearching();
    text.set(nextText);
    author.set(nextAuthor);
    // Emptying the fields has to bring the plain history back, hence wasSearching. A blank typed
    // into an empty field changes neither and loads nothing.
    if (isSearching() || wasSearching) showCommits();
}

// The commits are read once for each scope. After that a letter costs only looking through them, and until that is done the rows
// of the text before stay.
void GitGraphModel::findMatches() {
    const auto shown = project();
    if (!shown) return;
    log.peek()->query.set({.refs = scope.peek()});                       // whose authors are offered
    if (!searched || searched->scope != scope.peek()) {
        const auto tell = weakly(log.peek(), [log = log.peek().get()](const QString& problem) {
            log->problem.set(problem);
            log->isLoading.set(false);
        });
        const auto read = [=, refs = scope.peek(), repo = shown->url]() -> Task<QList<Commit>> {
            return untilAnswered(
                repo, [=] { return childrenFirst(Git::logWithBodies(refs, mostSearched, repo)); }, tell);
        };
        forgetSearched();
        searched.emplace(scope.peek(), Shared<QList<Commit>>(read));
        log.peek()->isLoading.set(true);
    }
    const QString words = trimBlanks(text.peek()).toString();
    searching.replace(weak_from_this(), [this, all = searched->commits, words, who = author.peek()]() -> Task<> {
        std::optional<QString> problem;
        LinkedRows found;
        // An error leaves `found` empty, so the rows of the text before give way to none, with the
        // problem beside them.
        try {
            const QList<Commit> commits = co_await all;
            // Reaching the limit means that older commits may have been left out.
            searchedPart.set(commits.size() >= mostSearched);
            found = co_await background([&] { return linkedRows(commits, words, who); });
        } catch (const Error& error) {
            problem = error.text;
        }
        // Set before the rows, since `linked` tells nobody of a change and has to fit the rows
        // once they appear.
        linked = std::move(found.linked);
        log.peek()->showRows(std::move(found.rows), found.isCut);
        log.peek()->problem.set(problem);
    });
}

void GitGraphModel::forgetSearched() {
    if (searched) searched->commits.job().cancel();
    searched.reset();
}

// Puts the title before a count, as in "main · 12 commits". While nothing is there yet, or reading
// failed, the title stands alone rather than claiming 0 commits.
QString GitGraphModel::summary() const {
    if (!*log) return {};
    const CommitLog& shown = **log;
    const qsizetype count = shown.commits->size();
    const QString title = scopeTitle();
    if (count == 0 && (shown.isLoading || *shown.problem)) return title;
    if (!isSearching()) {
        if (shown.isCapped) {
            const QString latest = say("%1 · latest %2 commits · older ones in the Log", "%1 · 最近 %2 个提交 · 更早的在“历史”里");
            return fill(latest, title, count);
        }
        // The plus belongs to the compared text: "1+" is not "1" and so takes the plural.
        const QString number = QString::number(count) + (shown.hasMore ? "+" : "");
        return fill(number == "1" ? say("%1 · %2 commit", "%1 · %2 个提交") : say("%1 · %2 commits", "%1 · %2 个提交"), title, number);
    }
    QStringList parts = {title};
    if (*author) parts.append((*author)->name.isEmpty() ? (*author)->email : (*author)->name);
    parts.append(fill(shown.isCapped ? say("first %1 matches", "前 %1 个匹配")
                      : count == 1   ? say("%1 match", "%1 个匹配")
                                     : say("%1 matches", "%1 个匹配"),
                      count));
    if (searchedPart) parts.append(fill(say("in the latest %1 commits", "在最近 %1 个提交中"), mostSearched));
    return parts.join(" · ");
}

}  // namespace qorv
