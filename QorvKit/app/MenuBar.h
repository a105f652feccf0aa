// The menus of a window and its keys: those of the command table, and the few that every program has. All of them act on the
// window that they belong to.

#pragma once

#include "platform/input/keys.h"
#include "platform/windows/menu.h"

namespace qorv {

class AppStore;

struct ProgramActions {                            // what concerns more than one window
    std::function<void()> showAbout, quit, showMainWindow;
};

Menu menuBar(AppStore&, const ProgramActions&);
std::optional<KeyCommand> commandForKeys(const Chord&, AppStore&, const ProgramActions&);    // for `Window::commands`

}  // namespace qorv
