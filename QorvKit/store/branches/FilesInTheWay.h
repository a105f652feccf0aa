// Files that Git does not track, in places where a checkout, merge or rebase has to write. Git refuses; the user can let them go.

#pragma once

#include "platform/tasks/error.h"
#include "view/view.h"

namespace qorv {

class AppStore;
class Project;

namespace FilesInTheWay {

// False: the problem is another one, and nobody has been told. `again` begins once the files are in the Trash.
bool offerToDelete(AppStore&, Project&, const QString& title, const Error& problem, Action again);

}  // namespace FilesInTheWay
}  // namespace qorv
