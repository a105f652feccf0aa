// One message for the ticked changes of all repositories of a group, each of which gets a commit of its own.

#pragma once

namespace qorv {

class AppStore;

namespace GroupCommit {

void commit(AppStore&);                            // of the group that is shown

}  // namespace GroupCommit
}  // namespace qorv
