// The terminals.
#pragma once

#include "platform/tasks/observe.h"
#include "settings/Settings.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

struct SavedTerminalTab {
    QString project;                               // its key
    QString directory;                             // where its shell started
    bool active = false;                           // it was the selected one
    bool operator==(const SavedTerminalTab&) const = default;
};

struct TerminalSettings {
    Observed<double> terminalFontSize = 12;        // 9 to 24
    Observed<std::optional<QString>> terminalFontFamily;
    Observed<std::optional<QString>> terminalShell;
    Observed<std::optional<QList<SavedTerminalTab>>> terminalTabs;       // those to open again at the next start
};

}  // namespace qorv
