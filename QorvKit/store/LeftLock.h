// The way on where a lock that another program has left keeps Git from working in a repository.

#pragma once

#include "platform/tasks/error.h"

#include <QString>

#include <optional>

namespace qorv {

class AppStore;

namespace LeftLock {

// False: the error has another reason, and nothing was shown. `detail`: what else the user has to know.
bool offerToRemove(AppStore&, const QString& title, const Error&, const std::optional<QString>& detail);

}  // namespace LeftLock
}  // namespace qorv
