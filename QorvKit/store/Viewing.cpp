// What the viewer shows. Views never tell it: they change what a project has selected, and `updateViewer` finds the file.

#include "model/ChangeList.h"
#include "model/CommitLog.h"
#include "model/RowIds.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"

namespace qorv {

using namespace std::chrono_literals;

// ---------------------------------------------------------------------------------------------------- Requests

static const FileChange* changeAt(const QString& path, const QList<FileChange>& changes) {
    auto found = std::ranges::find(changes, path, &FileChange::path);
    return found == changes.end() ? nullptr : &*found;
}

static bool isStaged(const FileChange& change) { return change.stage == FileChange::Stage::staged; }

// Of a file that is staged and changed again, the half that is being shown, else the one that can be edited.
static const FileChange* shownHalf(const QString& path, const QList<FileChange>& changes, const std::optional<DiffRequest>& shown) {
    const bool staged = shown && shown->path == path && std::holds_alternative<DiffRequest::Staged>(shown->source);
    const FileChange* chosen = nullptr;
    for (const auto& change : changes) {
        if (change.path != path) continue;
        if (isStaged(change) == staged) return &change;
        if (!chosen) chosen = &change;
    }
    return chosen;
}

// Whoever has typed in a file keeps its text in sight, be it staged or committed meanwhile, by whomever.
static DiffRequest requestForEdited(const QString& path, const Project& project, bool ignoreWhitespace) {
    for (const auto& change : project.allChanges())
        if (change.path == path && !isStaged(change)) return project.diffRequest(change, ignoreWhitespace);
    FileChange unchanged{.path = path};
    if (project.isStaging()) unchanged.stage = FileChange::Stage::unstaged;
    DiffRequest request = project.diffRequest(unchanged, ignoreWhitespace);
    request.kind = {};                             // Git may not know the file at all
    return request;
}

// A file that has changed is shown as its change, whichever way it was opened.
DiffRequest AppStore::requestForPath(const QString& path, const Project& project) const {
    const auto& shown = viewer->request.peek();
    if (const auto& comparison = project.comparison.peek(); comparison && project.tab.peek() == ProjectTab::changes) {
        if (auto change = project.compareChange(path)) return comparisonRequest(*change, *comparison, project);
    } else {
        const auto changes = project.allChanges();
        const auto* change = shownHalf(path, changes, shown);
        const bool ignoresBlanks = settings.viewer.ignoreWhitespace.peek();
        const bool isCompared = isShown(path, project.url) && !std::holds_alternative<DiffRequest::File>(shown->source);
        const bool isEdited = viewer->isEdited(project.url, path) || (isCompared && viewer->isBeingEdited());
        if (change && (!isStaged(*change) || (isCompared && !isEdited))) return project.diffRequest(*change, ignoresBlanks);
        if (isCompared && isEdited && !viewer->editsMatchBase()) return requestForEdited(path, project, ignoresBlanks);
    }
    return {.root = project.url, .path = path, .source = DiffRequest::File{}};
}

DiffRequest AppStore::commitRequest(const FileChange& file, const Commit& commit, const Project& project) const {
    DiffRequest::Commit versions{commit.hash, commit.parents.isEmpty() ? std::nullopt : std::optional(commit.parents.first())};
    if (const auto& details = project.log.details.peek(); details && details->combined && details->combined->contains(file.path)) {
        const auto combined = details->combined->value(file.path);
        versions = {combined.after, combined.before};
    }
    return {.root = project.url,
            .path = file.path,
            .oldPath = file.oldPath,
            .kind = file.kind,
            .source = versions,
            .ignoreWhitespace = settings.viewer.ignoreWhitespace.peek()};
}

bool AppStore::isShown(const QString& path, const Location& root) const {
    const auto& shown = viewer->request.peek();
    return shown && shown->path == path && shown->root == root;
}

// `stamp` changes with the other side of the comparison.
void AppStore::show(const DiffRequest& request, const std::optional<QString>& stamp) {
    if (viewer->request.peek() == request) return viewer->refresh(stamp);
    const bool isOther = !isShown(request.path, request.root);
    viewer->display(request, {}, !isOther);
    auto* project = selectedProject();
    if (!isOther || !project) return;
    // Also when it shows by itself, as the first change after a start does: who goes on from there may want to come back.
    if (!selectionTimer.running()) noteRecent(request.path, *project);
    revealInTreeIfFollowing(request.path, *project);
}

void AppStore::showWorkingTreeChange(const FileChange& change, const Project& project) {
    show(project.diffRequest(change, settings.viewer.ignoreWhitespace.peek()), project.status.peek().headOID);
}

// ---------------------------------------------------------------------------------------------------- From the selection

void AppStore::updateViewer() {
    auto* project = selectedProject();
    if (!project || project->viewerClosed.peek()) return viewer->close();
    viewer->setBaseStamp(project->status.peek().headOID);
    if (project->browsedPath.peek()) {
        showBrowsedFile(*project);
    } else if (project->tab.peek() == ProjectTab::log) {
        showCommitFile(*project);
    } else {
        showSelectedChange(*project);
    }
}

void AppStore::showBrowsedFile(Project& project) {
    const QString path = *project.browsedPath.peek();
    const auto request = requestForPath(path, project);
    selectListRow(path, project);
    show(request, project.status.peek().headOID);
    if (request.kind || project.url.isRemote()) return;            // a change, be it that the file was deleted

    // A file that is gone gives way to what the list has selected.
    goneFile.replace(shared_from_this(), [this, path, kept = project.shared_from_this()]() -> Task<> {
        bool exists = co_await background([file = join(kept->url.path(), path)] { return files::info(file).has_value(); });
        if (exists || kept->browsedPath.peek() != path) co_return;
        kept->browsedPath.set({});
        if (kept.get() == selectedProject()) updateViewer();
    });
}

void AppStore::showCommitFile(Project& project) {
    CommitLog& log = project.log;
    if (!log.wasRead() && !log.isLoading.peek()) log.refresh();
    // Whoever has gone back to the text before the Log was there keeps it.
    if (viewer->isBeingEdited() && viewer->request.peek()->root == project.url && !listFocusToken.peek().isOpen()) {
        return project.browsedPath.set(viewer->request.peek()->path);
    }
    const auto commit = log.selectedCommit();
    const auto& details = log.details.peek();
    const bool isRead = commit && details && details->hash == commit->hash;
    if (auto id = project.selectedCommitFileID.peek(); isRead && id) {
        for (const auto& file : details->files) {
            if (ChangeTree::rowID(file) == *id) return viewer->display(commitRequest(file, *commit, project));
        }
    }
    // What is shown stays until it is known what comes next.
    const auto& shown = viewer->request.peek();
    const bool isReading = log.isLoading.peek() || (commit && !isRead);
    if (!isReading || !shown || shown->root != project.url) viewer->close();
}

// A folder or section that was staged as a whole takes the selection along, as a file does.
static std::optional<QString> stagedRow(const QString& id, const Project& project) {
    const QList<ChangeRow>& open = project.changes.shown.peek().open;
    const QString section = id.section(':', 1, 1);
    const bool isGone = section != "staged" && std::ranges::find(open, id, &ChangeRow::id) == open.end();
    if (!isGone || !project.isStaging()) return {};
    const QString staged = id.first(2) + "staged" + id.sliced(2 + section.size());
    // A folder that holds nothing but another one shares its row.
    const auto row = std::ranges::find_if(open, [&](const ChangeRow& row) { return row.id == staged || row.id.startsWith(staged + '/'); });
    return row == open.end() ? std::nullopt : std::optional(row->id);
}

void AppStore::showSelectedChange(Project& project) {
    if (const auto& comparison = project.comparison.peek()) return showComparisonSelection(*comparison, project);

    const auto changes = project.allChanges();
    const auto showEdited = [&](const QString& path) {
        show(requestForEdited(path, project, settings.viewer.ignoreWhitespace.peek()), project.status.peek().headOID);
    };
    if (auto id = project.selectedChangeID.peek(); id && !RowIds::isFile(*id)) {
        if (const auto staged = stagedRow(*id, project)) {
            project.selectedChangeIDs.set({*staged});
            project.selectedChangeID.set(staged);
        }
        // Next to a folder's row stays what was shown before, as long as it has changes.
        const auto& shown = viewer->request.peek();
        if (!shown) return;
        if (viewer->isEdited(project.url, shown->path)) return showEdited(shown->path);
        auto* change = shown->root == project.url ? shownHalf(shown->path, changes, shown) : nullptr;
        if (change) return showWorkingTreeChange(*change, project);
    } else if (id) {
        const QString path = *RowIds::filePath(*id);
        const auto* change = ChangeTree::find(*id, changes);
        if (!change && project.isStaging()) {
            change = changeAt(path, changes);      // staging only moves it to the other section
            if (change) {
                project.selectedChangeID.set(ChangeTree::rowID(*change));
                project.selectedChangeIDs.set({ChangeTree::rowID(*change)});
            }
        }
        // Only the user turns from the text that he types to its staged version. A conflict that has been settled goes.
        const bool isInHand = change && isStaged(*change) && viewer->isBeingEdited() && isShown(path, project.url);
        if (isInHand || (viewer->isEdited(project.url, path) && (change || !viewer->showsConflicts()))) return showEdited(path);
        if (change) return showWorkingTreeChange(*change, project);
    }
    if (const ChangeRow* first = ChangeTree::fileBeside({}, 1, project.changes.shown.peek().open)) {
        const FileChange change = *first->file();
        project.selectedChangeID.set(first->id);
        return showWorkingTreeChange(change, project);
    }
    project.selectedChangeID.set({});
    // A file opened before the first status is there stays.
    bool stays = !project.hasLoaded.peek() && viewer->request.peek() && viewer->request.peek()->root == project.url;
    if (!stays) viewer->close();
}

void AppStore::selectListRow(const QString& path, Project& project) {
    if (project.tab.peek() != ProjectTab::changes) return;
    if (project.comparison.peek()) {
        auto change = project.compareChange(path);
        if (change) project.compared.unfold(path);
        return project.compareSelectedID.set(change ? std::optional(ChangeTree::rowID(*change)) : std::nullopt);
    }
    const auto changes = project.allChanges();
    const FileChange* chosen = shownHalf(path, changes, viewer->request.peek());
    if (chosen) project.changes.unfold(path);
    project.selectedChangeID.set(chosen ? std::optional(ChangeTree::rowID(*chosen)) : std::nullopt);
}

// ---------------------------------------------------------------------------------------------------- Picked by the user

void AppStore::select(Project& project) {
    revealInSidebar(project);
    selectedGroup.set({});
    bringForward(project);
    updateDormancy();
    readSelected(project);
    updateViewer();
}

// A held arrow key runs through dozens of projects: of those only the one where it stops is read, and its file noted as shown.
void AppStore::readSelected(Project& project) {
    constexpr auto pause = 150ms;
    const double now = seconds();
    if (now - std::exchange(selectedAt, now) > std::chrono::duration<double>(pause).count()) return project.refresh();
    selectionTimer = after(pause, [this] {
        auto* selected = selectedProject();
        if (!selected) return;
        selected->refresh();
        const auto& shown = viewer->request.peek();
        if (shown && shown->root == selected->url && selected->tab.peek() == ProjectTab::changes) noteRecent(shown->path, *selected);
    });
}

void AppStore::showTab(ProjectTab tab) {
    auto* project = selectedProject();
    if (!project) return;
    if (!listVisible.peek()) view::animate(regionMotion, [this] { listVisible.set(true); });
    if (tab == ProjectTab::log && activeGroup()) selectedGroup.set({});
    if (project->tab.peek() != tab) {
        project->tab.set(tab);
        project->browsedPath.set({});
        project->reloadStaleLog();
        updateViewer();
    }
    focusList();
}

void AppStore::followSelectedChange(Project& project) {
    if (&project != selectedProject() || project.tab.peek() != ProjectTab::changes || !project.selectedChangeID.peek()) return;
    const auto changes = project.allChanges();
    const auto* change = ChangeTree::find(*project.selectedChangeID.peek(), changes);
    if (!change) return;
    if (project.browsedPath.peek() != change->path) project.browsedPath.set({});
    // The selection also moves by itself, when a file is staged that somebody types in.
    const bool isInHand = isStaged(*change) && viewer->isEdited(project.url, change->path) && focusedListID() != "list";
    if (isInHand) show(requestForEdited(change->path, project, settings.viewer.ignoreWhitespace.peek()), project.status.peek().headOID);
    else showWorkingTreeChange(*change, project);
    revealInTreeIfFollowing(change->path, project);
}

void AppStore::showCommitFileSelection(Project& project) {
    if (&project != selectedProject() || project.tab.peek() != ProjectTab::log) return;
    updateViewer();
    if (project.browsedPath.peek() || !viewer->request.peek()) return;
    revealInTreeIfFollowing(QString(viewer->request.peek()->path), project);
}

void AppStore::commitDetailsLoaded(Project& project) {
    if (&project == selectedProject() && project.tab.peek() == ProjectTab::log) updateViewer();
}

void AppStore::dropBrowsedFile(Project& project, bool reload) {
    if (!project.browsedPath.peek()) return;
    project.browsedPath.set({});
    reload ? loadCommitDetails(project) : showCommitFileSelection(project);
}

void AppStore::loadCommitDetails(Project& project) {
    project.loadCommitDetails(weakly(shared_from_this(), [this, &project] { commitDetailsLoaded(project); }));
}

void AppStore::showTreeSelection(Project& project) {
    if (&project != selectedProject()) return;
    const auto path = RowIds::filePath(project.treeSelectedID.peek().value_or(QString()));
    if (path) showFile(*path, project);
}

void AppStore::bringForward(Project& project) {
    awaitedSelection.reset();                      // whoever has chosen since is not to be led away
    if (selectedProjectID.peek() == project.id) return;
    selectedProjectID.set(project.id);
    saveProjects();
}

void AppStore::openFile(const QString& path, Project& project, std::optional<LineNumber> line) {
    bringForward(project);
    showFile(path, project, line);
    revealInTreeIfFollowing(path, project);
}

void AppStore::showFile(const QString& path, Project& project, std::optional<LineNumber> line) {
    noteRecent(path, project);
    project.browsedPath.set(path);
    viewer->setBaseStamp(project.status.peek().headOID);
    selectListRow(path, project);
    DiffRequest request = requestForPath(path, project);
    // Who opens a file by its name can type there, also when all of its changes are staged.
    if (std::holds_alternative<DiffRequest::Staged>(request.source)) {
        const auto edited = requestForEdited(path, project, settings.viewer.ignoreWhitespace.peek());
        request = edited.kind ? edited : DiffRequest{.root = project.url, .path = path, .source = DiffRequest::File{}};
    }
    const bool isThere = isShown(path, project.url);
    viewer->returnsToPlace = !isThere;
    viewer->display(request, line, !line && isThere);
}

void AppStore::noteRecent(const QString& path, const Project& project) {
    constexpr int most = 40;
    RecentFile file{project.id, path};
    recent.removeAll(file);
    recent.prepend(file);
    if (recent.size() > most) recent.resize(most);
}

void AppStore::revealInTreeIfFollowing(const QString& path, Project& project) {
    if (!settings.projects.followFile.peek() || !sidebarVisible.peek() || project.treeSelectedID.peek() == RowIds::file(path)) return;
    project.revealInTree(path, false);
}

void AppStore::revealInFileManager() {
    const auto& shown = viewer->request.peek();
    if (!shown || shown->root.isRemote()) return;
    revealInFileManager(join(shown->root.path(), shown->path));
}

void AppStore::revealInFileManager(const QString& path) {
    if (!showInFileManager({path})) showToast(say("No file manager could be opened.", "无法打开文件管理器。"));
}

}  // namespace qorv
