// What the desktop does for us. A missing service answers false; it never fails or hangs.

#pragma once

#include "platform/observe.h"

#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

namespace qorv {

// http, https and mailto only. On false the caller shows the address with "Copy".
bool openAddress(const QString& address);

bool showInFileManager(const QStringList& paths);  // selects them; a vanished file shows its folder
bool openFolder(const QString& path);
bool openTerminal(const QString& folder);          // the user's terminal program

// An installed program that opens files or folders.
struct Program {
    QString path;                                  // of its desktop entry; this is what preferences store
    QString name, icon, command;
    QStringList types;                             // media types
    bool operator==(const Program&) const = default;
};
std::vector<Program> programs();                   // sorted by name. Blocks: workers only
std::optional<Program> programAt(const QString& desktopEntry);         // blocks
bool openWith(const Program&, const QStringList& paths);               // absolute paths; never through a shell

void beep();
int memoryInMegabytes();                           // of this process; 0 when it cannot be told
Signal<>& woke();                                  // the computer has slept and is awake again

}  // namespace qorv
