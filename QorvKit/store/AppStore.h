// Everything that one window shows. What its user does are functions over it, each subject with a header of its own in `store/`:
// a view reads the fields and calls one of them, which checks, asks, starts what takes long as a task, and its result changes
// the fields that views read. Nothing here knows a view.
//
//     auto store = AppStore::make();              // the main window's; with a folder: of a window for that folder alone
//     store->window = &window;
//     store->start();
//
// An action is what the user does: it may ask, it reports, it refreshes. `ask…` opens a dialog with something to fill in,
// `confirm…` a question. Main thread only.

#pragma once

#include "model/TopTab.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/timers.h"
#include "platform/windows/window.h"
#include "store/DialogRequest.h"
#include "store/Popup.h"
#include "store/SingleRepository.h"
#include "store/ToastAction.h"
#include "store/assistant/MessageGeneration.h"
#include "view/focustoken.h"

#include <QHash>
#include <QPointer>
#include <QSet>

namespace qorv {

class FindInPathModel;
class GitGraphModel;
class LateDialogs;
class Project;
class QuickOpenModel;
class Settings;
class ShortcutRecorder;
class TerminalManager;
class ViewerModel;
struct RecentFile;
struct ShownGroup;
struct UndoItem;

namespace WindowLayout {
enum class Region;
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
    struct AwaitedSelection {
        QString folder;
        Errand errand;                             // a user who has gone on since is not led away
    };
    std::optional<AwaitedSelection> awaitedSelection;      // as soon as a worktree is found there
    QHash<QString, TopTab::Pick> tabPicks;         // by the tab's key
    QList<RecentFile> recent;                      // the newest first, at most 40

   private:
    const std::unique_ptr<ShownGroup> ownedGroup;

   public:
    ShownGroup& group;                             // store/groups/ShownGroup.h: the changes of several projects in one list

    // ---- The window ----

    QPointer<Window> window;
    Observed<bool> sidebarVisible, listVisible, viewerVisible;           // as the user wants them; see `Regions::visibleRegions`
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
    Reader followedSettings;
    std::vector<Job> edits;                        // under way
    TaskSlot goneFile;                             // looks whether the browsed file still exists
    Timer selectionTimer;
    double selectedAt = -1;                        // in `seconds()`

    // ---- Set by the program; all may be missing ----

    std::function<void(const QString& folder)> onOpenFolderWindow;       // in its own window; tells when there is no repository
    Action onRestart;                              // of the whole program, after the questions that quitting asks

    // ---- The window's life ----

    void start();                                  // once, when the window is there
    bool isWriting() const;                        // files or a repository are being changed: quitting waits for it
    void updateActivity();                         // whenever the window appears or disappears, or the program comes to the front
    void windowWillClose();                        // ends everything that the window runs
    void checkGit();                               // looks for it again, and reads all projects once it is there
    void attach(const std::shared_ptr<Project>&);  // appends it; neither reads nor watches it yet, nor saves the list
    Project* selectedProject() const;
    Project* project(const QUuid& id) const;

    // ---- Toasts, popups and requests for the keyboard ----

    void showToast(const QString& message, std::optional<ToastAction> action = {});
    void showWarning(const QString& message);
    void dismissToast();
    void holdToast(bool);                          // it stays while its button has the keyboard
    void takeToastAction();                        // the button of the message that is shown, if it has one
    void copyToPasteboard(const QString& text);    // and says so
    void showPopup(Popup);
    void closePopup(bool restoreFocus);            // false: its user goes elsewhere, or it goes by itself, perhaps amid typing
    void focusList();
    void focusTree();
    std::optional<QString> focusedListID() const;  // the name of the list with the keyboard

    // ---- Dialogs ----

    void presentDialog(DialogRequest);             // at once, or at the window's foot when its user has gone on: `LateDialogs`
    void answerDialog(bool confirm, const std::optional<QString>& text = {}, const std::optional<QString>& secondText = {});
    void takeDialogAlternate();                    // the third button
    void dialogItemAction(int item, int action);
    void pickDialogChoice(int index);
    void toggleDialogOption();
    void showError(const QString& title, const Error&, const std::optional<QString>& detail = {});

   private:
    explicit AppStore(std::optional<SingleRepository> single);

    void wireViewer();
    void focusShownList();
    void saveRegionVisibility();
    void selectionChanged(const std::optional<QUuid>& before);
    void sampleMemory(double smallestStep = 0.5);
    void openSingleRepository();

    void putUpToast(const QString& message, std::optional<ToastAction> action);
    void hideToast(double seconds);
    void followKeyboard();
    void restoreResponder();
    DialogRequest takeDialog();

    std::vector<Listening> reactions;
    Timer toastTimer;
    bool toastMustBeRead = false;
    std::optional<std::pair<QString, std::optional<ToastAction>>> nextToast;
    Timer memoryTimer;
    QPointer<QWidget> responderBeforePopup;
    Listening keyboard;                            // while a popup is open
};

}  // namespace qorv
