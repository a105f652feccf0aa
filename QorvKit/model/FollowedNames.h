// What was chosen for a file moves along when that gets another name.

#pragma once

#include "model/CommitChoices.h"
#include "model/ListedChanges.h"

namespace qorv {

// Blocks: of files that were moved by commits, Git knows the new names.
CommitChoices underNewNames(CommitChoices, const ListedChanges&, const QString& head, const Location& repo);

}  // namespace qorv
