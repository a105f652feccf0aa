// Finds lines of a changed text again in its older version.

#pragma once

#include "diff/Hunk.h"

#include <optional>
#include <utility>

namespace qorv {

// Lines count from 0, `last` is included. The hunks lead from the older text to the newer one, in which the lines were chosen;
// replaced lines stand for their whole block. Nothing when the older text has none of the lines.
std::optional<std::pair<int, int>> lineRange(int first, int last, const QList<Hunk>& hunks, int oldLineCount);

}  // namespace qorv
