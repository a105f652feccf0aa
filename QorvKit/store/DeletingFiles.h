// Files go into the Trash. A host has none: there they are deleted, and a copy is kept as long as the undo can need it.

#pragma once

#include "git/status/FileChange.h"

namespace qorv {

QString deletedSummary(const QList<FileChange>&, bool isRemote);         // "Moved main.c to the Trash"

}  // namespace qorv
