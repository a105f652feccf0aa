/*
 * Holds the terminals of a window and decides which one is shown, which has the keyboard and what
 * follows when one ends. New tabs enter by open(), and a write to the list starts the saving and
 * looks at the polling anew. The selected tab, the last active one of each project and the project
 * beside which a tab of none was picked are the shared state from which shownSession() makes its
 * choice. Saved tabs that still wait for their project are restored before a tab is looked up or
 * opened for it, so that they are found first.
 */
#include "store/terminals/TerminalManager.h"

#include "model/Project.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "platform/tasks/briefly.h"
#include "platform/text/language.h"
#include "platform/text/shellword.h"
#include "platform/text/text.h"
#include "platform/windows/focus.h"
#include "remote/SSHLocation.h"
#include "settings/TerminalSettings.h"
#include "store/AppStore.h"
#include "store/Regions.h"
#include "store/Viewing.h"
#include "store/terminals/RunningPrograms.h"
#include "terminal/TerminalView.h"

#include <algorithm>

namespace qorv {

namespace {

void refuseName(AppStore& store) {
    beep();
    store.showToast(say("This file's name holds control characters and can't be typed into a terminal",
                        "这个文件的名称含有控制字符，不能输入到终端里"));
}

}  // namespace

TerminalManager::TerminalManager() {
    reactions.push_back(isVisible.onWrite([this](bool before) { visibilityChanged(before); }));
    // Each write to the list saves it. While tabs are being restored or the program quits,
    // saveTabs() holds back by itself.
    reactions.push_back(sessions.onWrite([this](const auto&) {
        updatePolling();
        saveTabs();
    }));
}

TerminalManager::~TerminalManager() = default;

// ---------------------------------------------------------------------------------------------------- Finding tabs

TerminalSession* TerminalManager::sessionNamed(const std::optional<QUuid>& id) const {
    for (const auto& tab : *sessions) {
        if (id == tab->id) return tab.get();
    }
    return nullptr;
}

TerminalSession* TerminalManager::focusedSession() const { return sessionNamed(focusedID); }

Project* TerminalManager::selectedProject() const {
    const auto window = store.lock();
    return window ? window->selectedProject() : nullptr;
}

// The order in which tabs are numbered, cycled through and saved. Projects come as they stand in
// the window, and tabs without one there go last. The sort is stable, so tabs of one project stay
// as they were opened: with the projects A and B, the tabs B1, A1, home, A2 become A1, A2, B1,
// home.
QList<TerminalSession*> TerminalManager::orderedSessions() const {
    const auto window = store.lock();
    const auto placeOf = [&](const TerminalSession* tab) {
        qsizetype place = 0;
        if (window) {
            for (const auto& project : *window->projects) {
                if (project->id == tab->projectID) return place;
                place++;
            }
        }
        return std::numeric_limits<qsizetype>::max();
    };
    QList<TerminalSession*> tabs;
    for (const auto& tab : *sessions) tabs.append(tab.get());
    std::ranges::stable_sort(tabs, {}, placeOf);
    return tabs;
}

QList<TerminalSession*> TerminalManager::sessionsOf(const Project& project) const {
    QList<TerminalSession*> tabs;
    for (const auto& tab : *sessions) {
        if (tab->projectID == project.id) tabs.append(tab.get());
    }
    return tabs;
}

bool TerminalManager::hasSessions(const Project& project) const { return !sessionsOf(project).isEmpty(); }

bool TerminalManager::needsAttention(const Project& project) const {
    return std::ranges::any_of(sessionsOf(project), [](const auto* tab) { return *tab->needsAttention; });
}

// Prefers the tab with the keyboard, then the one last active, then the newest. A tab that is gone
// or belongs elsewhere is not in `tabs`, and so falls through to the next choice.
TerminalSession* TerminalManager::preferredSession(const Project& project) const {
    const auto tabs = sessionsOf(project);
    if (auto* focused = focusedSession(); tabs.contains(focused)) return focused;
    const auto last = lastActive.find(project.id);
    if (auto* used = last == lastActive.end() ? nullptr : sessionNamed(*last); tabs.contains(used)) return used;
    return tabs.isEmpty() ? nullptr : tabs.last();
}

// Maximized, the panel shows the selected tab whatever its project, or else the first of all.
// Beside a project, the selected tab counts only if it belongs there, or if it has no project and
// was picked beside this one. Otherwise the preferred tab of the project is shown.
TerminalSession* TerminalManager::shownSession(const Project* project) const {
    auto* selected = sessionNamed(selectedID);
    if (isMaximized) return selected ? selected : orderedSessions().value(0);
    if (!project) return nullptr;
    const auto owner = selected && selected->projectID ? selected->projectID : *homeTabProjectID;
    return selected && owner == project->id ? selected : preferredSession(*project);
}

// ---------------------------------------------------------------------------------------------------- Opening and selecting

TerminalSession* TerminalManager::open(const std::optional<QUuid>& projectID, const Location& folder,
                                       const std::optional<TerminalStart>& start, bool focus) {
    if (edition() == Edition::appStore) return nullptr;
    const auto window = store.lock();
    const auto* project = window && projectID ? window->project(*projectID) : nullptr;
    // Saved tabs come before the new one. Restoring calls open() again, but it has taken them off
    // the waiting list by then, so the second call finds nothing to restore.
    if (project) restorePendingTabs(*project);

    const auto tab =
        std::make_shared<TerminalSession>(projectID, folder, start, Settings::shared().terminals.terminalShell.peek());
    // A plain pointer, since the tab itself holds this callback: a shared one would keep the tab
    // alive for ever.
    tab->ended = alive([this, tab = tab.get()] { remove(*tab); });
    tab->activateTab = alive([this](int number) { activateTab(number); });
    tab->cycleTab = alive([this](int step) { cycleTab(step); });
    tab->refusePath = alive([this] {
        if (const auto window = store.lock()) refuseName(*window);
    });
    // The tab has to be in the list before it is selected, as the selection is only an id that is
    // looked up there.
    sessions.modify([&](auto& tabs) { tabs.append(tab); });
    isVisible.set(true);
    select(*tab);
    if (focus) giveKeyboard(*tab);
    return tab.get();
}

TerminalSession* TerminalManager::openIn(const Project& project, bool focus) { return open(project.id, project.url, {}, focus); }

void TerminalManager::select(TerminalSession& tab) {
    selectedID.set(tab.id);
    if (tab.projectID) {
        lastActive[*tab.projectID] = tab.id;
    } else if (!isMaximized.peek()) {
        // Remembers the project beside which a tab of none was picked, for shownSession(). While
        // maximized there is no such place, and restore() sets it on the way back.
        const auto* project = selectedProject();
        homeTabProjectID.set(project ? std::optional(project->id) : std::nullopt);
    }
}

void TerminalManager::giveKeyboard(TerminalSession& tab) {
    FocusToken::next();                            // ends older wishes
    select(tab);
    // A view that is not on the screen cannot take the keyboard yet, so the wish is left on the
    // tab.
    if (tab.view && tab.view->isVisible()) return qorv::giveFocus(tab.view);
    tab.wantsFocus = true;
}

void TerminalManager::activate(TerminalSession& tab) {
    const auto window = store.lock();
    auto* project = window && tab.projectID ? window->project(*tab.projectID) : nullptr;
    // While the panel is maximized the selected project stays; restore() takes the tab's project
    // along later.
    if (!isMaximized.peek() && project && project != window->selectedProject()) Viewing::select(*window, *project);
    giveKeyboard(tab);
}

void TerminalManager::activateTab(int number) {
    const auto tabs = orderedSessions();
    // Numbers begin at 1, unlike places in the list.
    if (number < 1 || number > tabs.size()) return beep();
    activate(*tabs[number - 1]);
}

bool TerminalManager::cycleTab(int step) {
    auto* focused = focusedSession();
    if (!focused) return false;
    const auto tabs = orderedSessions();
    // The size is added because % keeps the sign in C++: from the first of three tabs, a step of
    // -1 gives (0 - 1 + 3) % 3 = 2, the last one. This holds for steps back of no more than the
    // number of tabs.
    if (tabs.size() > 1) activate(*tabs[(tabs.indexOf(focused) + step + tabs.size()) % tabs.size()]);
    return true;
}

// Keeps `focusedID` in line with the real focus. When the keyboard goes to something other than a
// terminal, only this id is cleared; the selection stays, so the panel goes on showing the same
// tab.
void TerminalManager::keyboardMoved(Window& window) {
    const auto* view = focusedView(&window);
    TerminalSession* focused = nullptr;
    for (const auto& tab : sessions.peek()) {
        if (view && tab->view == view) focused = tab.get();
    }
    focusedID.set(focused ? std::optional(focused->id) : std::nullopt);
    if (!focused) return;
    if (const auto owner = store.lock()) owner->viewer->typed->userLeft();
    select(*focused);
    focused->needsAttention.set(false);
}

// ---------------------------------------------------------------------------------------------------- Closing

void TerminalManager::closeSession(TerminalSession& tab) {
    const auto window = store.lock();
    // Holds the id and not the tab, since the shell may end while the question is on the screen.
    const Action close = alive([this, id = tab.id] {
        auto* tab = sessionNamed(id);              // it may have ended meanwhile
        if (!tab) return;
        // Set before remove(), which reads it to tell a tab closed by the user from one whose
        // shell has ended by itself.
        tab->isLeft = true;
        tab->terminate();
        remove(*tab);
    });
    if (!window) return close();
    const Session kept = *std::ranges::find(sessions.peek(), &tab, &Session::get);
    withRunningPrograms(*window, {kept}, [window = std::weak_ptr(window), close](const ProgramRows& programs) {
        const auto shown = window.lock();
        // With no program running there is nothing to ask, and without a window nobody to ask.
        if (programs.isEmpty() || !shown) return close();
        shown->presentDialog({
            .style = DialogRequest::Style::caution,
            .symbol = "terminal",
            .title = say("Close this terminal?", "关闭这个终端？"),
            .message = say("This program is still running and will be terminated.", "这个程序仍在运行，关闭终端会终止它。"),
            .items = programs,
            .confirmTitle = say("Close Terminal", "关闭终端"),
            .cancelTitle = say("Cancel", "取消"),
            .onConfirm = close,
        });
    });
}

void TerminalManager::remove(TerminalSession& tab) {
    const auto place = std::ranges::find(sessions.peek(), &tab, &Session::get);
    // Makes a second call for the same tab harmless, as closing one can also set off its `ended`
    // callback.
    if (place == sessions.peek().end()) return;
    // Keeps the tab alive to the end of this method, which goes on reading it after the list has
    // let go of it.
    const Session kept = *place;
    // The row, and whether the tab was shown, can only be found while it is still in the list.
    const qsizetype row = orderedSessions().indexOf(&tab);
    const bool wasShown = shownSession(selectedProject()) == &tab, movesOn = focusedID.peek() == tab.id && tab.isLeft;

    sessions.modify([&](auto& tabs) { tabs.removeOne(kept); });
    if (tab.projectID && lastActive.value(*tab.projectID) == tab.id) lastActive.remove(*tab.projectID);
    if (selectedID.peek() == tab.id) selectedID.set({});
    if (wasShown) showInstead(row, movesOn);
}

// Shows another tab in place of the one that has ended, which stood in this row. It gets the keyboard only if the user has ended
// the tab himself: what he types on after a shell has died belongs into no other one.
void TerminalManager::showInstead(qsizetype row, bool movesOn) {
    const auto tabs = orderedSessions();
    if (tabs.isEmpty()) return leavePanel();
    const auto* project = selectedProject();
    // Maximized, the tab that moves up into the same row follows. If the last of four closes, row
    // 3 is brought down to 2, the last of the three that remain.
    auto* next = isMaximized.peek() ? tabs[std::clamp<qsizetype>(row, 0, tabs.size() - 1)]
                 : project          ? preferredSession(*project)
                                    : nullptr;
    if (!next) return;
    selectedID.set(next->id);
    if (movesOn) giveKeyboard(*next);
}

void TerminalManager::leavePanel() {
    isMaximized.set(false);
    isVisible.set(false);
    if (const auto window = store.lock()) Regions::ensureVisibleRegion(*window);
}

void TerminalManager::removeProject(const Project& project) {
    // Comes first, since each removal below saves the tabs, and the waiting ones are saved along
    // with the open ones.
    pendingTabs.removeIf([key = project.key](const SavedTerminalTab& tab) { return tab.project == key; });
    for (auto* tab : sessionsOf(project)) {
        // Holds the tab while it is taken off the list, as its id is still needed afterwards.
        const Session kept = *std::ranges::find(sessions.peek(), tab, &Session::get);
        tab->terminate();
        sessions.modify([&](auto& tabs) { tabs.removeOne(kept); });
        if (selectedID.peek() == tab->id) selectedID.set({});
    }
    lastActive.remove(project.id);
    // A maximized panel without a tab would leave nothing to look at.
    if (isMaximized.peek() && sessions.peek().isEmpty()) leavePanel();
}

void TerminalManager::terminateAll() {
    // Saved before `isQuitting` is set, after which saveTabs() does nothing. The flag in turn has
    // to be set before the shells end, or each tab that goes would be taken off the saved list.
    saveTabs();
    isQuitting = true;
    for (const auto& tab : sessions.peek()) tab->terminate();
}

// ---------------------------------------------------------------------------------------------------- Typing into tabs

void TerminalManager::send(const QString& text, Project& project) {
    // Precedes the choice of a tab, so that the text goes into a restored one and not into a
    // needless new one.
    restorePendingTabs(project);
    auto* tab = preferredSession(project);
    if (!tab) tab = openIn(project, true);
    if (!tab) return;
    isVisible.set(true);
    tab->insert(typed(text));
    giveKeyboard(*tab);
}

// The path as the program in the tab would find the file: relative to the folder in which it is. None for `tab`: it is still to
// be opened.
static QString pathFrom(const TerminalSession* tab, const QString& path, const Project& project) {
    if (project.url.isRemote()) return hostPath(project.url.child(path));
    const QString named = project.url.path();
    // Links in the project's path are resolved for the comparison with the folder in front. If no
    // answer comes from briefly(), the path is used as it is named.
    const QString root = briefly([named] { return realPath(named); }).value_or(named), full = join(root, path);
    QString folder = tab ? tab->folderInFront() : QString();
    if (folder.isEmpty()) folder = root;           // where it will begin
    // The slash at the end keeps /home/me/app from matching /home/me/apple.
    if (!folder.endsWith('/')) folder += '/';
    // A file outside the folder gets its full path. For a shell in /home/me/app/src, the file
    // /home/me/app/src/a.c becomes a.c, while /home/me/app/b.c stays whole.
    if (folder == u"/" || !full.startsWith(folder)) return full;
    const QString below = full.sliced(folder.size());
    return below.startsWith('-') ? "./" + below : below;       // or it would be an option
}

void TerminalManager::insertPath(const QString& path, Project& project, const QString& lines) {
    // The path is made for the tab that send() will type into, and both find it by
    // preferredSession(). So the saved tabs have to be there before the path is worked out.
    // `lines` follows outside the quoting, and the space at the end parts this path from what is
    // typed next.
    restorePendingTabs(project);
    // Quotes do not help: a terminal takes control characters for keys, so a cloned repository could run a command.
    if (canBeTyped(path)) return send(shellWord(pathFrom(preferredSession(project), path, project)) + lines + ' ', project);
    if (const auto window = store.lock()) refuseName(*window);
}

void TerminalManager::clearFocused() {
    auto* tab = focusedSession();
    // Without the keyboard in a terminal, the one in view is meant.
    if (!tab) tab = shownSession(selectedProject());
    if (tab) tab->clear();
}

}  // namespace qorv
