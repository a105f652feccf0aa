// Answers the names, passwords and passphrases that Git and `ssh` want to know: from memory what was right before, else by one
// dialog for all who want to know the same. It stands in a window that has the repository, and goes on in the next when that
// closes. What was told is kept until the program ends, for the background fetch too, and nowhere else.

#pragma once

#include <QList>

#include <functional>
#include <memory>

namespace qorv {

class AppStore;

namespace Logins {

// Once, at start. `windows` gives those of all windows, the front one first.
void listen(std::function<QList<std::shared_ptr<AppStore>>()> windows);

}  // namespace Logins
}  // namespace qorv
