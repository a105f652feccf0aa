// Settling several files in conflict after one question: as they stand, or with one side's version of each.

#pragma once

#include "git/conflicts/Conflicts.h"

namespace qorv {

class AppStore;
class Project;

namespace Conflicts {

void markResolved(AppStore&, const QStringList& paths, Project&);
void takeSide(AppStore&, ConflictSide, const QStringList& paths, Project&, const std::optional<QString>& reason = {});

void settle(AppStore&, const QStringList& paths, Project&, std::optional<ConflictSide>);         // without a question

}  // namespace Conflicts
}  // namespace qorv
