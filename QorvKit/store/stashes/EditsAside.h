// Own edits that were put aside for a merge, pull, checkout or undo, and are not back: how the user learns of them, and gets
// them.

#pragma once

#include "git/stashes/LeftEdits.h"

namespace qorv {

class AppStore;
class Project;

namespace EditsAside {

// After `done`, the message of what has been done. Nothing where all edits are back.
void tell(AppStore&, Project&, const QString& done, const Git::LeftEdits&);
QString whereTheyAre(const StashEntry&);           // in a sentence of its own

}  // namespace EditsAside
}  // namespace qorv
