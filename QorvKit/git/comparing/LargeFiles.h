// Files of git-lfs. Git keeps a pointer in their place; the contents lie beside its objects, or on a server only.

#pragma once

#include "git/comparing/SideBytes.h"

namespace qorv {

bool isPointer(const SideBytes& kept);
// What the pointer stands for, else the same. Nothing is fetched from a server: what is not here has the state `elsewhere`.
SideBytes withLargeFile(const SideBytes& kept, const Location& repo, qint64 limit);

}  // namespace qorv
