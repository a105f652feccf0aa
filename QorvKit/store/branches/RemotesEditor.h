// The dialog that lists where repositories fetch from and push to, and changes it. It comes back after each change.

#pragma once

#include <QString>

namespace qorv {

class AppStore;

namespace RemotesEditor {

void open(AppStore&);                              // for the selected repository, or for all of the group that is shown
void offer(AppStore&, const QString& lack);        // a toast that says what cannot be done without a remote, and leads here

}  // namespace RemotesEditor
}  // namespace qorv
