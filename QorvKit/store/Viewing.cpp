// What the viewer shows. Views never tell it: they change what a project has selected, and `updateViewer` finds the file.

#include "store/Viewing.h"

#include "git/stashes/Stash.h"
#include "model/ChangeList.h"
#include "model/ChosenInside.h"
#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/HalfWritten.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/RowIds.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "settings/ProjectSettings.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "store/ComparedFiles.h"
#include "store/Groups.h"
#include "store/SavedProjects.h"
#include "store/SidebarTree.h"
#include "store/groups/ShownGroup.h"
#include "store/search/RecentFile.h"

namespace qorv::Viewing {

static void readSelected(AppStore&, Project&);
static void showBrowsedFile(AppStore&, Project&);
static void showCommitFile(AppStore&, Project&);
static void showSelectedChange(AppStore&, Project&);
static void selectListRow(AppStore&, const QString& path, Project&);
static void revealInTreeIfFollowing(AppStore&, const QString& path, Project&);

using namespace std::chrono_literals;

// ---------------------------------------------------------------------------------------------------- Requests

static const FileChange* changeAt(const QString& path, const QList<FileChange>& changes) {
    auto found = std::ranges::find(changes, path, &FileChange::path);
    return found == changes.end() ? nullptr : &*found;
}

// Of a file that is staged and changed again: the half that is shown now, else the one that can be edited.
static const FileChange* shownHalf(const QString& path, const QList<FileChange>& changes,
                                   const std::optional<DiffRequest>& shown) {
    const bool staged = shown && shown->path == path && std::holds_alternative<DiffRequest::Staged>(shown->source);
    const FileChange* chosen = nullptr;
    for (const auto& change : changes) {
        if (change.path != path) continue;
        if (change.isIndexHalf() == staged) return &change;
        if (!chosen) chosen = &change;
    }
    return chosen;
}

// The text of a file that the user has typed in stays in sight, also when it is staged or committed, here or elsewhere.
static DiffRequest requestForEdited(const QString& path, const Project& project, bool ignoreWhitespace) {
    FileChange unchanged{.path = path};
    for (const auto& change : project.allChanges()) {
        if (change.path != path) continue;
        if (!change.isIndexHalf()) return project.diffRequest(change, ignoreWhitespace);
        unchanged.indexHash = change.indexHash;
    }
    if (project.isStaging()) unchanged.stage = FileChange::Stage::unstaged;
    DiffRequest request = project.diffRequest(unchanged, ignoreWhitespace);
    request.kind = {};                             // Git may not know the file at all
    return request;
}

// Two revisions, or a stash and its base: none of their texts is the file itself.
static bool comparesRevisions(const Project& project) {
    const auto& comparison = project.comparison.peek();
    return comparison && comparison->other && project.tab.peek() == ProjectTab::changes;
}

// A file that has changed is shown as its change, whichever way it was opened.
static DiffRequest requestForPath(const AppStore& store, const QString& path, const Project& project) {
    const auto& shown = store.viewer->request.peek();
    const auto& comparison = project.comparison.peek();
    if (comparison && project.tab.peek() == ProjectTab::changes && !comparesRevisions(project)) {
        if (auto change = project.compareChange(path))
            return ComparedFiles::comparisonRequest(store, *change, *comparison, project);
    } else {
        const auto changes = project.allChanges();
        const auto* change = shownHalf(path, changes, shown);
        const bool ignoresBlanks = store.settings.viewer.ignoreWhitespace.peek();
        const bool isCompared = isShown(store, path, project.url) && !std::holds_alternative<DiffRequest::File>(shown->source);
        const bool isInHand = store.viewer->isInHand(project.url, path);
        if (change && (!change->isIndexHalf() || (isCompared && !isInHand))) return project.diffRequest(*change, ignoresBlanks);
        if (isCompared && isInHand && !store.viewer->editsMatchBase()) return requestForEdited(path, project, ignoresBlanks);
    }
    return {.root = project.url, .path = path, .source = DiffRequest::File{}};
}

DiffRequest commitRequest(const AppStore& store, const FileChange& file, const Commit& commit, const Project& project) {
    DiffRequest::Commit versions{commit.hash, commit.parents.isEmpty() ? std::nullopt : std::optional(commit.parents.first())};
    const auto& details = project.log.details.peek();
    if (details && details->combined && details->combined->contains(file.path)) {
        const auto combined = details->combined->value(file.path);
        versions = {combined.after, combined.before};
    }
    return {.root = project.url,
            .path = file.path,
            .oldPath = file.oldPath,
            .kind = file.kind,
            .source = versions,
            .ignoreWhitespace = store.settings.viewer.ignoreWhitespace.peek()};
}

bool isShown(const AppStore& store, const QString& path, const Location& root) {
    const auto& shown = store.viewer->request.peek();
    return shown && shown->path == path && shown->root == root;
}

// `stamp` changes with the other side of the comparison.
void show(AppStore& store, const DiffRequest& request, const std::optional<QString>& stamp) {
    if (store.viewer->request.peek() == request) return store.viewer->refresh(stamp);
    const bool isOther = !isShown(store, request.path, request.root);
    store.viewer->setBaseStamp(stamp);
    store.viewer->display(request, {}, !isOther);
    auto* project = store.selectedProject();
    if (!isOther || !project) return;
    // Files that were shown by themselves count as well, such as the first change after a start: the user may want to come back
    // to them.
    if (!store.selectionTimer.running()) noteRecent(store, request.path, *project);
    revealInTreeIfFollowing(store, request.path, *project);
}

// For good, and everything that was typed into it was saved before.
static Task<bool> hasGone(AppStore& store, QString path, std::shared_ptr<Project> project) {
    const bool isTypedIn = isShown(store, path, project->url) && store.viewer->isToBeEdited();
    const bool isGoingOn = isTypedIn && store.viewer->typed->isGoingOn();
    const auto text = isGoingOn ? std::optional(store.viewer->editor->disk.bytes) : std::nullopt;
    const bool isThere = co_await background([=, root = project->url] {
        if (!isTypedIn) return files::info(root.child(path).path()).has_value();
        return isThereSoon(root.child(path)) || (text && Git::beforeStash(path, *text, {}, root));     // a script has stashed it
    });
    co_return !isThere && !(isShown(store, path, project->url) && store.viewer->typed->isDirty.peek());
}

static void closeWhenGone(AppStore& store, const QString& path, Project& project) {
    store.goneFile.replace(store.shared_from_this(), [&store, path, kept = project.shared_from_this()]() -> Task<> {
        const bool isGone = co_await hasGone(store, path, kept);
        if (!isGone || !isShown(store, path, kept->url)) co_return;
        store.viewer->close();
        if (kept.get() == store.selectedProject()) updateViewer(store);
    });
}

static void showEdited(AppStore& store, const QString& path, Project& project) {
    const auto request = requestForEdited(path, project, store.settings.viewer.ignoreWhitespace.peek());
    show(store, request, project.status.peek().headOID);
    if (!request.kind && !project.url.isRemote()) closeWhenGone(store, path, project);
}

static void showWorkingTreeChange(AppStore& store, const FileChange& change, const Project& project) {
    show(store, project.diffRequest(change, store.settings.viewer.ignoreWhitespace.peek()), project.status.peek().headOID);
}

// ---------------------------------------------------------------------------------------------------- From the selection

void updateViewer(AppStore& store) {
    auto* project = store.selectedProject();
    if (!project || project->viewerClosed.peek()) return store.viewer->close();
    store.viewer->setBaseStamp(project->status.peek().headOID);
    if (project->browsedPath.peek()) {
        showBrowsedFile(store, *project);
    } else if (project->tab.peek() == ProjectTab::log) {
        showCommitFile(store, *project);
    } else {
        showSelectedChange(store, *project);
    }
}

static void showBrowsedFile(AppStore& store, Project& project) {
    const QString path = *project.browsedPath.peek();
    const auto request = requestForPath(store, path, project);
    selectListRow(store, path, project);
    show(store, request, project.status.peek().headOID);
    if (request.kind || project.url.isRemote()) return;            // a change, be it that the file was deleted

    // A file that is gone gives way to what the list has selected.
    store.goneFile.replace(store.shared_from_this(), [&store, path, kept = project.shared_from_this()]() -> Task<> {
        const bool isGone = co_await hasGone(store, path, kept);
        if (!isGone || kept->browsedPath.peek() != path) co_return;
        kept->browsedPath.set({});
        if (kept.get() == store.selectedProject()) updateViewer(store);
    });
}

static void showCommitFile(AppStore& store, Project& project) {
    CommitLog& log = project.log;
    if (!log.wasRead() && !log.isLoading.peek()) log.refresh();
    // The user may have gone back to the text before the log was read.
    if (store.viewer->isBeingEdited() && store.viewer->request.peek()->root == project.url &&
        !store.listFocusToken.peek().isOpen()) {
        return project.browsedPath.set(store.viewer->request.peek()->path);
    }
    const auto commit = log.selectedCommit();
    const auto& details = log.details.peek();
    const bool isRead = commit && details && details->hash == commit->hash;
    if (auto id = project.selectedCommitFileID.peek(); isRead && id) {
        for (const auto& file : details->files) {
            if (ChangeTree::rowID(file) == *id) return store.viewer->display(commitRequest(store, file, *commit, project));
        }
    }
    // What is shown stays until it is known what comes next.
    const auto& shown = store.viewer->request.peek();
    const bool isReading = log.isLoading.peek() || (commit && !isRead);
    if (!isReading || !shown || shown->root != project.url) store.viewer->close();
}

// When a folder or section is staged as a whole, its row moves to the staged files. This is its row there.
static std::optional<QString> stagedRow(const QString& id, const Project& project) {
    const QList<ChangeRow>& open = project.changes.shown.peek().open;
    const QString section = id.section(':', 1, 1);
    const bool isGone = section != "staged" && std::ranges::find(open, id, &ChangeRow::id) == open.end();
    if (!isGone || !project.isStaging()) return {};
    const QString staged = id.first(2) + "staged" + id.sliced(2 + section.size());
    // A folder that holds nothing but another folder has no row of its own: "src/core".
    const auto row =
        std::ranges::find_if(open, [&](const ChangeRow& row) { return row.id == staged || row.id.startsWith(staged + '/'); });
    return row == open.end() ? std::nullopt : std::optional(row->id);
}

static void showSelectedChange(AppStore& store, Project& project) {
    if (const auto& comparison = project.comparison.peek())
        return ComparedFiles::showComparisonSelection(store, *comparison, project);

    const auto changes = project.allChanges();
    if (auto id = project.selectedChangeID.peek(); id && !RowIds::isFile(*id)) {
        if (const auto staged = stagedRow(*id, project)) {
            project.selectedChangeIDs.set({*staged});
            project.selectedChangeID.set(staged);
        }
        // Next to a folder's row stays what was shown before, as long as it has changes.
        const auto& shown = store.viewer->request.peek();
        if (!shown) return;
        if (store.viewer->isInHand(project.url, shown->path)) return showEdited(store, shown->path, project);
        auto* change = shown->root == project.url ? shownHalf(shown->path, changes, shown) : nullptr;
        if (change) return showWorkingTreeChange(store, *change, project);
    } else if (id) {
        const QString path = *RowIds::filePath(*id);
        const auto* change = ChangeTree::find(*id, changes);
        if (!change && project.isStaging()) {
            change = changeAt(path, changes);      // staging has moved it to the other section
            if (change) {
                project.selectedChangeID.set(ChangeTree::rowID(*change));
                project.selectedChangeIDs.set({ChangeTree::rowID(*change)});
            }
        }
        // What is being typed stays in sight when the file is staged: only the user turns to the staged version. A conflict goes
        // once it is settled.
        if (store.viewer->isInHand(project.url, path) && (change || !store.viewer->showsConflicts()))
            return showEdited(store, path, project);
        if (change) return showWorkingTreeChange(store, *change, project);
    }
    if (const ChangeRow* first = ChangeTree::fileBeside({}, 1, project.changes.shown.peek().open)) {
        const FileChange change = *first->file();
        project.selectedChangeID.set(first->id);
        return showWorkingTreeChange(store, change, project);
    }
    project.selectedChangeID.set({});
    // A file opened before the first status is there stays.
    bool stays = !project.hasLoaded.peek() && store.viewer->request.peek() && store.viewer->request.peek()->root == project.url;
    if (!stays) store.viewer->close();
}

static void selectListRow(AppStore& store, const QString& path, Project& project) {
    if (project.tab.peek() != ProjectTab::changes) return;
    if (project.comparison.peek()) {
        auto change = comparesRevisions(project) ? std::nullopt : project.compareChange(path);
        if (change) project.compared.unfold(path);
        return project.compareSelectedID.set(change ? std::optional(ChangeTree::rowID(*change)) : std::nullopt);
    }
    const auto changes = project.allChanges();
    const FileChange* chosen = shownHalf(path, changes, store.viewer->request.peek());
    if (chosen) project.changes.unfold(path);
    project.selectedChangeID.set(chosen ? std::optional(ChangeTree::rowID(*chosen)) : std::nullopt);
}

// ---------------------------------------------------------------------------------------------------- Picked by the user

void select(AppStore& store, Project& project) {
    SidebarTree::revealInSidebar(store, project);
    store.group.folder.set({});
    bringForward(store, project);
    SidebarTree::updateDormancy(store);
    readSelected(store, project);
    updateViewer(store);
}

static void readChosen(Project& project) {
    ChosenInside::choose(project.url);
    project.following.refresh();
}

// A held arrow key runs through dozens of projects: of those only the one where it stops is read, and its file noted as shown.
static void readSelected(AppStore& store, Project& project) {
    constexpr auto pause = 150ms;
    const double now = seconds();
    if (now - std::exchange(store.selectedAt, now) > std::chrono::duration<double>(pause).count())
        return readChosen(project);
    store.selectionTimer = after(pause, [&store] {
        auto* selected = store.selectedProject();
        if (!selected) return;
        readChosen(*selected);
        const auto& shown = store.viewer->request.peek();
        if (shown && shown->root == selected->url && selected->tab.peek() == ProjectTab::changes)
            noteRecent(store, shown->path, *selected);
    });
}

void showTab(AppStore& store, ProjectTab tab) {
    auto* project = store.selectedProject();
    if (!project) return;
    if (!store.listVisible.peek()) view::animate(regionMotion, [&store] { store.listVisible.set(true); });
    if (tab == ProjectTab::log && Groups::activeGroup(store)) store.group.folder.set({});
    store.focusList();                             // first: with that a text that was typed is left
    if (project->tab.peek() == tab) return;
    project->tab.set(tab);
    project->browsedPath.set({});
    project->reloadStaleLog();
    updateViewer(store);
}

void followSelectedChange(AppStore& store, Project& project) {
    if (&project != store.selectedProject() || project.tab.peek() != ProjectTab::changes || !project.selectedChangeID.peek())
        return;
    const auto changes = project.allChanges();
    const auto* change = ChangeTree::find(*project.selectedChangeID.peek(), changes);
    if (!change) return;
    if (project.browsedPath.peek() != change->path) project.browsedPath.set({});
    // The selection also moves without the user, when the file that he types in is staged.
    const bool isInHand = change->isIndexHalf() && store.viewer->isEdited(project.url, change->path) &&
                          store.focusedListID() != "list";
    isInHand ? showEdited(store, change->path, project) : showWorkingTreeChange(store, *change, project);
    revealInTreeIfFollowing(store, change->path, project);
}

void showCommitFileSelection(AppStore& store, Project& project) {
    if (&project != store.selectedProject() || project.tab.peek() != ProjectTab::log) return;
    updateViewer(store);
    if (project.browsedPath.peek() || !store.viewer->request.peek()) return;
    revealInTreeIfFollowing(store, QString(store.viewer->request.peek()->path), project);
}

void commitDetailsLoaded(AppStore& store, Project& project) {
    if (&project == store.selectedProject() && project.tab.peek() == ProjectTab::log) updateViewer(store);
}

void dropBrowsedFile(AppStore& store, Project& project, bool reload) {
    if (!project.browsedPath.peek()) return;
    project.browsedPath.set({});
    reload ? loadCommitDetails(store, project) : showCommitFileSelection(store, project);
}

void loadCommitDetails(AppStore& store, Project& project) {
    project.loadCommitDetails(weakly(store.shared_from_this(), [&store, &project] { commitDetailsLoaded(store, project); }));
}

void showTreeSelection(AppStore& store, Project& project) {
    if (&project != store.selectedProject()) return;
    const auto path = RowIds::filePath(project.files.selectedID.peek().value_or(QString()));
    if (path) showFile(store, *path, project);
}

void bringForward(AppStore& store, Project& project) {
    store.awaitedSelection.reset();                // the user has chosen this one, so no awaited selection may lead him away
    if (store.selectedProjectID.peek() == project.id) return;
    store.selectedProjectID.set(project.id);
    SavedProjects::saveProjects(store);
}

void openFile(AppStore& store, const QString& path, Project& project, std::optional<LinePosition> place) {
    bringForward(store, project);
    showFile(store, path, project, place);
    revealInTreeIfFollowing(store, path, project);
}

void showFile(AppStore& store, const QString& path, Project& project, std::optional<LinePosition> place) {
    noteRecent(store, path, project);
    project.browsedPath.set(path);
    store.viewer->setBaseStamp(project.status.peek().headOID);
    selectListRow(store, path, project);
    DiffRequest request = requestForPath(store, path, project);
    // Who opens a file by its name can type there, also when all of its changes are staged.
    if (std::holds_alternative<DiffRequest::Staged>(request.source)) {
        const auto edited = requestForEdited(path, project, store.settings.viewer.ignoreWhitespace.peek());
        request = edited.kind ? edited : DiffRequest{.root = project.url, .path = path, .source = DiffRequest::File{}};
    }
    const bool isThere = isShown(store, path, project.url);
    store.viewer->returnsToPlace = !isThere;
    store.viewer->display(request, place, !place && isThere);
}

void noteRecent(AppStore& store, const QString& path, const Project& project) {
    constexpr int most = 40;
    RecentFile file{project.id, path};
    store.recent.removeAll(file);
    store.recent.prepend(file);
    if (store.recent.size() > most) store.recent.resize(most);
}

static void revealInTreeIfFollowing(AppStore& store, const QString& path, Project& project) {
    if (!store.settings.projects.followFile.peek() || !store.sidebarVisible.peek()) return;
    if (project.files.selectedID.peek() != RowIds::file(path)) project.files.reveal(path, false);
}

void revealInFileManager(AppStore& store) {
    const auto& shown = store.viewer->request.peek();
    if (shown) revealInFileManager(store, shown->root.child(shown->path));
}

void revealInFileManager(AppStore& store, const Location& place) {
    if (place.isRemote()) {
        return store.showToast(say("What lies on another computer can't be shown in a file manager here",
                                   "另一台电脑上的内容不能在这里的文件管理器中显示"));
    }
    if (!showInFileManager({place.path()})) store.showToast(say("No file manager could be opened.", "无法打开文件管理器。"));
}

}  // namespace qorv::Viewing
