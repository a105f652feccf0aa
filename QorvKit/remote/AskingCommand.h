// A command that we have started and that may ask for passwords, as long as it runs: it, and whatever it has started. Nobody else
// gets an answer, since any program of the same user may knock and claim to be one.

#pragma once

#include "platform/processes/process.h"
#include "platform/tasks/errand.h"
#include "platform/tasks/observe.h"

#include <atomic>
#include <memory>

namespace qorv {

class AskingCommand : public process::Companion, public std::enable_shared_from_this<AskingCommand> {
   public:
    // `task`: "push". `mayDisturb`: its user waits for it. Else it gets only answers that are known.
    AskingCommand(const QString& folder, const QString& task, bool mayDisturb);
    ~AskingCommand() override;
    static std::shared_ptr<AskingCommand> behind(pid_t);     // none: this process does not belong to any

    const int number;
    const QString folder, task;
    const bool mayDisturb;
    const Errand errand;
    const std::shared_ptr<std::atomic<bool>> stop;           // of the action that runs it; none when that must go on to its end

    struct Ended {
        int number;
        bool wasRefused;                           // a key or a server has not taken what it was given
        bool wasForbidden = false;                 // the server has, but does not let that account do this
    };
    static Signal<const Ended&>& over();           // of those that have asked

   private:
    void started(pid_t) override;
    void ended(const process::Output&) override;

    pid_t leader = 0;
    std::atomic<bool> hasAsked = false;
    bool wasRefused = false, wasForbidden = false;
};

}  // namespace qorv
