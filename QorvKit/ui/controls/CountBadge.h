#pragma once

#include "view/view.h"

namespace qorv {

// How much waits in a line of a list; it stands out in the selected one.
View CountBadge(int count, bool isSelected = false);

}  // namespace qorv
