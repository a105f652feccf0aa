// The terminal panel of a window.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/observe.h"
#include "store/DialogRequest.h"
#include "terminal/TerminalStart.h"

#include <QUuid>

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class AppStore;
class Project;
class TerminalSession;

class TerminalManager {
   public:
    TerminalManager();

    std::weak_ptr<AppStore> store;

    Observed<bool> isVisible = false;              // kept in the preferences
    Observed<std::optional<QUuid>> focusedID;      // the tab with the keyboard

    // A new tab, which is shown. Without a project it belongs to the home folder. None: there are no terminals.
    TerminalSession* open(const std::optional<QUuid>& project, const Location& folder, const std::optional<TerminalStart>& = {},
                          bool focus = true);

    // Types into the terminal of a project, without a new line. None: there are no terminals.
    std::function<void(const QString& text, Project&)> send;
    // A row for each tab in which a program runs, which closing the window would end: of one project, or of all. None: there
    // are no terminals.
    std::function<QList<DialogRequest::Item>(const Project* onlyOf)> runningPrograms;

    // Types the path as one word, perhaps with lines of the file. Refuses names that a terminal would take for keys.
    void insertPath(const QString& path, Project&, const QString& lines = {});

    void toggle();
    void hide();
};

}  // namespace qorv
