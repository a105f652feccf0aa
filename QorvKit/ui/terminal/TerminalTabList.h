// All tabs of the window, by project.

#pragma once

#include "view/view.h"

#include <QUuid>

namespace qorv {

// Declares the tab list and its row; the list creates one row per session and tells it whether it
// is the shown one.
class AppStore;
class Project;
class TerminalSession;

struct TerminalTabList : Component {
    std::optional<QUuid> shownID;
    bool compact = false;                          // icons only
    Provided<AppStore> store = {};
    view::Scroller scroller = {};

    View body();
};

struct TerminalTabRow : Component {
    // Used without a null check, so a row must be given a session.
    TerminalSession* session;
    bool isShown = false, compact = false;
    Provided<AppStore> store = {};
    State<bool> hovering = false;

    View body();

   private:
    Project* project() const;
    QString projectLabel() const;
    View icon() const;
    View texts() const;
    Menu menu() const;
};

}  // namespace qorv
