// Work on a remote host: a shell command or a Git command line in, its reply out. Behind it stand a few long-lived `ssh`
// sessions for each host, so a command costs the way there and back, not a login.
//
// Everything here blocks and belongs on workers. A command that is under way goes on there when its caller is called off, who
// waits some seconds for its reply (`GivenUp`). Only hooks, filters and fetches can be stopped (CommandThere.h).

#pragma once

#include "platform/files/location.h"
#include "platform/processes/environment.h"
#include "remote/HooksThere.h"
#include "remote/SSHError.h"

#include <QByteArray>
#include <QList>

#include <chrono>
#include <optional>

namespace qorv {

struct SSHReply {
    int status = 0;
    QByteArray output, error;
    std::optional<QString> fullFolder = {};        // there is no room left for what commands there have to say
    QString errorText() const;                     // trimmed; for the user
};

namespace SSHSession {

// The one entry for remote work. `command` is a text for a POSIX shell; its standard input is `input`, or empty. Waits for the
// file writes that were started before for the same host. A status other than 0 is a reply like any other; throws `SSHError`
// when the host cannot be reached, the connection breaks, a command fails and the disk for temporary files is full, or the host
// has not answered within `patience`: then the command may still go on.
SSHReply run(const QString& command, const SSHTarget& target, const std::optional<QByteArray>& input = {},
             std::optional<std::chrono::milliseconds> patience = {});

struct GitCommand {
    QStringList arguments;
    Environment environment = {};
    bool waitsForIndex = false;                    // until no other program holds it, for up to two seconds
    bool waitsForServer = false;                   // perhaps for minutes; a stop ends it
    HooksThere::KeepStill keepStill = {};          // while one of its hooks runs
};
// Runs Git in a folder of the host. Throws `SSHError` also when there is no Git.
SSHReply git(const GitCommand&, const QString& folderPath, const SSHTarget& target, const std::optional<QByteArray>& input = {});
// Several commands side by side in one exchange, without input.
QList<SSHReply> gitTogether(const QList<GitCommand>&, const QString& folderPath, const SSHTarget& target);

QString gitCommand(const GitCommand&, const QString& folderPath);        // as part of a script
SSHReply runGitScript(const QString& script, const SSHTarget& target, const std::optional<QByteArray>& input = {});
QList<SSHReply> runTogether(const QStringList& scripts, const SSHTarget& target);        // as `gitTogether` does

// The repositories at most `depth` folders below a folder on a host, without the folder itself, hidden ones, submodules and
// linked worktrees: the first 60, sorted. Throws `SSHError`.
QList<Location> findRepositories(const Location& folder, int depth);

}  // namespace SSHSession

// For every `ssh` that we start, terminals included: "-F" and the file that QORV_SSH_CONFIG names, if any.
QStringList sshConfigArguments();

}  // namespace qorv
