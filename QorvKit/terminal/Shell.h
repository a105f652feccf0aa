// The user's shell, and what a program in a terminal finds in its environment.

#pragma once

#include "platform/processes/environment.h"

#include <QStringList>

namespace qorv::Shell {

struct Launch {
    QString executable;
    QStringList arguments = {};
    bool login = true;                             // reads what the user has set up for the start of a session
    bool operator==(const Launch&) const = default;
};

QString loginShell();                              // the account's, else what SHELL says, else bash or sh
QStringList availableShells();                     // of /etc/shells, each once

QStringList names();                               // of all shells here, and of what only shows programs that live on without it

// `setting` is the preference: a program, perhaps with arguments. One that cannot be read means the login shell.
Launch launch(const std::optional<QString>& setting);
QString firstArgument(const Launch&);              // begins with "-" for a login shell

// Of a program that runs in a terminal there; see `processEnvironment` for the time that workers may wait.
Environment environment(const QString& folder, double waitSeconds = 0);

}  // namespace qorv::Shell
