// The row above a terminal: the program in it, and the buttons of the panel.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;
class TerminalSession;

QColor terminalStatusColor(const TerminalSession&);                      // of its dot: it calls, it works, or nothing
QString terminalLabel(const TerminalSession&);                           // "vim · notes.txt"
QString closeTabHelp();

struct TerminalHeader : Component {
    TerminalSession* session = nullptr;            // none: only the buttons
    View buttons;
    Provided<AppStore> store = {};

    View body();
};

struct TerminalCloseButton : Component {
    TerminalSession* session;
    Provided<AppStore> store = {};
    State<bool> hovering = false;

    View body();
};

}  // namespace qorv
