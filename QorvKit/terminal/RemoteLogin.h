// How a terminal tab of a repository on a host logs in there.

#pragma once

#include "platform/files/location.h"

#include <QStringList>

namespace qorv {

// For `ssh`: an interactive login that begins in a folder of the host, whatever shell the user has there. `gitBash` is where a
// Windows host has it.
QStringList remoteLoginArguments(const Location& folder, const std::optional<QString>& gitBash = {});

}  // namespace qorv
