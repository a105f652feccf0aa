// Opens a shell on a host, whatever system runs there. A Windows host has no POSIX shell of its own: Git Bash serves, and where
// it was found is remembered for each host.

#pragma once

#include "remote/RemoteShell.h"

#include <memory>

namespace qorv {

std::unique_ptr<RemoteShell> logIn(const SSHTarget& target);             // throws SSHError

// Where Git Bash is on a Windows host that we have logged in to; nothing for all others.
std::optional<QString> knownGitBash(const SSHTarget& target);

// The place of Git Bash as the answer to our question tells it. Empty: Windows without it; nothing: no Windows.
std::optional<QString> gitBashPath(const QString& answer);

}  // namespace qorv
