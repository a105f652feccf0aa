// The history of one file, or of some of its lines, in the log.

#include "canvas/CodeScrollContainer.h"
#include "git/Revisions.h"
#include "model/CommitLog.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/HistoryFilters.h"

namespace qorv {

static QString fileIsNew() { return say("Not committed yet · no history", "这个文件还没有提交过 · 没有历史"); }
static QString linesAreNew() { return say("These lines are not committed yet · no history", "这些行还没有提交过 · 没有历史"); }

// The request is only of interest while it shows a file of the selected project.
static const DiffRequest* shownIn(const Project* project, const ViewerModel& viewer) {
    const auto& request = viewer.request.peek();
    return project && request && request->root == project->url ? &*request : nullptr;
}

void AppStore::showHistory(const HistoryFilter& filter, Project& project, const std::optional<QString>& commit) {
    LogQuery query = project.log.query.peek();
    query.history = filter;
    query.range.reset();
    query.text.clear();
    openLog(query, project, commit);
}

void AppStore::showHistoryOfFile(const QString& path, Project& project) {
    if (isNotCommitted(path, project)) return showToast(fileIsNew());
    showHistory({committedPath(path, project)}, project);
}

void AppStore::showHistoryOfViewedFile() {
    auto* project = selectedProject();
    const auto* request = shownIn(project, *viewer);
    if (!request) return;
    const auto filter = historyOfFile(*request, *project);
    filter ? showHistory(*filter, *project) : showToast(fileIsNew());
}

void AppStore::showHistoryOfSelection() {
    auto* project = selectedProject();
    const auto* shown = shownIn(project, *viewer);
    if (!shown || !viewer->container) return;
    const auto span = viewer->container->canvas->selectedLineSpan();
    if (!span) return showHistoryOfViewedFile();

    const ChosenLines lines{span->side, span->first, span->last};
    const DiffRequest request = *shown;
    if (!areWorkingLines(lines, request)) {
        const auto filter = historyOfLines(lines, request, viewer->document.peek().get(), *project);
        return filter ? showHistory(*filter, *project) : showToast(linesAreNew());
    }
    if (isNotCommitted(request.path, *project)) return showToast(linesAreNew());
    if (viewer->typed->save() == TextState::refused) return;              // what is on disk is compared
    spawn(shared_from_this(), [this, lines, path = request.path, project = project->shared_from_this()]() -> Task<> {
        const auto filter = co_await background([&, committed = committedPath(path, *project), repo = project->url] {
            return historyOfWorkingLines(lines, path, committed, repo);
        });
        if (project.get() != selectedProject()) co_return;               // whoever has chosen since is not to be led away
        filter ? showHistory(*filter, *project) : showToast(linesAreNew());
    });
}

void AppStore::openAnnotation(const QString& commit) {
    auto* project = selectedProject();
    const auto* request = shownIn(project, *viewer);
    if (request) showHistory(historyOfFile(*request, *project).value_or(HistoryFilter{request->path}), *project, commit);
}

void AppStore::clearHistory() {
    auto* project = selectedProject();
    if (!project || !project->log.query.peek().history) return;
    LogQuery query = project->log.query.peek();
    query.history.reset();
    project->log.show(query, 0, weakly(shared_from_this(), [this, project] { loadCommitDetails(*project); }));
}

// ---------------------------------------------------------------------------------------------------- The log from its top

void AppStore::openLog(const LogQuery& query, Project& project, const std::optional<QString>& commit) {
    constexpr int firstPage = 2000;                // where one commit is wanted
    bringForward(project);
    project.browsedPath.set({});
    project.tab.set(ProjectTab::log);
    project.log.selectedAll.set(commit ? QSet<QString>{*commit} : QSet<QString>());
    project.selectedCommitFileID.set({});
    project.log.show(query, commit ? firstPage : 0, weakly(shared_from_this(), [this, &project, commit] {
        if (commit && !project.log.place(*commit)) return addToLog(*commit, project);
        loadCommitDetails(project);
    }));
    project.log.selected.set(commit);
    focusList();
}

// On top of the list, since its own place is further down than anybody wants to load.
void AppStore::addToLog(const QString& hash, Project& project) {
    spawn(shared_from_this(), [this, hash, query = project.log.query.peek(), project = project.shared_from_this()]() -> Task<> {
        const auto commit = co_await background([&, repo = project->url] { return quietly([&] { return Git::commit(hash, repo); }); });
        if (project->log.query.peek() != query) co_return;      // the log shows something else by now
        if (!commit) co_return loadCommitDetails(*project);
        project->log.putOnTop(*commit, weakly(shared_from_this(), [this, project] { loadCommitDetails(*project); }));
    });
}

}  // namespace qorv
