/*
 * Holds the state of one window and ties its parts together. `make` creates the store and wires
 * the viewer, `start` brings in the projects and terminals, and `windowWillClose` saves typed text
 * and ends watching, terminals and timers. Reactions set up in the constructor pass changes of
 * selection, group, popup and regions on to the parts concerned. `attach` gives each project
 * callbacks that lead back here, and `wireViewer` does the same for the viewer.
 */
#include "store/AppStore.h"
#include "model/Following.h"
#include "model/ProjectFiles.h"
#include "store/AddingProjects.h"
#include "store/Groups.h"
#include "store/History.h"
#include "store/NestedRepositories.h"
#include "store/PickingLines.h"
#include "store/Regions.h"
#include "store/RollingBack.h"
#include "store/SavedProjects.h"
#include "store/Staging.h"
#include "store/Stepping.h"
#include "store/ViewedFile.h"
#include "store/Viewing.h"
#include "store/WiderSettings.h"
#include "store/committing/Drafts.h"

#include "canvas/CodeScrollContainer.h"
#include "git/Git.h"
#include "model/BlameColumn.h"
#include "model/ChangeList.h"
#include "model/FileTreeIndex.h"
#include "model/MarkdownPanes.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/files/files.h"
#include "platform/input/input.h"
#include "settings/ChangesSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"
#include "store/LateDialogs.h"
#include "store/ShortcutRecorder.h"
#include "store/UndoItem.h"
#include "store/export/MarkdownExport.h"
#include "store/graph/GitGraphModel.h"
#include "store/groups/GroupList.h"
#include "store/groups/ShownGroup.h"
#include "store/search/FindInPathModel.h"
#include "store/search/QuickOpenModel.h"
#include "store/search/RecentFile.h"
#include "store/terminals/TerminalManager.h"

namespace qorv {

using namespace std::chrono_literals;

// `shared_from_this` works only once a `shared_ptr` owns the store. That is why the viewer is
// wired here and not in the constructor, and why a store has to be made this way.
std::shared_ptr<AppStore> AppStore::make(std::optional<SingleRepository> single) {
    std::shared_ptr<AppStore> store(new AppStore(std::move(single)));
    store->quickOpen->store = store;
    store->finder->store = store;
    store->terminals->store = store;
    store->gitGraph->store = store;
    store->wireViewer();
    return store;
}

// Members are initialised in the order of their declaration, whatever the order here. `settings`
// has to be declared before `viewer` and the visibility flags, and `ownedGroup` before `group`,
// which refers into it.
AppStore::AppStore(std::optional<SingleRepository> single)
    : single(std::move(single)),
      settings(Settings::shared()),
      viewer(std::make_shared<ViewerModel>(settings)),
      quickOpen(std::make_shared<QuickOpenModel>()),
      finder(std::make_shared<FindInPathModel>()),
      terminals(std::make_shared<TerminalManager>()),
      gitGraph(std::make_shared<GitGraphModel>()),
      shortcutRecorder(std::make_shared<ShortcutRecorder>()),
      ownedGroup(std::make_unique<ShownGroup>()), group(*ownedGroup),
      sidebarVisible(settings.regions.sidebarVisible.peek()),
      listVisible(settings.regions.listVisible.peek()),
      viewerVisible(settings.regions.viewerVisible.peek()),
      lateDialogs(std::make_unique<LateDialogs>(*this)),
      followedSettings([this] { WiderSettings::followSettings(*this); }) {
    WiderSettings::followSettings(*this);

    // The next window begins with the regions that the user chose last, in whatever window.
    for (auto* visible : {&sidebarVisible, &listVisible, &viewerVisible}) {
        // A write to any one of the three saves all of them.
        reactions.push_back(visible->onWrite([this](bool) { saveRegionVisibility(); }));
    }
    reactions.push_back(selectedProjectID.onWrite([this](const auto& before) { selectionChanged(before); }));
    reactions.push_back(group.folder.onWrite([this](const auto& before) {
        const auto& folder = group.folder.peek();
        // Writing the same folder again keeps the list that is there; leaving the group drops it.
        if (folder != before) group.list = folder ? std::make_shared<GroupList>(*this, *folder) : nullptr;
    }));
    reactions.push_back(popup.onWrite([this](const auto&) {
        // The container may not exist yet, so a popup can open before there is a canvas to tell.
        if (viewer->container) viewer->container->canvas->setCovered(popup.peek().has_value());
    }));
}

// Defined here, where `ShownGroup` and `LateDialogs` are complete types, as `unique_ptr` needs to
// destroy them.
AppStore::~AppStore() = default;

void AppStore::saveRegionVisibility() {
    settings.regions.sidebarVisible.set(sidebarVisible.peek());
    settings.regions.listVisible.set(listVisible.peek());
    settings.regions.viewerVisible.set(viewerVisible.peek());
}

// A group's list shows its own repositories; picking another one leaves it.
void AppStore::selectionChanged(const std::optional<QUuid>& before) {
    // The terminals hear of each real change, also when nothing is selected any more. The group
    // below is left only for another project: with no selection it stays open.
    if (before != selectedProjectID.peek()) terminals->selectedProjectChanged();
    if (before == selectedProjectID.peek() || !group.folder.peek() || !selectedProject()) return;
    if (!Groups::projectsInGroup(*this, *group.folder.peek()).contains(selectedProject())) group.folder.set({});
}

// ---------------------------------------------------------------------------------------------------- The window's life

void AppStore::start() {
    // Doesn't wait: the answer comes later, while the projects are already being opened.
    checkGit();
    reactions.push_back(keepGroupDrafts(*this));
    single ? openSingleRepository() : SavedProjects::restoreProjects(*this);
    if (window) terminals->follow(*window);
    terminals->restoreSavedTabs();
    // No difference is smaller than 0, so the first reading is always stored.
    sampleMemory(0);
    reactions.push_back(beforeInput().listen([this] {
        // A timer that runs already is left alone, so steady typing can't keep putting the reading
        // off.
        if (!memoryTimer.running()) memoryTimer = after(3s, [this] { sampleMemory(); });
    }));
    updateActivity();
}

// Looks for Git in the background. Projects are refreshed only when it was missing and is there
// now; those that need access or are dormant are left out.
void AppStore::checkGit() {
    spawn(shared_from_this(), [this]() -> Task<> {
        bool isThere = co_await background([] { return files::isExecutableFile(Git::executablePath()); });
        // Read after the wait, not before. If two checks overlap, the second sees what the first
        // has stored and doesn't refresh everything again.
        bool wasMissing = gitMissing.peek();
        gitMissing.set(!isThere);
        if (!wasMissing || !isThere) co_return;
        for (const auto& project : projects.peek()) {
            if (!project->needsAccess.peek() && !project->isDormant) project->following.refresh();
        }
    });
}

// A store without a window counts as visible. Memory and terminal polling are brought up to date
// in a hidden window too; Git and the projects wait until it can be seen.
void AppStore::updateActivity() {
    bool visible = !window || window->visible.peek();
    sampleMemory();
    terminals->updatePolling();
    if (!visible) return;
    if (gitMissing.peek()) checkGit();             // the user may have installed it meanwhile
    // The one that is looked at goes first: many may stand on one slow host.
    if (auto* shown = selectedProject(); shown && shown->needsRefreshWhenVisible) shown->following.refresh();
    for (const auto& project : projects.peek()) {
        if (project->needsRefreshWhenVisible) project->following.refresh();
    }
}

// What a private copy has comes back at the next start: a host that says nothing keeps nobody from quitting.
bool AppStore::isWriting() const {
    // Text is at risk while it is on its way to its file and not yet safe elsewhere.
    const auto isAtRisk = [](const TypedText::Missing& text) { return text.state == TextState::onItsWay && !text.isSafe; };
    // True during a commit, while typed text is at risk or awaited, or while a project is being
    // changed. Work that waits for the user's answer doesn't count, as it could stay so for as
    // long as they like.
    return group.isCommitting.peek() || std::ranges::any_of(viewer->typed->missing(), isAtRisk) || viewer->awaitsTyped() ||
           std::ranges::any_of(projects.peek(),
                               [](const auto& project) { return project->work->isChanging() && !project->work->awaitsUser(); });
}

// A window at rest does not wake for it: it is read after each key and click, and again while it changes and can be seen.
void AppStore::sampleMemory(double smallestStep) {
    memoryTimer.stop();
    const double now = memoryInMegabytes();
    // A step that is too small also ends the chain of readings, as the timer was stopped above.
    // The next key or click starts it again.
    if (std::abs(now - memoryMB.peek()) < smallestStep) return;
    memoryMB.set(now);
    const bool isSeen = appActive() && (!window || window->visible.peek());
    // A hidden window keeps the new value but sets no timer.
    if (isSeen) memoryTimer = after(3s, [this] { sampleMemory(); });
}

// Typed text is saved first, while all else still runs. The memory timer has to stop because its
// callback holds a bare `this`.
void AppStore::windowWillClose() {
    lateDialogs->windowGone();
    viewer->typed->saveUnasked();
    for (const auto& project : projects.peek()) project->following.stopWatching();
    terminals->terminateAll();
    memoryTimer.stop();
    toastTimer.stop();
}

// ---------------------------------------------------------------------------------------------------- Projects

Project* AppStore::selectedProject() const {
    // Null when nothing is selected, and also when the selected id is no longer in the list.
    return selectedProjectID ? project(**selectedProjectID) : nullptr;
}

// The pointer is borrowed from `projects` and doesn't keep the project alive. Code that waits has
// to hold a `shared_ptr` instead.
Project* AppStore::project(const QUuid& id) const {
    for (const auto& project : *projects) {
        if (project->id == id) return project.get();
    }
    return nullptr;
}

// Sets all callbacks before the project joins the list, so whoever reacts to the list finds it
// ready. It is appended at the end, on which `AddingProjects::addProject` relies.
void AppStore::attach(const std::shared_ptr<Project>& project) {
    project->onRefreshed =
        weakly(shared_from_this(), [this](Project& refreshed) { SavedProjects::projectDidRefresh(*this, refreshed); });
    // Holds the store weakly, since the store owns the project and each would otherwise keep the
    // other alive. Without a store or a window the answer is visible.
    project->isVisibleProvider = [store = weak_from_this()] {
        auto kept = store.lock();
        return !kept || !kept->window || kept->window->visible.peek();
    };
    // Looked at means selected, or a member of the group that is open. `shown` is a bare pointer
    // because a project that owned itself through its callback would never go.
    project->isLookedAt = [store = weak_from_this(), shown = project.get()] {
        const auto kept = store.lock();
        const auto group = kept ? Groups::activeGroup(*kept) : std::nullopt;
        return kept && (kept->selectedProject() == shown || (group && Groups::projectsInGroup(*kept, *group).contains(shown)));
    };
    project->files.showsIgnored = settings.projects.showIgnoredFiles.peek();
    project->changes.ask([&](ChangesAsked& asked) { asked.usesStagingArea = settings.changes.useStagingArea.peek(); });
    project->ticks.onChanged = weakly(shared_from_this(), [this, changed = project.get()] {
        // The viewer belongs to the selected project, so ticks in another one leave it alone.
        if (changed == selectedProject()) PickingLines::updateViewerExclusions(*this);
    });
    project->ticks.onStage = weakly(shared_from_this(), [this, changed = project.get()](bool stage, const auto& changes) {
        Staging::stageFiles(*this, {{changed, changes}}, stage);
    });
    project->ticks.onTrack = weakly(shared_from_this(), [this, changed = project.get()](bool add, const auto& changes) {
        Staging::setTracked(*this, add, changes, *changed);
    });
    keepDraft(project, !single);
    projects.modify([&](auto& all) { all.append(project); });
}

// Opens the given roots instead of the saved projects; `start` calls it only when `single` is set.
// All are attached and the first is selected before any refresh begins.
void AppStore::openSingleRepository() {
    for (const auto& root : single->roots) attach(std::make_shared<Project>(root));
    if (!projects.peek().isEmpty()) selectedProjectID.set(projects.peek().first()->id);
    for (const auto& project : projects.peek()) {
        project->following.refresh();
        // The search for nested repositories isn't awaited, so each root's runs on its own and the
        // viewer is updated at once.
        spawn(shared_from_this(),
              [this, project]() -> Task<> { co_await NestedRepositories::findNestedRepositories(*this, project); });
    }
    Viewing::updateViewer(*this);
}

// ---------------------------------------------------------------------------------------------------- The viewer

void AppStore::wireViewer() {
    // For the callbacks that return something. They lock the store themselves, because they need
    // an answer even when it is gone: no step, no path or no menu.
    auto weak = weak_from_this();
    viewer->onExit = weakly(shared_from_this(), [this] { focusShownList(); });
    viewer->onStepFile = [weak](int offset) {
        auto store = weak.lock();
        return store && Stepping::stepFile(*store, offset);
    };
    // Tells which file `onStepFile` would lead to, without going there.
    viewer->onPeekFile = [weak](int offset) -> std::optional<QString> {
        auto store = weak.lock();
        auto step = store ? Stepping::nextFileStep(*store, offset) : std::nullopt;
        return step ? std::optional(step->path) : std::nullopt;
    };
    viewer->onWantsKeyboard = weakly(shared_from_this(), [this] {
        // A maximized terminal gives way first, then the viewer's region is opened if it was
        // hidden.
        terminals->isMaximized.set(false);
        if (!viewerVisible.peek()) view::animate(regionMotion, [this] { Regions::showViewer(*this); });
    });
    viewer->contextMenuProvider = [weak]() -> std::optional<Menu> {
        auto store = weak.lock();
        return store ? ViewedFile::viewerContextMenu(*store) : std::nullopt;
    };
    viewer->onRevertHunk = weakly(shared_from_this(), [this](int hunk) { RollingBack::rollBackHunk(*this, hunk); });
    viewer->onToggleCommitHunk = weakly(shared_from_this(), [this](int hunk) { PickingLines::toggleHunkInclusion(*this, hunk); });
    viewer->onDocumentChanged = weakly(shared_from_this(), [this] { PickingLines::updateViewerExclusions(*this); });
    viewer->onLinesReplaced =
        weakly(shared_from_this(), [this](const QList<LineEdit>& edits) { PickingLines::viewerLinesReplaced(*this, edits); });
    viewer->typed->onFileWritten = weakly(shared_from_this(), [this](const Location& root) {
        // The lookup goes by real place, so a root that was reached through a link still finds its
        // project.
        if (auto project = AddingProjects::listedProject(*this, root)) project->following.refresh();
    });
    viewer->markdown->onOpenRepositoryFile = weakly(shared_from_this(), [this](const QString& path) {
        // Paths in a document belong to the repository of the shown file, which needn't be the
        // selected one.
        const auto project = viewer->shown.peek() ? AddingProjects::listedProject(*this, viewer->shown.peek()->root) : nullptr;
        if (!project) return;
        // The viewer shows files, so a folder is revealed in the tree instead. As long as there is
        // no index, nothing is known to be a folder and the path is opened as a file.
        if (!project->files.index || !project->files.index->hasFolder(path)) return Viewing::openFile(*this, path, *project);
        // The project comes forward before the tree gets the keyboard, so that the revealed folder
        // is in the tree that is shown.
        Viewing::bringForward(*this, *project);
        project->files.reveal(path, true);
        focusTree();
    });
    viewer->markdown->onShowOutline = weakly(shared_from_this(), [this] { showPopup(Popup::outline); });
    viewer->markdown->onExport =
        weakly(shared_from_this(), [this](MarkdownExportFormat format) { MarkdownExport::ask(*this, format); });
    viewer->blame->onOpenCommit =
        weakly(shared_from_this(), [this](const QString& commit) { History::openAnnotation(*this, commit); });
    viewer->onToast = weakly(shared_from_this(), [this](const QString& message) { showToast(message); });
    viewer->onWarning = weakly(shared_from_this(), [this](const QString& message) { showWarning(message); });
}

// Back to the list that the shown file was picked from.
void AppStore::focusShownList() {
    // A file browsed in the tree leads back there, one from the log to the log's files. If that
    // region is hidden, or no project is selected, the keyboard goes to the ordinary list.
    auto* project = selectedProject();
    if (project && project->browsedPath.peek() && sidebarVisible.peek()) {
        focusTree();
    } else if (project && project->tab.peek() == ProjectTab::log && listVisible.peek()) {
        logFilesFocusToken.set(FocusToken::next());
    } else {
        focusList();
    }
}

}  // namespace qorv
