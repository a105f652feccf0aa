// Making, pushing and deleting tags, and the way back.

#pragma once

#include "git/branches/GitRef.h"
#include "git/history/Commit.h"

namespace qorv {

class AppStore;
class Project;

namespace Tags {

void askNew(AppStore&, Project&, const Commit& at);
void push(AppStore&, Project&, const GitRef& tag, const QString& remote);
void remove(AppStore&, Project&, const QString& tag);
void confirmRemoveFromRemote(AppStore&, Project&, const QString& tag, const QString& remote);

}  // namespace Tags
}  // namespace qorv
