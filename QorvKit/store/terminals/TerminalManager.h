// The terminal tabs of a window: which there are, which one is shown beside the selected project, which has the keyboard, and
// whether their panel is hidden, shown or maximized. Where there are no terminals, in the store edition, nothing ever opens.
//
// A tab belongs to a project, or to none: then it stands in the home folder, and is shown beside the project where it was
// selected.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/timers.h"
#include "settings/TerminalSettings.h"
#include "store/DialogRequest.h"
#include "terminal/TerminalStart.h"

#include <QHash>
#include <QImage>
#include <QUuid>

#include <memory>
#include <optional>

namespace qorv {

class AppStore;
class Project;
class TerminalSession;
class Window;

class TerminalManager {
   public:
    using Session = std::shared_ptr<TerminalSession>;

    // Shown while the panel grows or shrinks: programs would draw themselves anew for each size on the way.
    struct Still {
        QImage image;                              // of the shown tab; none without one
        bool maximized = false;                    // where it is going
        bool grown = false;                        // the size it has now
    };

    TerminalManager();
    ~TerminalManager();

    std::weak_ptr<AppStore> store;

    Observed<QList<Session>> sessions;             // in the order in which they were opened
    Observed<bool> isVisible = false;              // kept in the preferences
    Observed<bool> isMaximized = false;
    Observed<std::optional<Still>, Always> still;  // while the panel grows or shrinks
    Observed<std::optional<QUuid>> focusedID;      // the tab with the keyboard
    Observed<std::optional<QUuid>> selectedID;

    // ---- Tabs ----

    // A new tab, which is shown. Without a project it belongs to the home folder. None: there are no terminals.
    TerminalSession* open(const std::optional<QUuid>& project, const Location& folder, const std::optional<TerminalStart>& = {},
                          bool focus = true);
    void select(TerminalSession&);                 // only shows it
    void activate(TerminalSession&);               // with its project, and gives it the keyboard
    void activateTab(int number);                  // from 1, in the order of the list
    bool cycleTab(int step);                       // false: no tab has the keyboard
    void closeSession(TerminalSession&);           // asks when a program runs in it
    void removeProject(const Project&);            // ends all its tabs, and forgets those still to be opened
    void terminateAll();                           // once the window closes; saves the list first

    QList<TerminalSession*> orderedSessions() const;                     // by project, as in the sidebar; those of none come last
    QList<TerminalSession*> sessionsOf(const Project&) const;
    TerminalSession* preferredSession(const Project&) const;             // the one that was used last
    TerminalSession* shownSession(const Project*) const;
    TerminalSession* focusedSession() const;
    bool hasSessions(const Project&) const;
    bool needsAttention(const Project&) const;

    // ---- Typing into tabs ----

    void send(const QString& text, Project&);      // without a new line
    // Types the path as one word, perhaps with lines of the file. Refuses names that a terminal would take for keys.
    void insertPath(const QString& path, Project&, const QString& lines = {});
    void clearFocused();                           // or the shown one

    // ---- PanelStates.cpp: the panel ----

    void follow(Window&);                          // where the keyboard is
    void show();                                   // with a tab for the selected project, without the keyboard
    void toggle();                                 // also brings the keyboard to it, and back
    void focus();
    void newTab();
    void hide();
    void toggleMaximize();
    bool showsTabList(bool sidebarVisible) const;
    void updatePolling();                          // whenever the window appears or disappears
    void selectedProjectChanged();

    // ---- SavedTabs.cpp: from one start to the next ----

    void restoreSavedTabs();                       // once, when the window has its projects

   private:
    TerminalSession* sessionNamed(const std::optional<QUuid>&) const;
    Project* selectedProject() const;
    TerminalSession* openIn(const Project&, bool focus);
    void giveKeyboard(TerminalSession&);
    void remove(TerminalSession&);
    void showInstead(qsizetype row, bool movesOn);
    void keyboardMoved(Window&);
    void leavePanel();                             // there is no tab any more

    void visibilityChanged(bool before);
    void restore(bool animated);
    void animateMaximize(bool target);
    void poll();

    void saveTabs();
    std::optional<SavedTerminalTab> savedTab(const TerminalSession&) const;
    bool restorePendingTabs(const Project&);

    Observed<std::optional<QUuid>> homeTabProjectID;                     // beside which the selected tab of no project is shown
    QHash<QUuid, QUuid> lastActive;                // tabs, by project
    QList<SavedTerminalTab> pendingTabs;           // of projects that were not shown yet
    bool savesTabs = false, isQuitting = false, isRestoring = false;
    Timer polling;
    Listening keyboard;
    std::vector<Listening> reactions;
    Alive alive;
};

}  // namespace qorv
