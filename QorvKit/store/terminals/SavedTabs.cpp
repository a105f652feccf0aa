// Tabs are kept from one start to the next, each with its project and folder. They open again when their project is first
// shown beside the panel, not all at the start.

#include "model/Project.h"
#include "platform/desktop/edition.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/briefly.h"
#include "settings/RegionSettings.h"
#include "settings/TerminalSettings.h"
#include "store/AppStore.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalSession.h"

#include <QScopedValueRollback>

namespace qorv {

namespace {

// The folder of a project on a host is a path there; it may well exist here too, and mean something else.
Location folderOf(const SavedTerminalTab& saved, const Location& project) {
    if (saved.directory.isEmpty()) return project;
    if (const auto target = project.sshTarget()) return target->location(saved.directory);
    const bool isThere = briefly([path = saved.directory] { return files::isFolder(path); }).value_or(false);
    return isThere ? Location::folder(saved.directory) : project;
}

}  // namespace

std::optional<SavedTerminalTab> TerminalManager::savedTab(const TerminalSession& tab) const {
    if (!tab.projectID) return SavedTerminalTab{{}, tab.directory.path(), selectedID.peek() == tab.id};
    const auto window = store.lock();
    const auto* project = window ? window->project(*tab.projectID) : nullptr;
    if (!project) return {};
    return SavedTerminalTab{project->key, tab.directory.path(), lastActive.value(project->id) == tab.id};
}

void TerminalManager::saveTabs() {
    if (!savesTabs || isQuitting || isRestoring || store.expired()) return;
    QList<SavedTerminalTab> tabs;
    for (const auto* tab : orderedSessions()) {
        if (const auto saved = savedTab(*tab)) tabs.append(*saved);
    }
    tabs += pendingTabs;
    Settings::shared().terminals.terminalTabs.set(tabs);
}

void TerminalManager::restoreSavedTabs() {
    const auto window = store.lock();
    if (edition() == Edition::appStore || !window) return;
    const auto& settings = Settings::shared();
    const auto* project = window->selectedProject();
    const bool isShown = settings.regions.terminalVisible.peek() && project && !project->needsAccess.peek();
    savesTabs = !window->single;
    if (savesTabs && settings.terminals.terminalTabs.peek()) {
        pendingTabs = *settings.terminals.terminalTabs.peek();
        if (isShown) isVisible.set(true);
    } else if (isShown) {
        openIn(*project, false);
    }
}

// Those of the project, and all of no project.
bool TerminalManager::restorePendingTabs(const Project& project) {
    if (pendingTabs.isEmpty() || project.needsAccess.peek()) return false;
    QList<SavedTerminalTab> own, ofNone, others;
    for (const auto& saved : pendingTabs)
        (saved.project == project.key ? own : saved.project.isEmpty() ? ofNone : others).append(saved);
    if (own.isEmpty() && ofNone.isEmpty()) return false;
    pendingTabs = others;                          // before anything opens, which would come back here

    const auto selected = selectedID.peek();
    const TerminalSession *last = nullptr, *active = nullptr;
    {
        QScopedValueRollback oneSaving(isRestoring, true);
        for (const auto& saved : own) {
            last = open(project.id, folderOf(saved, project.url), {}, false);
            if (saved.active) active = last;
        }
        for (const auto& saved : ofNone) open({}, folderOf(saved, Location::folder(homeFolder())), {}, false);
    }
    if (const auto* target = active ? active : last) {
        lastActive[project.id] = target->id;
        selectedID.set(target->id);
    } else {
        selectedID.set(selected);
    }
    saveTabs();
    return true;
}

}  // namespace qorv
