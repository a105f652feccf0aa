// Which version a file in conflict is compared with: ours, the common ancestor, or theirs.

#pragma once

namespace qorv {

enum class ConflictBase { head, base, incoming };

}  // namespace qorv
