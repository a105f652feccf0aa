#include "terminal/RemoteLogin.h"

#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv {

namespace {

// The usual '\'' is misread by fish.
QString quoted(QString text) { return '\'' + text.replace('\'', "'\"'\"'") + '\''; }

QString entering(const QString& quotedFolder) { return "cd -- " + quotedFolder + " 2>/dev/null; "; }

}  // namespace

QStringList remoteLoginArguments(const Location& folder, const std::optional<QString>& gitBash) {
    const QString place = hostPath(folder);
    // Windows' own interpreter reads the line there. It knows only double quotes, so there are none inside.
    const QString login = gitBash ? '"' + *gitBash + "\" -c \"" + entering(quoteShell(place)) + "exec bash -l\""
                                  : "exec /bin/sh -c " + quoted(entering(quoted(place)) + R"(exec "${SHELL:-/bin/sh}" -l)");
    return sshConfigArguments() + QStringList("-t") + folder.sshTarget()->sshArguments() + QStringList(login);
}

}  // namespace qorv
