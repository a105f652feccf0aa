// A commit that somebody makes elsewhere, say in a terminal. Hook managers put aside what is not committed while its hooks run.

#pragma once

#include "platform/files/location.h"

namespace qorv::Git {

// Whether hooks of a commit run in this working tree now, whoever has called them. Only on this machine. Blocks for milliseconds.
bool areHooksRunning(const Location& repo);

}  // namespace qorv::Git
