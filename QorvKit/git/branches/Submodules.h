// What the user has done inside submodules. Git moves them along with their repository when `submodule.recurse` is set,
// and throws away without a word what was edited there.

#pragma once

#include "platform/files/location.h"

#include <QStringList>

namespace qorv::Git {

// Whether a checkout that takes submodules along would lose changes, or commits on no branch. False when
// it leaves them alone anyway.
bool wouldLoseWorkInSubmodules(const Location& repo);

// Those that stand at commits on no branch. `submodule update` would leave these behind.
QStringList submodulesWithLooseCommits(const Location& repo);

}  // namespace qorv::Git
