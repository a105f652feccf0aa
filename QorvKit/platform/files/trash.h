// The desktop's trash, after the rules all file managers share. Qt's own loses the item when the trash folder is missing
// and refuses dangling links. Blocks: workers only.

#pragma once

#include "platform/tasks/error.h"

#include <QString>

namespace qorv {

// Moves a file, folder or link into the trash and returns where it landed. A refusal throws: nothing is ever deleted for good.
// The trash says that it comes from there, or from `place`.
QString putInTrash(const QString& path, const QString& place = {});
// Moves it back without replacing anything, and forgets it in the trash. Throws when something has its old name.
void takeBack(const QString& where, const QString& to);

}  // namespace qorv
