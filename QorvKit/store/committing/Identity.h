// The name and address that Git writes into commits. Who has just set up a computer has told it neither.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/error.h"
#include "view/view.h"

namespace qorv {

class AppStore;

namespace Identity {

bool isMissing(const Error&);

// Keeps the answer for all repositories of the computer that this one is on. `again` makes the commit that had
// failed; without it the user is told to try once more.
void ask(AppStore&, const Location& repo, Action again = {});

}  // namespace Identity
}  // namespace qorv
