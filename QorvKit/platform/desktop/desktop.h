// What the desktop does for us. A missing service answers false; it never fails or hangs.

#pragma once

#include "platform/tasks/observe.h"

#include <QString>
#include <QStringList>

namespace qorv {

// http, https and mailto only. On false the caller shows the address with "Copy".
bool openAddress(const QString& address);

bool showInFileManager(const QStringList& paths);  // selects them; when none exists any more, shows their folder
bool openFolder(const QString& path);
bool openTerminal(const QString& folder);          // the user's terminal program
Signal<const QString&>& notOpened();               // for the user: what the desktop could not open, often told later, and why

// Programs that outlive us; false when there is no such program. Never through a shell.
bool launchProgram(const QString& program, const QStringList& arguments, const QString& folder = {});
bool runInTerminal(const QStringList& command);

void beep();
int memoryInMegabytes();                           // of this process; 0 when it cannot be told
Signal<>& woke();                                  // the computer has slept and is awake again

}  // namespace qorv
