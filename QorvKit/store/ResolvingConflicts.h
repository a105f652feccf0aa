// Settling a conflict as the file stands, or by one side.

#pragma once

#include "git/conflicts/Conflicts.h"

#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace ResolvingConflicts {

void markResolved(AppStore&, const QString& path, Project&);             // as it stands; asks when conflict markers are left
void takeSide(AppStore&, ConflictSide, const QString& path, Project&);   // the whole file; asks first

}  // namespace ResolvingConflicts
}  // namespace qorv
