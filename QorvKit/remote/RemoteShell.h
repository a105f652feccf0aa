// One `ssh` child that has logged in once and whose other end is a plain shell, which reads commands from its standard input.
// Serves one caller at a time; every call blocks. Once an exchange has failed, the shell is of no more use.

#pragma once

#include "platform/processes/process.h"
#include "remote/SSHSession.h"

#include <QStringList>

#include <chrono>
#include <functional>
#include <optional>

namespace qorv {

class HooksThere;

class RemoteShell {
   public:
    // Logs in, has the host run `program`, which must read POSIX shell commands, and makes it ready. Throws SSHError.
    RemoteShell(const SSHTarget& target, const QString& program, std::chrono::milliseconds limit);

    static constexpr int inputCutShort = 98, inputNotUnpacked = 99;      // the status of a request that finds so

    // See `requestText`; throws SSHError. `patience` begins when the request has been sent. `isAwaited` is asked again and again:
    // false leaves the shell to itself, and throws `GivenUp`. `hooks` hears of those of a request that tells of them.
    SSHReply exchange(const QByteArray& request, std::optional<std::chrono::milliseconds> patience = {},
                      std::function<bool()> isAwaited = {}, HooksThere* hooks = nullptr);
    bool isAlive() const { return usable && child.running(); }
    pid_t id() const { return process; }           // on the host

    // A command and its input as `exchange` sends them.
    static QByteArray requestText(const QString& command, const std::optional<QByteArray>& input, bool tellsOfHooks = false);

   private:
    using Clock = std::chrono::steady_clock;

    bool receive(std::optional<Clock::time_point> deadline = {});              // false: nothing more comes, or not in time
    std::optional<QByteArray> readLine(std::optional<Clock::time_point> deadline = {});
    std::optional<QByteArray> readBytes(qint64 count);
    std::optional<SSHReply> readReply(std::optional<Clock::time_point> deadline, HooksThere* hooks);
    process::Exit end(std::chrono::milliseconds patience);
    [[noreturn]] void refuse(const QString& reply);
    SSHError loginFailure(bool late);

    SSHTarget target;
    QString folder;                                // for temporary files there
    process::Child child;
    QByteArray pending;                            // received and not yet consumed
    QStringList greeting;                          // what came before the shell was ready
    std::function<bool()> isAwaited;               // of the exchange that goes on
    pid_t process = 0;
    bool usable = true;
};

// Starts `ssh` for one command, without a shell to speak with, and answers with what it printed; nothing: no `ssh`.
std::optional<QString> runOnce(const QString& command, const SSHTarget& target);

}  // namespace qorv
