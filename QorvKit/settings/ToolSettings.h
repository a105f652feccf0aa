// Git on the network, other programs, and the keys of commands.
#pragma once

#include "platform/tasks/observe.h"
#include "settings/ExternalEditor.h"
#include "settings/Settings.h"

#include <QMap>
#include <QString>

#include <optional>

namespace qorv {

struct ToolSettings {
    Observed<int> autoFetchMinutes = 10;           // 0 (never), 5, 10, 30 or 60
    Observed<std::optional<QString>> networkProxy; // may hold a password: show it through `maskPassword`
    Observed<std::optional<ExternalEditor>> editor;
    Observed<std::optional<QString>> aiCommand;
    Observed<QMap<QString, QString>> shortcuts;    // the user's own: command id to keymap text
};

}  // namespace qorv
