// The change in the viewer in the form in which `CommitChoices` keep it. Of thousands of lines that takes longer than a frame, so
// a worker makes it ready before the first of them is left out. Main thread only.

#pragma once

#include "git/committing/SeenChange.h"
#include "model/PickableChange.h"

namespace qorv {

void makeSeenChangeReady(const PickableChange&);
// With nothing left out. Made here and now when it is not ready.
SeenChange seenChange(const PickableChange&);

}  // namespace qorv
