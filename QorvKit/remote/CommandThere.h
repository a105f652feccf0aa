// A command that runs on a host, for whoever waits for its reply. What Git has started there, hooks and filters, shows its name
// and is stopped as here (`Helpers`, `InterruptScope`): another shell of the same host is asked for that.

#pragma once

#include "platform/processes/computer.h"

#include <chrono>
#include <optional>
#include <set>

namespace qorv {

class SSHConnection;

class CommandThere : process::Computer {
   public:
    CommandThere(SSHConnection& host, pid_t shell) : host(host), shell(shell) {}
    bool isAwaited();                              // to be asked again and again. False: its caller has been called off
    void endOrphans();                             // after its end: what an interrupted hook has started at the last moment

   private:
    using Clock = std::chrono::steady_clock;

    Programs programs() override;
    void signal(const Programs&, int number) override;
    void stopCommit(int signal);

    SSHConnection& host;
    const pid_t shell;
    std::optional<Clock::time_point> heardAt;      // since the caller was called off
    Clock::time_point nextLook;
    int sent = 0;                                  // the signal that the hooks of a commit were sent last
    std::optional<std::set<pid_t>> orphansBefore;  // earlier commands may have left them there on purpose
};

}  // namespace qorv
