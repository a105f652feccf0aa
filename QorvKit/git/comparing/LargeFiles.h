// Files of git-lfs. Git keeps a pointer in their place; the contents lie beside its objects, or on a server only.

#pragma once

#include "git/comparing/SideBytes.h"

namespace qorv {

bool isPointer(const SideBytes& kept);
// The file that the pointer stands for. What is no pointer is returned as it is. Nothing is fetched: a file that only the server
// has gets the state `elsewhere`.
SideBytes withLargeFile(const SideBytes& kept, const Location& repo, qint64 limit);

}  // namespace qorv
