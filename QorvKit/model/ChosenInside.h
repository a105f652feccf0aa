// An archive that was unpacked inside a project is listed by itself. The filters that it names run with each status, so it is not
// read before the user has selected it. That is known at the next start, too. Main thread only.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/task.h"

namespace qorv::ChosenInside {

void choose(const Location& repo);                 // the user has gone to it himself
Task<> ask(Location repo);                         // before it is read; throws what tells him why it waits
bool isAwaited(const Location& repo);              // it was asked, and waits

}  // namespace qorv::ChosenInside
