#pragma once

#include "view/view.h"

#include <optional>

namespace qorv {

// Lines added and removed, "+3 −5"; what is 0 or unknown is left out.
View StatBadge(std::optional<int> additions, std::optional<int> deletions, double size);

}  // namespace qorv
