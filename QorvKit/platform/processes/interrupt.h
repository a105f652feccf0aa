// Ctrl+C for `git commit` and `git push`. Their hooks may have put files aside, and bring them back when they are interrupted;
// whoever ends the whole group takes that chance from them. So a stop reaches the hooks, and neither Git nor the script around
// it: Git sees that its hook has failed and ends by itself. Without a hook it is Git that is interrupted.
//
//     const InterruptScope gently(insists);       // on the worker, for all commands that it runs

#pragma once

#include "platform/processes/computer.h"

#include <atomic>
#include <csignal>
#include <memory>
#include <set>

namespace qorv::process {

class InterruptScope {
   public:
    explicit InterruptScope(std::shared_ptr<std::atomic<bool>> insists);       // true: a stop ends the group after all
    ~InterruptScope();
    InterruptScope(const InterruptScope&) = delete;
    InterruptScope& operator=(const InterruptScope&) = delete;

    static std::shared_ptr<std::atomic<bool>> current();               // none outside of one

   private:
    std::shared_ptr<std::atomic<bool>> outer;
};

// False: nothing that `leader` is or has started commits or pushes at the moment, and nobody was interrupted.
bool interruptHooks(pid_t leader, Computer&, int signal = SIGINT);
// The same for any other command, whose hooks alone are interrupted, once each. False: there is none at the moment.
bool interruptHelpers(pid_t leader, std::set<pid_t>& interrupted, Computer&);

}  // namespace qorv::process
