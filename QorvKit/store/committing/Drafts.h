// Commit messages that are being written outlive the program, each with its repository or group. A folder's own window has its
// texts apart from those of the main window, which may be about something else.

#pragma once

#include "platform/tasks/observe.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

// From now on; what was kept before comes back.
void keepDraft(const std::shared_ptr<Project>&, bool isInMainWindow);
[[nodiscard]] Listening keepGroupDrafts(AppStore&);          // until it goes

}  // namespace qorv
