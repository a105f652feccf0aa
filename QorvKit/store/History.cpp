// The history of one file, or of some of its lines, in the log.

#include "store/History.h"

#include "canvas/CodeScrollContainer.h"
#include "git/Revisions.h"
#include "model/CommitLog.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "remote/BrokenLine.h"
#include "store/AppStore.h"
#include "store/GoneOn.h"
#include "store/HistoryFilters.h"
#include "store/Viewing.h"

namespace qorv::History {

static void addToLog(AppStore&, const QString& hash, Project&);

static QString fileIsNew() { return say("Not committed yet · no history", "这个文件还没有提交过 · 没有历史"); }
static QString linesAreNew() { return say("These lines are not committed yet · no history", "这些行还没有提交过 · 没有历史"); }

// The request is only of interest while it shows a file of the selected project.
static const DiffRequest* shownIn(const Project* project, const ViewerModel& viewer) {
    // The pointer leads into the viewer's own request, so it is good only until the viewer is
    // given another one. Code that waits has to copy what it needs first.
    const auto& request = viewer.request.peek();
    return project && request && request->root == project->url ? &*request : nullptr;
}

void showHistory(AppStore& store, const HistoryFilter& filter, Project& project, const std::optional<QString>& commit) {
    // Starts from the present query, so what is not reset here carries over. A range or a search
    // text left in place would hide some of the file's commits.
    LogQuery query = project.log.query.peek();
    query.history = filter;
    query.range.reset();
    query.text.clear();
    openLog(store, query, project, commit);
}

void showHistoryOfFile(AppStore& store, const QString& path, Project& project) {
    if (isNotCommitted(path, project)) return store.showToast(fileIsNew());
    // A file renamed from a.txt to b.txt since the last commit is looked up as a.txt, because no
    // commit knows the new name yet.
    showHistory(store, {committedPath(path, project)}, project);
}

void showHistoryOfViewedFile(AppStore& store) {
    auto* project = store.selectedProject();
    const auto* request = shownIn(project, *store.viewer);
    if (!request) return;
    const auto filter = historyOfFile(*request, *project);
    filter ? showHistory(store, *filter, *project) : store.showToast(fileIsNew());
}

// There are three ways on from here. Without a span of lines the whole file is meant; lines that
// the shown document or its commits can account for are answered at once; lines of the file on
// disk need a comparison with the last commit, which runs in a task.
void showHistoryOfSelection(AppStore& store) {
    auto* project = store.selectedProject();
    const auto* shown = shownIn(project, *store.viewer);
    if (!shown || !store.viewer->container) return;
    const auto span = store.viewer->container->canvas->selectedLineSpan();
    if (!span) return showHistoryOfViewedFile(store);

    const ChosenLines lines{span->side, span->first, span->last};
    const DiffRequest request = *shown;
    if (!areWorkingLines(lines, request)) {
        const auto filter = historyOfLines(lines, request, store.viewer->document.peek().get(), *project);
        return filter ? showHistory(store, *filter, *project) : store.showToast(linesAreNew());
    }
    if (isNotCommitted(request.path, *project)) return store.showToast(linesAreNew());
    spawn(store.shared_from_this(), [&store, lines, path = request.path, project = project->shared_from_this()]() -> Task<> {
        // If the typed text could not be saved, the search ends here: line numbers from the viewer
        // would not fit the older text on disk.
        if (!co_await store.viewer->typed->saveWhole(project->url)) co_return;     // what is on disk is compared
        // The committed path is looked up while the closure is made, not when it runs, since that
        // reads the project's list of changes. The search itself then works with plain values.
        const auto find = [&, committed = committedPath(path, *project), repo = project->url] {
            return historyOfWorkingLines(lines, path, committed, repo);
        };
        const auto tell = [&store](const QString& problem) { store.showToast(problem); };
        const auto filter = co_await untilAnswered(project->url, find, tell);
        if (project.get() != store.selectedProject()) co_return;         // whoever has chosen since is not to be led away
        if (!filter) co_return store.showToast(linesAreNew());
        // The closure shares ownership of the project and copies the filter, because the button in
        // the message may be pressed long after this task has ended.
        leadThere(store, say("The history of these lines was found", "已找到这些行的历史"),
                  [=, &store] { showHistory(store, *filter, *project); });
    });
}

void openAnnotation(AppStore& store, const QString& commit) {
    auto* project = store.selectedProject();
    const auto* request = shownIn(project, *store.viewer);
    // The line already names a commit, so the log is opened even where the file as shown has no
    // history of its own; the path alone then serves as the filter.
    if (request) showHistory(store, historyOfFile(*request, *project).value_or(HistoryFilter{request->path}), *project, commit);
}

void clearHistory(AppStore& store) {
    auto* project = store.selectedProject();
    if (!project || !project->log.query.peek().history) return;
    LogQuery query = project->log.query.peek();
    // Only the history goes. The other parts of the query stay, but the range and the text that
    // `showHistory` dropped do not come back.
    query.history.reset();
    project->log.show(query, 0,
                      weakly(store.shared_from_this(), [&store, project] { Viewing::loadCommitDetails(store, *project); }));
}

// ---------------------------------------------------------------------------------------------------- The log from its top

void openLog(AppStore& store, const LogQuery& query, Project& project, const std::optional<QString>& commit) {
    constexpr int firstPage = 2000;                // where one commit is wanted
    Viewing::bringForward(store, project);
    project.browsedPath.set({});
    project.tab.set(ProjectTab::log);
    project.log.selectedAll.set(commit ? QSet<QString>{*commit} : QSet<QString>());
    project.selectedCommitFileID.set({});
    // Runs once the log has loaded. A commit found among the loaded rows is put in its place and
    // its details are loaded; one that is not there is fetched by `addToLog`, which loads the
    // details afterwards.
    project.log.show(query, commit ? firstPage : 0, weakly(store.shared_from_this(), [&store, &project, commit] {
        if (commit && !project.log.place(*commit)) return addToLog(store, *commit, project);
        Viewing::loadCommitDetails(store, project);
    }));
    project.log.selected.set(commit);
    store.focusList();
}

// On top of the list, since its own place is further down than anybody wants to load.
static void addToLog(AppStore& store, const QString& hash, Project& project) {
    // The query is copied before the fetch begins and compared once it is over. Without that, a
    // slow answer could put a commit on top of a list that it was not asked for.
    spawn(store.shared_from_this(),
          [&store, hash, query = project.log.query.peek(), project = project.shared_from_this()]() -> Task<> {
        const auto commit =
            co_await background([&, repo = project->url] { return quietly([&] { return Git::commit(hash, repo); }); });
        if (project->log.query.peek() != query) co_return;      // the log shows something else by now
        // A commit that cannot be read is not reported. The details are still loaded, so the log
        // does not stay without them.
        if (!commit) co_return Viewing::loadCommitDetails(store, *project);
        const auto showDetails = [&store, project] { Viewing::loadCommitDetails(store, *project); };
        project->log.putOnTop(*commit, weakly(store.shared_from_this(), showDetails));
    });
}

}  // namespace qorv::History
