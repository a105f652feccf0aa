// A command that runs on a host while a worker here waits for its reply. What Git has started there, hooks and filters, shows its
// name and is stopped as here (`Helpers`, `InterruptScope`): another shell of the same host is asked for that. The command itself
// goes on, unless it `waitsForServer`: then a stop ends it, too.

#pragma once

#include "platform/processes/interrupt.h"

#include <chrono>
#include <optional>
#include <set>

namespace qorv {

class SSHConnection;

class CommandThere : process::Computer {
   public:
    CommandThere(SSHConnection& host, pid_t shell, bool waitsForServer)
        : host(host), shell(shell), waitsForServer(waitsForServer) {}
    bool isAwaited();                              // to be asked again and again. False: its caller has been called off
    void endOrphans();                             // after its end: what an interrupted hook has started at the last moment

   private:
    using Clock = std::chrono::steady_clock;

    Programs programs() override;
    void signal(const Programs&, int number) override;
    void stopCommit(int signal);
    void end();

    SSHConnection& host;
    const pid_t shell;
    const bool waitsForServer;
    std::optional<Clock::time_point> heardAt;      // since the caller was called off
    Clock::time_point nextLook;
    int sent = 0;                                  // the last signal to the hooks of a commit, or to all of another command
    process::TidyingUp tidyingUp;
    std::optional<std::set<pid_t>> orphansBefore;  // earlier commands may have left them there on purpose
};

}  // namespace qorv
