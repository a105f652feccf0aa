// A command line that a terminal tab runs in place of a shell.

#pragma once

#include <QString>

namespace qorv {

struct TerminalStart {
    QString line;                                  // for `/bin/sh -c`, always on this computer
    QString banner;                                // shown dim before it runs
    bool operator==(const TerminalStart&) const = default;
};

}  // namespace qorv
