// A command of Git may have done what it was to do, and still not all that belongs to it. Its status is then that of a hook that
// runs at the end, or even success.

#pragma once

#include "git/Git.h"

#include <optional>

namespace qorv::Git {

struct Shortfall {
    enum class Kind {
        hookFailed,
        hookStopped,                               // by the user, to whom it is no failure
        filesNotWritten,                           // they look deleted or changed, and the next commit would take that along
    };
    Kind kind;
    Error reason;
};

Shortfall shortfallOf(const Failure&);

}  // namespace qorv::Git
