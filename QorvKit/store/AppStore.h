// Everything that one window shows, and every action of its user. Views read the fields and call one method; the method checks,
// asks, starts what takes long as a task, and its result changes the fields that views read. Nothing here knows a view.
//
//     auto store = AppStore::make();              // the main window's; with a folder: of a window for that folder alone
//     store->window = &window;
//     store->start();
//
// An action is what the user does: it may ask, it reports, it refreshes. `ask…` opens a dialog with something to fill in,
// `confirm…` a question. The groups of actions each stand in the source file that their heading names. Main thread only.

#pragma once

#include "model/Project.h"
#include "model/ProjectTree.h"
#include "model/TopTab.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/timers.h"
#include "platform/text/linenumber.h"
#include "platform/windows/window.h"
#include "store/AppCommand.h"
#include "store/ChangeTargets.h"
#include "store/DialogRequest.h"
#include "store/Popup.h"
#include "store/SingleRepository.h"
#include "store/ToastAction.h"
#include "store/UndoItem.h"
#include "store/UndoableChange.h"
#include "store/assistant/MessageGeneration.h"
#include "store/search/RecentFile.h"
#include "view/focustoken.h"

#include <QHash>
#include <QPointer>
#include <QSet>

namespace qorv {

enum class ConflictSide;
class FindInPathModel;
class GitGraphModel;
class GroupList;
class LateDialogs;
class QuickOpenModel;
class Settings;
class ShortcutRecorder;
class TerminalManager;
class ViewerModel;
struct ChangeRow;
struct Commit;
struct HistoryFilter;
struct LogQuery;
struct PickableChange;

namespace WindowLayout {
enum class Preset;
enum class Region;
struct Placement;
}
namespace WorkingTree {
struct UndoOutcome;
}
namespace Git {
struct RepositoryProblem;
}

inline constexpr view::Motion regionMotion{.response = 0.2};             // how parts of the window come and go

class AppStore : public std::enable_shared_from_this<AppStore> {
   public:
    using Region = WindowLayout::Region;

    static std::shared_ptr<AppStore> make(std::optional<SingleRepository> single = {});
    ~AppStore();
    AppStore(const AppStore&) = delete;
    AppStore& operator=(const AppStore&) = delete;

    const std::optional<SingleRepository> single;  // none: the main window, which alone keeps its list of projects
    Settings& settings;
    const std::shared_ptr<ViewerModel> viewer;
    const std::shared_ptr<QuickOpenModel> quickOpen;
    const std::shared_ptr<FindInPathModel> finder;
    const std::shared_ptr<TerminalManager> terminals;
    const std::shared_ptr<GitGraphModel> gitGraph;
    const std::shared_ptr<ShortcutRecorder> shortcutRecorder;

    // ---- Projects ----

    Observed<QList<std::shared_ptr<Project>>, Always> projects;          // in the user's order
    Observed<std::optional<QUuid>> selectedProjectID;
    Observed<QStringList> projectGroups;           // folders whose repositories stand together under one line
    Observed<QSet<QString>> collapsedProjects;     // keys of projects and folders of groups
    Observed<QStringList> setAsideProjects;        // the less used, by the same keys and folders
    Observed<bool> setAsideFolded = false;
    std::optional<QString> awaitedSelection;       // a folder to be selected as soon as a worktree is found there
    QHash<QString, TopTab::Pick> tabPicks;         // by the tab's key
    QList<RecentFile> recent;                      // the newest first, at most 40

    // ---- A group's changes in one list ----

    Observed<std::optional<QString>> selectedGroup;      // its folder; `activeGroup` tells whether it counts
    std::shared_ptr<GroupList> groupList;                // store/groups/GroupList.h; none without a selected group
    Observed<std::optional<QString>> groupSelection;     // the row shown
    Observed<QSet<QString>> groupSelectedIDs;
    Observed<QSet<QString>> groupFolded;
    Observed<QString> groupFilter;
    Observed<QMap<QString, QString>> groupMessages;      // being written, by folder
    Observed<bool> isGroupCommitting = false;

    // ---- The window ----

    QPointer<Window> window;
    Observed<bool> sidebarVisible, listVisible, viewerVisible;           // as the user wants them; see `visibleRegions`
    std::optional<QSet<Region>> panelsBeforeMaximize;
    Observed<bool> isFullScreen = false;
    Observed<double> titlebarHeight = 38;
    Observed<bool> gitMissing = false;
    Observed<double> memoryMB = 0;                 // used by the program

    // ---- Above the window: one popup, one dialog, one line of text ----

    Observed<std::optional<Popup>> popup;
    Observed<std::optional<DialogRequest>> dialog; // shown while the popup is `dialog`
    const std::unique_ptr<LateDialogs> lateDialogs;
    Observed<bool> graphUnderDialog = false;       // which comes back when the dialog goes
    Observed<std::optional<QPointF>> gitGraphAnchor;
    QHash<QUuid, QRectF> branchLabelFrames;        // in the sidebar, by project: where the graph may open
    Observed<std::optional<QString>> toast;
    Observed<std::optional<ToastAction>> toastAction;

    // Who is to have the keyboard.
    Observed<FocusToken> listFocusToken;
    Observed<FocusToken> logFilesFocusToken;
    Observed<FocusToken> commitFocusToken;         // of the commit message
    Observed<FocusToken> treeFocusToken;
    Observed<FocusToken> dialogFocusToken;

    // ---- Work under way ----

    Observed<std::optional<MessageGeneration>> messageGeneration;
    QList<UndoItem> undoStack;                     // all that can be taken back, the newest last

    // ---- Set by the program; all may be missing ----

    std::function<void(const QString& folder)> onOpenFolderWindow;       // in a window of its own; tells when there is no repository
    Action onRestart;                              // of the whole program, after the questions that quitting asks

    // ---- AppStore.cpp: the window's life ----

    void start();                                  // once, when the window is there
    bool isWriting() const;                        // files or a repository are being changed: whoever quits waits for it
    void updateActivity();                         // whenever the window appears or disappears, or the program comes to the front
    void windowWillClose();                        // ends everything that the window runs
    void checkGit();                               // looks for it again, and reads all projects once it is there
    void attach(const std::shared_ptr<Project>&);  // appends it; neither reads nor watches it yet, nor saves the list
    Project* selectedProject() const;
    Project* project(const QUuid& id) const;

    // ---- ProjectList.cpp: from one start to the next ----

    void saveProjects();                           // after every change of the list, its order or the selection
    void refreshProjects();                        // the command: of the group or project that is shown

    // ---- AddingProjects.cpp ----

    void addFolders(const QList<Location>&);       // the repositories around or below them; a file stands for its folder
    void chooseProjectsToAdd();
    void chooseFolderForNewWindow();
    void reportNoRepository(const Location& folder);                     // only says so, and why

    // ---- FolderAccess.cpp ----

    void grantAccess(Project&);                    // asks for its folder or one above it

    // ---- NestedRepositories.cpp: looking for more repositories in what is listed ----

    void refreshProject(Project&);                 // a line's own Refresh: also its icon, worktrees and nested repositories
    void refreshGroup(const QString& folder);

    // ---- RemovingProjects.cpp: off the list; nothing on disk changes ----

    void remove(Project&);                         // with the worktrees that were added for it
    void confirmRemove(Project&);                  // asks only when programs run in its terminals
    void confirmRemoveGroup(const QString& folder, const QList<Project*>& members);

    // ---- Sidebar.cpp: the projects as a tree, and their order ----

    struct SidebarSections {
        QList<ProjectTree::Line> main, aside;
    };
    QList<ProjectTree::Line> sidebarLines() const;
    SidebarSections splitSetAside(const QList<ProjectTree::Line>&) const;
    QString asideKey(const ProjectTree::Line&) const;                    // under which the line is set aside
    QList<QUuid> projectIDs(const ProjectTree::Line&) const;             // that move with it
    QSet<int> projectIndices(const QString& query) const;                // found by the search
    QList<ProjectTree::Row> sidebarRows(const QSet<int>& projects) const;      // with all that they stand under
    QList<Project*> withNestedProjects(const QList<int>& indices) const;
    QList<QList<int>> siblingLists() const;        // within which projects move
    void moveProject(const Project&, int offset);
    void moveProjects(const QList<QUuid>& ids, const std::optional<QUuid>& before);    // none: to the end
    void toggleProjectCollapsed(Project&);
    void toggleGroupCollapsed(const QString& folder);
    void ungroup(const QString& folder);           // its projects stay
    void setAside(const QString& key, bool aside);
    void clearSetAside();
    void toggleSetAsideFolded();
    int setAsideChangeCount() const;
    int hiddenChangeCount(const Project&) const;   // below a collapsed project

    // ---- Groups.cpp ----

    std::optional<QString> activeGroup() const;    // the one shown, while it still has members
    QList<Project*> projectsInGroup(const QString& folder) const;        // in the sidebar's order
    void openGroup(const QString& folder);
    void focusGroupMember(Project&, const std::optional<QString>& changeID);         // without leaving the group

    // ---- Tabs.cpp: groups and repositories along the top of the window ----

    QList<TopTab> topTabs() const;                 // those of the less used ones last
    QList<TopTab> visibleTopTabs() const;
    std::optional<QString> tabKey(const Project&) const;                 // of the tab that holds it
    void selectTab(const QString& key);            // and what was last shown in it
    void switchTab(int step);                      // round and round
    void removeTab(const QString& key);            // with its repositories; asks for a group, else offers to undo it

    // ---- Viewing.cpp: what the viewer shows ----

    void updateViewer();                           // whenever anything selected has changed
    void select(Project&);
    void showTab(ProjectTab);
    void followSelectedChange(Project&);           // after the selection in the list of changes has moved
    void showCommitFileSelection(Project&);        // after that among a commit's files has
    void showTreeSelection(Project&);              // after that in the file tree has
    void dropBrowsedFile(Project&, bool reload);   // a commit was picked instead
    void loadCommitDetails(Project&);              // and shows the file that is selected in them
    void commitDetailsLoaded(Project&);
    void openFile(const QString& path, Project&, std::optional<LineNumber> line = {});        // from anywhere; selects the project
    void showFile(const QString& path, Project&, std::optional<LineNumber> line = {});
    void noteRecent(const QString& path, const Project&);
    void revealInFileManager();                    // the viewer's file
    void revealInFileManager(const QString& path);

    // ---- ComparedFiles.cpp: what the viewer shows while revisions are compared ----

    void showSelectedComparisonFile(Project&);     // after the selection in the list of compared files has moved

    // ---- Comparisons.cpp ----

    void compare(const QString& target, const QString& title, bool forkPoint, Project&);   // with the working tree
    void compareCommits(const Commit& lower, const Commit& upper, Project&);
    // The lower and the upper commit, when exactly two are selected.
    static std::optional<std::pair<Commit, Commit>> selectedPair(const QSet<QString>& selection, const QList<Commit>& list);
    void startComparison(const Comparison&, Project&);
    void endComparison(Project* = nullptr);        // none: of the selected one
    void showComparisonCommits(bool otherSide, Project&);                // the commits that only one side has, in the log
    void clearLogRange(Project&);                  // back to the whole log

    // ---- History.cpp: of a file or some of its lines, in the log ----

    void showHistory(const HistoryFilter&, Project&, const std::optional<QString>& commit = {});   // which is then selected
    void showHistoryOfFile(const QString& path, Project&);               // of the working tree
    void showHistoryOfViewedFile();
    void showHistoryOfSelection();                 // the lines selected in the viewer
    void openAnnotation(const QString& commit);    // that a line of the viewer comes from
    void clearHistory();                           // back to the whole log

    // ---- HistoryMenus.cpp ----

    Menu logCommitMenu(const Commit&, Project&);
    Menu commitFileMenu(const FileChange&, const Commit&, Project&);

    // ---- ChangeTargets.cpp: what an action on the list of changes applies to ----

    QList<FileChange> selectedChanges(const Project&) const;
    QList<FileChange> actionChanges(const ChangeRow&, const Project&) const;   // of a row's menu: the selection, if the row is in it
    void toggleIncluded(Project&);                 // the selection, for the next commit
    void toggleIncluded(const ChangeRow&, Project&);                     // the row alone

    // The untracked files that an action applies to, whole folders first.
    QList<IgnoreTarget> ignoreTargets(const ChangeRow&, const Project&) const;

    // ---- Undo.cpp: changes of files and of the index, and the ways back from all that can be undone ----

    void change(UndoableChange);                   // as soon as no other change is under way
    void pushUndo(UndoItem);                       // the oldest of more than 20 is forgotten
    void tellUndoable(UndoItem);                   // pushes it, and says so with a button; see also `store/sync/WayBack.h`
    const UndoItem* nextUndo() const;              // what the key takes back now; none: nothing
    void undo();
    QString undoKeys();                            // for texts that say how something can be taken back
    void dropStagingUndo(const Project&);          // once the index has been committed

    // ---- Staging.cpp ----

    void stageFiles(const QList<ProjectChanges>&, bool stage);           // in the index of their repositories
    // By the change's own stage they are staged, or unstaged. The flag only chooses the words.
    void stageLines(const QSet<ChangeLine>&, const FileChange&, Project&, bool wholeHunk);

    // ---- PickingLines.cpp: hunks and lines of the viewer's file, for the next commit ----

    bool addInclusionItems(Menu&, Project&);       // for the selected lines or the change that was clicked; false: none

    // ---- Committing.cpp ----

    void revealChanges();                          // with the keyboard in the commit message

    // ---- Amending.cpp: the next commit takes the place of the last one ----

    void setAmend(bool on, Project* = nullptr);    // none: the selected one

    // ---- RollingBack.cpp ----

    void rollBackSelection();                      // where the keyboard is; asks, but for a single change in the viewer
    void rollBackHighlightedChange();              // in the viewer
    void rollBackHunk(int hunk);                   // of the viewer's file
    void confirmRollBack(const QList<FileChange>&, Project&);
    void rollBack(const QList<ProjectChanges>&);

    // ---- DeletingFiles.cpp: into the Trash, on hosts for good ----

    void deleteSelectedNewFiles();                 // asks
    void confirmDeleteNewFiles(const QList<FileChange>&, Project&);
    void deleteNewFiles(const QList<ProjectChanges>&);
    void confirmDelete(const QString& path, bool isDirectory, Project&);

    // ---- IgnoringFiles.cpp ----

    void addIgnoreItems(Menu&, const QList<IgnoreTarget>&, Project&);
    void addToIgnoreFile(const QList<IgnoreTarget>&, bool exclude, Project&);        // `.gitignore`, or the one of this clone alone
    void confirmStopTracking(const QString& path, bool isDirectory, Project&);
    void stopTracking(const QString& path, bool isDirectory, Project&);

    // ---- RenamingFiles.cpp ----

    void askRename(const QString& path, bool isDirectory, Project&);
    void rename(const QString& from, const QString& to, bool isDirectory, Project&);   // also into another folder

    // ---- Stepping.cpp: to the next file ----

    struct FileStep {
        enum class List { tree, compare, changes, log, group };
        List list;                                 // the one that is stepped through
        QString rowID;
        QString path;
        bool operator==(const FileStep&) const = default;
    };
    std::optional<FileStep> nextFileStep(int offset) const;              // only looks
    bool stepFile(int offset);                     // false: there is none
    void closeViewer();                            // saves first, and stays when that fails

    // ---- ViewedFile.cpp: what can be done with the file in the viewer ----

    std::optional<Menu> viewerContextMenu();       // none: nothing is shown
    void copyPath(bool withLine);
    void locateInTree();
    void insertPathIntoTerminal();                 // with the selected lines

    // ---- ResolvingConflicts.cpp ----

    void markResolved(const QString& path, Project&);      // as it stands; asks when conflict markers are left in it
    void takeSide(ConflictSide, const QString& path, Project&);          // the whole file; asks first

    // ---- Popups.cpp: toasts, popups and requests for the keyboard ----

    void showToast(const QString& message, std::optional<ToastAction> action = {});
    void showWarning(const QString& message);
    void dismissToast();
    void holdToast(bool);                          // it stays while its button has the keyboard
    void takeToastAction();                        // the button of the message that is shown, if it has one
    void copyToPasteboard(const QString& text);    // and says so
    void showPopup(Popup);
    void closePopup(bool restoreFocus);
    void focusList();
    void focusTree();
    std::optional<QString> focusedListID() const;  // the name of the list with the keyboard

    // ---- Dialogs.cpp ----

    void presentDialog(DialogRequest);             // at once, or at the foot of the window when its user has gone on: `LateDialogs`
    void answerDialog(bool confirm, const std::optional<QString>& text = {}, const std::optional<QString>& secondText = {});
    void takeDialogAlternate();                    // the third button
    void dialogItemAction(int item, int action);
    void pickDialogChoice(int index);
    void toggleDialogOption();
    void showError(const QString& title, const Error&, const std::optional<QString>& detail = {});

    // ---- Regions.cpp: which parts of the window are shown, and where the keyboard goes ----

    QSet<Region> availableRegions() const;         // those that can be shown now
    QSet<Region> visibleRegions() const;           // never empty
    bool isRegionVisible(Region) const;            // as the user wants it
    void toggleSidebar();
    void toggleListRegion();
    void toggleViewer();
    void hideTerminal();                           // the last region always stays
    void showViewer();
    void showListRegion();
    void toggleMaximize(Region);
    void ensureVisibleRegion();
    void focusFirstVisibleRegion();
    void showFileTree();                           // or hides it, when the tree has the keyboard already
    void showListTab(ProjectTab);                  // or hides the list, when that tab has the keyboard already
    void stepProject(int step);
    void applyLayout(WindowLayout::Preset);
    bool showsProjectTabs() const;                 // along the top of the window
    bool isTopLeadingRegion(Region) const;         // its header leaves room for the window's buttons
    bool isTopTrailingRegion(Region) const;        // its header carries the switches of the regions
    bool reachesWindowTop(Region) const;

    // ---- Keymap.cpp: the commands with the user's own keys ----

    QList<AppCommand> commands();                  // all that can be shown, in menus and lists
    Menu commandMenu(AppCommand::Group);           // of the main menu
    std::optional<KeyCommand> commandForKeys(const Chord&);              // for `Window::commands`
    QString shortcutLabel(const QString& commandID);                     // in the notation of the keymap; empty: none
    QString titleWithShortcut(const QString& title, const QString& commandID);   // "Commit (Ctrl+K)"
    QString titleWithShortcut(const QString& title, const Chord& fixedKeys);
    void setShortcut(const QString& commandID, const QString& key, Mods);        // ask `shortcutProblem` first; no key: none
    void resetShortcut(const QString& commandID);
    void resetAllShortcuts();
    void askImportKeymap();
    void importKeymap(const QString& file);
    void askExportKeymap();
    void exportKeymap(const QString& file);

    // ---- Preferences.cpp: those that reach further than `Settings` ----

    void setUsesStagingArea(bool);
    void adjustInterfaceFontSize(double step);
    void adjustTerminalFontSize(double step);
    void toggleIgnoredFiles();
    void askForTerminalShell();
    void askForNetworkProxy();
    void setNetworkProxy(const std::optional<QString>&);

    // ---- Themes.cpp ----

    void importTheme();                            // asks for the file
    void exportTheme();

   private:
    explicit AppStore(std::optional<SingleRepository> single);

    // AppStore.cpp
    void wireViewer();
    void focusShownList();
    void saveRegionVisibility();
    void selectionChanged(const std::optional<QUuid>& before);
    void sampleMemory(double smallestStep = 0.5);
    void openSingleRepository();

    // ProjectList.cpp
    void projectDidRefresh(Project&);              // after every refresh
    void restoreProjects();

    // AddingProjects.cpp
    std::shared_ptr<Project> listedProject(const Location&) const;       // none: not in the window
    std::shared_ptr<Project> addProject(const Location&);                // and reads it
    void showRepositoryProblem(const Git::RepositoryProblem&);

    // NestedRepositories.cpp. Finding and adding answer how many repositories were new.
    Task<int> findNestedRepositories(std::shared_ptr<Project> outer);    // and adds them
    int addNestedRepositories(const QList<Location>& found, Project& outer);

    // RemovingProjects.cpp
    void endingPrograms(const QList<Project*>& leaving, Action remove);
    void removeGroup(const QString& folder, const QList<QUuid>& members);

    // LinkedWorktrees.cpp
    void syncWorktrees(Project&, bool force);      // lists those that its repository has now; cheap when nothing has changed
    void reconcileWorktrees(const QStringList& live, const QHash<QString, QString>& realPaths, Project& repository);

    // Sidebar.cpp
    int indexOf(const QUuid& projectID) const;     // -1: not in the window
    ProjectTree::Parents worktreeLinks() const;
    ProjectTree::Parents projectNesting() const;
    void revealInSidebar(const Project&);
    void sidebarChanged();
    void updateDormancy();                         // worktrees that nobody sees need no refresh

    // Tabs.cpp
    struct RemovedProject {
        Location location;
        int index;                                 // where it stood in the list
    };
    std::optional<QString> currentTabKey() const;
    void removeRepositories(const TopTab&);
    bool restoreRemovedProjects(QList<RemovedProject>, const Location& selecting);

    // Viewing.cpp
    void readSelected(Project&);
    void bringForward(Project&);
    DiffRequest requestForPath(const QString& path, const Project&) const;
    DiffRequest commitRequest(const FileChange&, const Commit&, const Project&) const;
    bool isShown(const QString& path, const Location& root) const;
    void show(const DiffRequest&, const std::optional<QString>& stamp);
    void showWorkingTreeChange(const FileChange&, const Project&);
    void showBrowsedFile(Project&);
    void showCommitFile(Project&);
    void showSelectedChange(Project&);
    void selectListRow(const QString& path, Project&);
    void revealInTreeIfFollowing(const QString& path, Project&);

    // ComparedFiles.cpp
    DiffRequest comparisonRequest(const FileChange&, const Comparison&, const Project&) const;
    void showComparedFile(const FileChange&, const Comparison&, const Project&);
    void showComparisonSelection(const Comparison&, Project&);           // the selected file, or picks one

    // History.cpp
    void openLog(const LogQuery&, Project&, const std::optional<QString>& commit = {});
    void addToLog(const QString& hash, Project&);

    // HistoryMenus.cpp
    void addViewerHistoryItems(Menu&, const Project&);

    // Undo.cpp
    void edit(MakeTask);                           // changes files or the index, when it is its turn; an undo comes after it
    bool isInLongWork(const QList<Location>& repositories);    // says so: nobody would wait for it in silence
    Task<bool> apply(UndoableChange);
    void showUndoToast();                          // what was done last, and a button that takes it back
    ToastAction undoButton(const QUuid& item);
    void undoLatest();
    void undo(const QUuid& item);
    Task<> takeBack(UndoItem);
    Task<> restoreAnyway(UndoItem rest);
    void keepForLater(const UndoItem& rest, const std::optional<Error>&);
    void noteRestored(const UndoItem::Part&, const WorkingTree::UndoOutcome&);

    // Staging.cpp
    void inTurn(const QList<std::shared_ptr<Project>>&, MakeTask);       // after all ticks before it
    void setTracked(bool add, const QList<FileChange>&, Project&);       // new files, to follow their ticks

    // PickingLines.cpp
    QSet<ChangeLine> selectedChangeLines(const PickableChange&) const;
    void includeLines(bool include, const QSet<ChangeLine>&, Project&);
    void toggleHunkInclusion(int hunk);
    void updateViewerExclusions();                 // shows what is left out
    void viewerLinesReplaced(const QList<LineEdit>&);                    // and stay left out while they are edited

    // RollingBack.cpp
    QList<FileChange> fileActionChanges(const Project&) const;           // of a command: where the keyboard is
    std::optional<FileChange> viewerChange(const Project&) const;        // the local change that the viewer shows
    void moveSelection(const QList<FileChange>& leaving, Project&);
    void rollBackHunkInText(int hunk, Project&);

    // DeletingFiles.cpp
    void deleteItem(const QString& path, Project&);

    // RenamingFiles.cpp
    void followRename(const QString& from, const QString& to, bool isDirectory, Project&);

    // Stepping.cpp
    void forgetShownFile(Project&);

    // ViewedFile.cpp
    void addChangeItems(Menu&, Project&);

    // ResolvingConflicts.cpp
    void settleConflict(const QString& path, Project&, std::optional<ConflictSide> side);      // none: as it stands

    // Popups.cpp, Dialogs.cpp
    void putUpToast(const QString& message, std::optional<ToastAction> action);
    void hideToast(double seconds);
    void restoreResponder();
    DialogRequest takeDialog();

    // Regions.cpp
    bool hasUsableProject() const;
    bool isOnlyRegion(Region) const;
    void refuseToHide();
    void setRegionVisible(Region, bool visible);
    void hideRegion(Region);
    void showRegions(const QSet<Region>&);
    std::optional<Region> keyboardRegion() const;
    WindowLayout::Placement testLayout() const;

    // Preferences.cpp
    void followSettings();
    void setTerminalShell(const QString& command);

    std::vector<Listening> reactions;
    Reader followedSettings{[this] { followSettings(); }};
    std::vector<Job> edits;                        // under way
    TaskSlot goneFile;                             // looks whether the browsed file still exists
    Timer selectionTimer;
    double selectedAt = -1;                        // in `seconds()`
    Timer toastTimer;
    bool toastMustBeRead = false;
    std::optional<std::pair<QString, std::optional<ToastAction>>> nextToast;
    Timer memoryTimer;
    QPointer<QWidget> responderBeforePopup;
};

}  // namespace qorv
