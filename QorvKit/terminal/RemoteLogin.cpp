#include "terminal/RemoteLogin.h"

#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv {

namespace {

// The usual '\'' is misread by fish.
QString quoted(QString text) { return '\'' + text.replace('\'', "'\"'\"'") + '\''; }

}  // namespace

QStringList remoteLoginArguments(const Location& folder, const std::optional<QString>& gitBash) {
    const QString enter = "cd -- " + quoted(hostPath(folder)) + " 2>/dev/null; ";
    // Windows' own interpreter reads the line there, and knows only double quotes.
    const QString login = gitBash ? '"' + *gitBash + "\" -c \"" + enter + "exec bash -l\""
                                  : "exec /bin/sh -c " + quoted(enter + R"(exec "${SHELL:-/bin/sh}" -l)");
    return sshConfigArguments() + QStringList("-t") + folder.sshTarget()->sshArguments() + QStringList(login);
}

}  // namespace qorv
