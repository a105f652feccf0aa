// In a fresh clone or a copied folder the index does not know the times of the files, and each status reads all of them again.

#pragma once

#include "platform/files/location.h"

namespace qorv::Git {

// Lets a copy of the index learn them, which may take seconds, and puts it in place in a moment: the user's own Git would fail at
// any lock that it meets. False: there was nothing to learn, or somebody else has
// changed or locked the index meanwhile.
bool freshenIndex(const Location& gitDirectory, const Location& repo);

}  // namespace qorv::Git
