// A push to a branch that has commits which the local one lacks: they are brought in first or, where
// that is the user's own place, replaced.

#pragma once

#include "git/remotes/PushPlan.h"
#include "platform/tasks/error.h"

namespace qorv {

class AppStore;
class Project;

namespace RemoteIsAhead {

void ask(AppStore&, Project&, const Git::PushPlan&);         // as the last fetch tells
void reportRejection(AppStore&, Project&, const Git::PushPlan&, const Error&);         // as the server has told now

}  // namespace RemoteIsAhead
}  // namespace qorv
