// A command line that a terminal tab runs in place of a shell.

#pragma once

#include <QString>

#include <memory>

namespace qorv {

struct TerminalStart {
    QString line;                                  // for `/bin/sh -c`, always on this computer
    QString banner;                                // shown dim before it runs
    std::shared_ptr<void> kept = {};               // lives as long as the tab: what the line needs
    bool operator==(const TerminalStart&) const = default;
};

}  // namespace qorv
