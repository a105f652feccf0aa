// How much of a changed file, or of all files below a row, goes into the next commit.

#pragma once

namespace qorv {

enum class Inclusion { on, mixed, off };

}  // namespace qorv
