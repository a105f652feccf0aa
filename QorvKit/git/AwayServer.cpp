/*
 * Keeps a list, shared by the whole process and guarded by one lock, of repositories whose missing
 * contents could not be had. Failures are noted there and taken out again, and an entry counts
 * until it reaches the age limit. Whether a single object is missing is a separate question, put
 * to Git without the list.
 */
#include "git/AwayServer.h"

#include "git/Git.h"
#include "git/Said.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <utility>
#include <vector>

namespace qorv::Git {

using Clock = std::chrono::steady_clock;

static constexpr std::chrono::minutes remembered(3);

namespace {

struct Known {
    std::mutex lock;
    std::vector<std::pair<Location, Clock::time_point>> failures;        // at most one for each repository

    // The caller must hold the lock. Outdated entries of other repositories go as well, so they do
    // not pile up.
    void forget(const Location& repo) {
        std::erase_if(failures,
                      [&](const auto& failure) { return failure.first == repo || Clock::now() - failure.second >= remembered; });
    }
};

Known& known() {
    static Known all;
    return all;
}

}  // namespace

void noteFailure(const QString& problem, const Location& repo) {
    if (!says(problem, Said::missingContents)) return;
    const std::scoped_lock alone(known().lock);
    known().forget(repo);
    known().failures.emplace_back(repo, Clock::now());
}

void forgetFailure(const Location& repo) {
    const std::scoped_lock alone(known().lock);
    known().forget(repo);
}

bool isServerAway(const Location& repo) {
    const std::scoped_lock alone(known().lock);
    return std::ranges::any_of(known().failures, [&](const auto& failure) {
        // The age is tested here too, as old entries stay until the next call of forget.
        return failure.first == repo && Clock::now() - failure.second < remembered;
    });
}

bool isOnServerOnly(const QString& name, const Location& repo) {
    // The name is resolved first, so that a path the revision does not have answers false rather
    // than missing.
    const QString object = quietly([&] { return trimmedText(runData({"rev-parse", "--verify", "--quiet", name}, repo)); });
    if (object.isEmpty()) return false;
    try {
        // Since Git 2.47 what is missing is named behind a question mark; before, the command failed.
        return runData({"rev-list", "--objects", "--no-walk", "--missing=print", object}, repo).startsWith('?');
    } catch (const Failure&) {
        // The name was resolved above, so a failure here is taken to mean that contents are
        // missing.
        return true;
    }
}

}  // namespace qorv::Git
