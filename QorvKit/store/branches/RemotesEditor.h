// The dialog that lists where repositories fetch from and push to, and changes it. It comes back after each change.

#pragma once

namespace qorv {

class AppStore;

namespace RemotesEditor {

void open(AppStore&);                              // for the selected repository, or for all of the group that is shown

}  // namespace RemotesEditor
}  // namespace qorv
