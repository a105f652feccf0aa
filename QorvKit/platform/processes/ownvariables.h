// The environment of this process itself, which changes while it runs: a window finds the desktop's
// permission to come forward there.

#pragma once

#include <mutex>

namespace qorv {

// Held while a variable is changed. The system moves the others about then, and may free the list of
// them, which workers read for their child processes.
std::recursive_mutex& ownVariables();

}  // namespace qorv
