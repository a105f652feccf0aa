// What Git starts for others, hooks and filters, may take for ever: one installs packages without a network, one waits for a
// server that says nothing. Git changes files then and is not to be stopped itself, so no stop is heard (`Shield`). But its
// helpers can be: Git sees that one has failed, and ends in order.
//
//     const HelperScope scope(helpers);           // on the worker, for all commands that it runs

#pragma once

#include "platform/processes/computer.h"

#include <QString>

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>

namespace qorv::process {

class Helpers {
   public:
    QString running() const;                       // "post-checkout", "git-lfs", when it takes its time; empty: none
    void interrupt();                              // Ctrl+C for them; once more ends those that don't listen
    bool wereInterrupted() const { return asked > 0; }

    // Called again and again while a command is waited for. `command`: Git, or a shell that has started it.
    void lookAfter(pid_t command, Computer&);

   private:
    using Clock = std::chrono::steady_clock;
    std::atomic<int> asked = 0;
    int heeded = 0;
    Clock::time_point nextLook = Clock::now() + std::chrono::seconds(1);
    mutable std::mutex naming;
    QString name;
};

class HelperScope {
   public:
    explicit HelperScope(std::shared_ptr<Helpers>);
    ~HelperScope();
    HelperScope(const HelperScope&) = delete;
    HelperScope& operator=(const HelperScope&) = delete;

    static std::shared_ptr<Helpers> current();     // none outside of one

   private:
    std::shared_ptr<Helpers> outer;
};

}  // namespace qorv::process
