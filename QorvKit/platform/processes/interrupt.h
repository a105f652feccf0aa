// Stops `git commit` and `git push` as Ctrl+C in a terminal does. Their hooks may have put files aside, and bring them back when
// they are interrupted, but not when the whole process group is killed. So only the hooks are interrupted: Git sees that its hook
// has failed, and ends by itself. Without a hook Git itself is interrupted.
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
    explicit InterruptScope(std::shared_ptr<std::atomic<bool>> insists);       // once true, a stop ends the whole group after all
    ~InterruptScope();
    InterruptScope(const InterruptScope&) = delete;
    InterruptScope& operator=(const InterruptScope&) = delete;

    static std::shared_ptr<std::atomic<bool>> current();               // none outside of one

   private:
    std::shared_ptr<std::atomic<bool>> outer;
};

// Interrupts the hooks of the commit or push that `leader` is or has started. False: there is none at the moment.
bool interruptHooks(pid_t leader, Computer&, int signal = SIGINT);
// The same for any other command, whose hooks alone are interrupted, once each. False: there is none at the moment.
bool interruptHelpers(pid_t leader, std::set<pid_t>& interrupted, Computer&);

}  // namespace qorv::process
