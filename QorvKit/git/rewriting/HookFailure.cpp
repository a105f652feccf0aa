/*
 * Turns a caught Failure into a FailedHook: its text, and whether the current HelperScope reports
 * an interruption. Without a scope, wasStopped is false.
 */
#include "git/rewriting/HookFailure.h"

#include "platform/processes/helpers.h"

namespace qorv::Git {

FailedHook hookBehind(const Failure& failure) {
    const auto helpers = process::HelperScope::current();
    return {failure.text, helpers && helpers->wereInterrupted()};
}

}  // namespace qorv::Git
