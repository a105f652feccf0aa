// What is asked before the AI tool runs.

#pragma once

#include "platform/tasks/task.h"
#include "view/view.h"

#include <optional>

namespace qorv {

class AppStore;

// Which command it is; goes on with `then` when one was given. An empty answer takes the command away.
void askForAICommand(AppStore&, Action then = {});

// How many bytes of a long text may be sent. None: none at all.
Task<std::optional<qsizetype>> askToSend(AppStore&, qint64 size, QString command);

}  // namespace qorv
