// A repository that lies inside another one may have come in an unpacked archive. Git runs the filters that its settings name
// with each status, so it is read only after the user has selected it once. That is remembered for the next start. Main thread
// only.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/task.h"

namespace qorv::ChosenInside {

void choose(const Location& repo);                 // the user has selected it
Task<> ask(Location repo);  // call it before the repository is read; throws the text that tells the user why it waits
bool isAwaited(const Location& repo);              // it waits to be selected

}  // namespace qorv::ChosenInside
