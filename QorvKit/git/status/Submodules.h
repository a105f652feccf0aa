// The commit at which a submodule stands, beside the one that its repository has recorded.

#pragma once

#include "platform/files/location.h"

#include <QString>

namespace qorv::Git {

// Its folder stays as it was when a pull or checkout brings another commit of it, newer or older. A commit of that would take the
// other one back.
bool isSubmoduleBehind(const QString& path, const QString& recorded, const Location& repo);

}  // namespace qorv::Git
