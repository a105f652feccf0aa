// Throwing away one of the changes inside a file.

#pragma once

#include "git/comparing/DiffRequest.h"
#include "git/files/Record.h"

#include <optional>

namespace qorv::WorkingTree {

// None: stale. The file is no longer the one that was shown, and nothing has changed.
using HunkResult = std::optional<Record>;

// Gives the file on disk the lines of the request's base in place of the hunk's. `left` and `right` are
// the lines that were shown.
HunkResult rollBackHunk(const DiffRequest& request, const Hunk& hunk, const QStringList& left, const QStringList& right);

}  // namespace qorv::WorkingTree
