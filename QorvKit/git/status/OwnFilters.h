// Each status runs the filters that a repository's own settings name, since without them all their files would look changed. An
// archive that was unpacked inside a project is listed by itself, so its filters have to wait until the user has chosen it.

#pragma once

#include "platform/files/location.h"

namespace qorv::Git {

// Whether it names filters and lies in the working tree of another one. Throws when Git or the host can't be asked.
bool bringsFilters(const Location& repo);

}  // namespace qorv::Git
