// What closing terminals would end. Here the system tells it; of a tab on a host only that host knows.

#pragma once

#include "platform/tasks/task.h"
#include "store/DialogRequest.h"

#include <QList>

#include <functional>
#include <memory>

namespace qorv {

class AppStore;
class TerminalSession;

using TerminalTabs = QList<std::shared_ptr<TerminalSession>>;
using ProgramRows = QList<DialogRequest::Item>;

// The tabs in which a program runs. Hosts are asked all at once, for a second at most; the tabs of one
// that does not answer count as running.
Task<TerminalTabs> busyTerminals(TerminalTabs);

// A row for each of them, for the question before tabs are closed: `then` runs at once when no host has to be asked, and not at
// all when the window is gone.
void withRunningPrograms(AppStore&, const TerminalTabs&, std::function<void(const ProgramRows&)> then);

}  // namespace qorv
