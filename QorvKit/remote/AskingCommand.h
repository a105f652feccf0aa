// A command of ours that may ask for passwords while it runs, by itself or through programs that it has started. Only these get
// an answer: any other program of the same user could knock, too.

#pragma once

#include "platform/processes/process.h"
#include "platform/tasks/errand.h"
#include "platform/tasks/observe.h"

#include <atomic>
#include <memory>

namespace qorv {

class AskingCommand : public process::Companion, public std::enable_shared_from_this<AskingCommand> {
   public:
    // `task`: such as "push". `mayDisturb`: the user waits for it, and may be asked. Else it gets only answers that are known.
    AskingCommand(const QString& folder, const QString& task, bool mayDisturb);
    ~AskingCommand() override;
    static std::shared_ptr<AskingCommand> behind(pid_t);     // the command that has started this process; none: it is not ours

    const int number;
    const QString folder, task;
    const bool mayDisturb;
    const Errand errand;
    const std::shared_ptr<std::atomic<bool>> stop;  // stops the action that runs it; none when that must go on to its end

    struct Ended {
        int number;
        bool wasRefused;                           // a key or server did not accept the answer
        bool wasForbidden = false;                 // the server did, but the account may not do this
    };
    static Signal<const Ended&>& over();           // called when a command that has asked ends

   private:
    void started(pid_t) override;
    void ended(const process::Output&) override;

    pid_t leader = 0;
    std::atomic<bool> hasAsked = false;
    bool wasRefused = false, wasForbidden = false;
};

}  // namespace qorv
