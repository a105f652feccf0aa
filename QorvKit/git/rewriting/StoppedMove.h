// A rebase, pick or revert that has stopped is over only later, often after the user has solved
// conflicts. Taken back, it goes to where it began.

#pragma once

#include "git/rewriting/HeadMove.h"
#include "git/status/RepoOperation.h"

namespace qorv::Git {

HeadMove stoppedMove(RepoOperation, const Location& repo);             // its beginning
HeadMove withEnd(HeadMove move, const StashesBefore&, const Location& repo);           // the same, once the operation is over

}  // namespace qorv::Git
