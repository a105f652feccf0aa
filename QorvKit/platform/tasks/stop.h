// The stop of the worker that runs us. Engines take no cancellation argument: process runs and long loops look here.

#pragma once

#include "platform/tasks/error.h"

#include <atomic>
#include <memory>

namespace qorv {

bool stopRequested();                              // always false outside a worker and under a Shield
void checkStop();                                  // throws Cancelled
void stopAll();                                    // the program ends: whatever can be stopped is, in every worker

// No stop is seen while it lives: for clean-up, and for commands that are changing a working tree.
struct Shield {
    Shield();
    ~Shield();
    Shield(const Shield&) = delete;
    Shield& operator=(const Shield&) = delete;

    static bool isUp();                            // on the calling thread
};

// The stop of the calling thread, to be handed on to threads that work for it; none outside a worker and under a Shield.
std::shared_ptr<std::atomic<bool>> currentStop();

// Makes `flag` the stop of the calling thread while it lives; for code that runs workers, and for tests.
struct StopScope {
    explicit StopScope(std::shared_ptr<std::atomic<bool>> flag);
    ~StopScope();
    StopScope(const StopScope&) = delete;
    StopScope& operator=(const StopScope&) = delete;

    static int number();                           // tells one piece of work from the next of the calling thread; 0: none

   private:
    std::shared_ptr<std::atomic<bool>> outerFlag, outerWhole;
    int outerShields, outerNumber;
};

// A part of what the thread does that can be called off alone, by its own flag. A stop of the whole is heard in it as well.
struct StopPart {
    explicit StopPart(std::shared_ptr<std::atomic<bool>> flag);
    ~StopPart();
    StopPart(const StopPart&) = delete;
    StopPart& operator=(const StopPart&) = delete;
};

}  // namespace qorv
