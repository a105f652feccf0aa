// How a terminal tab of a repository on a host logs in there, and what it tells of itself.

#pragma once

#include "platform/files/location.h"

#include <QByteArrayView>
#include <QStringList>

namespace qorv {

struct LoginHabits {
    std::optional<QString> gitBash = {};           // where a Windows host has it
    std::optional<QString> command = {};           // that the user's `ssh` runs there in place of a shell, such as `tmux`
};

// For `ssh`: an interactive login that begins in a folder of the host, whatever shell the user has there.
QStringList remoteLoginArguments(const Location& folder, const LoginHabits& = {});
std::optional<QString> ownRemoteCommand(const SSHTarget& host);    // blocks; `RemoteCommand` in the user's configuration

// The login prints the number of its shell there before anything else, in an escape sequence of our own.
inline constexpr int shellNumberSequence = 7719;

// Which of these shells have nobody else in front of their terminals. Blocks; throws `SSHError`.
QList<qint64> shellsAtPrompt(const QList<qint64>& shells, const SSHTarget& host);

}  // namespace qorv
