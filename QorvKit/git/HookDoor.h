// A hook may put aside what is not committed, and bring it back at its end: those of hook managers do. Nobody may write or read
// the files meanwhile. So each hook of a `git` that this program has started waits at a door, for ten seconds at most
// (Qorv/gitwaits.cpp), until its repository is kept still. On hosts it is the same (remote/HooksThere.h).

#pragma once

#include "platform/files/location.h"
#include "platform/processes/environment.h"

#include <functional>
#include <memory>

namespace qorv::Git {

// `keepStill` is called on the main thread with the working tree; what it returns is let go of when the hook has ended.
void openHookDoor(std::function<std::shared_ptr<void>(const Location& tree)> keepStill);
Environment variablesForHooks();                   // for a `git` of ours; none before that
// The same on a worker, which waits until it is still, for ten seconds at most. None before a door is open.
std::shared_ptr<void> keepStill(const Location& tree);

}  // namespace qorv::Git
