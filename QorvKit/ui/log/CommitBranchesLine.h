#pragma once

#include "view/view.h"

#include <QStringList>

#include <optional>

namespace qorv {

// The branches that hold a commit; none while they are still being read.
View CommitBranchesLine(const QString& commit, const std::optional<QStringList>& branches, bool unpushed);

}  // namespace qorv
