// Owns the program's windows with their stores, from the start to the end. One per process, main thread only.
//
// There is the main window with the user's list of projects, and one window more for each folder that was opened by itself.
// The main window can be closed and comes back as it was; the program ends with the last window.

#pragma once

#include "app/Gestures.h"
#include "app/MenuBar.h"
#include "platform/desktop/instance.h"
#include "platform/tasks/job.h"
#include "platform/tasks/observe.h"
#include "platform/windows/window.h"

#include <QSet>

#include <memory>
#include <vector>

namespace qorv {

class AppStore;
class AppWindow;
struct SingleRepository;

class AppDelegate : public std::enable_shared_from_this<AppDelegate> {
   public:
    AppDelegate();
    ~AppDelegate();                                // ends what the windows run, and leaves the preferences saved

    void launch(const StartRequest&);              // once: makes the main window, then opens what is asked for
    void open(const StartRequest&);                // what a later start asks for
    void showMainWindow();
    // `requester` hears when there is no repository.
    void openFolderWindow(const QString& folder, const std::shared_ptr<AppStore>& requester = {});

    // Both ask first when something would be lost.
    void quit() { leave(false); }
    void restart() { leave(true); }
    void quitWithoutQuestions();                   // the desktop session ends, or somebody has told the process to
    void saveNow();                                // and go on

    // Once the event loop has ended: whether the program is to be started again.
    bool relaunchAfterQuit = false;

    AppStore& mainStore() const;
    std::vector<AppWindow*> windows() const;       // the main one first
    QList<std::shared_ptr<AppStore>> stores() const;         // of the front one first, which asks if there is something to ask

   private:
    std::unique_ptr<AppWindow> makeWindow(std::shared_ptr<AppStore>, Window::Options);
    AppStore& showFolder(SingleRepository);
    void showAbout();
    void neverBeInvisible();
    ProgramActions programActions();

    bool mayClose(AppWindow&);
    void closed(AppWindow&);
    void leave(bool restarting);

    std::unique_ptr<AppWindow> main;
    std::vector<std::unique_ptr<AppWindow>> folderWindows;               // in the order they were opened
    std::unique_ptr<Window> about;
    QSet<QString> opening;                         // folders that are still being looked at
    Job leaving;
    std::optional<Gestures> gestures;
    Listening activity, waking, choiceProblems, unopened;
};

}  // namespace qorv
