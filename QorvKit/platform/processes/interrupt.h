// Stops `git commit` and `git push` as Ctrl+C in a terminal does. Their hooks may have put files aside, and bring them back when
// they are interrupted, but not when the whole process group is killed. So only the hooks are interrupted: Git sees that its hook
// has failed, and ends by itself. Without a hook Git itself is interrupted.
//
//     const InterruptScope gently(insists);       // on the worker, for all commands that it runs

#pragma once

#include "platform/processes/computer.h"

#include <atomic>
#include <chrono>
#include <csignal>
#include <memory>
#include <optional>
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

// A stop of any other command, whose hooks alone are interrupted, once each, before all of it is ended.
class TidyingUp {
   public:
    // To be asked again and again: interrupts hooks, and tells whether they may still be bringing back what they have put aside.
    // The next one may tell that the last one has failed; then Git ends by itself.
    bool goesOn(pid_t leader, Computer&);
    bool hasBegun() const { return !interrupted.empty(); }

   private:
    using Clock = std::chrono::steady_clock;
    bool interruptHooks(pid_t leader, Computer&);  // false: there is none at the moment

    std::set<pid_t> interrupted;
    std::optional<Clock::time_point> stoppedAt;
    Clock::time_point nextLook, hookSeenAt;
};

}  // namespace qorv::process
