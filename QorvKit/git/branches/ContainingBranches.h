// Which branches hold a commit.

#pragma once

#include "platform/files/location.h"

#include <QStringList>

namespace qorv::Git {

// Both answer with nothing when Git fails.
QStringList refsContaining(const QString& revision, const Location& repo);   // "main", "origin/main"; local branches first
QStringList remoteBranchesContaining(const QString& commit, const Location& repo);

}  // namespace qorv::Git
