// A hook may put aside what is not committed, and bring it back at its end: those of hook managers do. Nobody may write or read
// the files meanwhile. So each hook of a `git` that this program has started waits at a door (Qorv/gitwaits.cpp) until its
// repository is kept still. On hosts it is the same (remote/HooksThere.h).
//
// Two that put files aside at once would bring back each other's. So the hook of a push, which may run beside a commit, waits
// until nobody else keeps the repository still.

#pragma once

#include "platform/files/location.h"
#include "platform/processes/environment.h"
#include "platform/tasks/task.h"

#include <functional>
#include <memory>

namespace qorv::Git {

// Whether to wait until nobody else keeps the repository still.
enum class Others { ignored, awaited };
// `keepStill` is called on the main thread with the working tree; what it returns is let go of when the hook has ended.
using KeepStill = std::function<Task<std::shared_ptr<void>>(Location tree, Others)>;
void openHookDoor(KeepStill keepStill);
Environment variablesForHooks();                   // for a `git` of ours; none before that
// The same on a worker, which waits until it is still, for a minute at most. None before a door is open.
std::shared_ptr<void> keepStill(const Location& tree, Others);

}  // namespace qorv::Git
