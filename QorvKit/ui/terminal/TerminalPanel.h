// The terminal region of a window: the list of tabs where it is needed, the shown tab's header, and its terminal.

#pragma once

#include "view/view.h"

#include <QImage>

namespace qorv {

class AppStore;
class Project;
class TerminalSession;

struct TerminalPanel : Component {
    std::shared_ptr<Project> project;
    bool column = false;                           // of full height at the window's right
    bool atTop = false;                            // its first row is part of the window's head
    bool maximized = false;
    std::optional<QImage> still = {};              // shown in place of the terminal while the panel grows or shrinks
    Provided<AppStore> store = {};

    View body();

   private:
    TerminalSession* shown() const;
    View topBar() const;
    View topBarParts(bool complete) const;
    View content() const;
    View stillPicture() const;
    View emptyState() const;
    View buttons() const;
    void openTab() const;
};

}  // namespace qorv
