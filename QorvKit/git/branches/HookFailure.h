// Some commands of Git end with the status of a hook that runs when all is done, as if nothing had been.

#pragma once

#include <QString>

#include <optional>

namespace qorv::Git {

using HookFailure = std::optional<QString>;        // what the hook has said; none: all is well

}  // namespace qorv::Git
