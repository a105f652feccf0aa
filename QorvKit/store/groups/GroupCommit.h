// One message for the ticked changes of all repositories of a group, each of which gets a commit of its own.

#pragma once

namespace qorv {

class AppStore;

namespace GroupCommit {

// All of the group that is shown.
void commit(AppStore&);
void undoLast(AppStore&);
bool canUndoLast(const AppStore&);

}  // namespace GroupCommit
}  // namespace qorv
