// Some commands of Git end with the status of a hook that runs when all is done, as if nothing had been.

#pragma once

#include "git/Git.h"

#include <optional>

namespace qorv::Git {

struct FailedHook {
    QString said;
    bool wasStopped = false;                       // by the user, to whom it is no failure
};
using HookFailure = std::optional<FailedHook>;     // none: all is well

FailedHook hookBehind(const Failure&);

}  // namespace qorv::Git
