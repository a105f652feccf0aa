#include "platform/processes/interrupt.h"

#include "platform/processes/running.h"

#include <algorithm>
#include <csignal>
#include <utility>
#include <vector>

namespace qorv::process {

namespace {

thread_local std::shared_ptr<std::atomic<bool>> insistence;

// Those that one has started, and so on, the nearest first.
std::vector<pid_t> startedBy(pid_t first, const std::vector<Running>& all) {
    std::vector<pid_t> found{first};
    for (size_t i = 0; i < found.size(); i++) {
        for (const Running& process : all)
            if (process.parent == found[i]) found.push_back(process.id);
    }
    found.erase(found.begin());
    return found;
}

bool isCommit(pid_t id) {
    const QByteArrayList words = commandLine(id);
    return (words.value(0) == "git" || words.value(0).endsWith("/git")) && words.contains("commit");
}

}  // namespace

InterruptScope::InterruptScope(std::shared_ptr<std::atomic<bool>> insists)
    : outer(std::exchange(insistence, std::move(insists))) {}
InterruptScope::~InterruptScope() { insistence = outer; }
std::shared_ptr<std::atomic<bool>> InterruptScope::current() { return insistence; }

bool interruptCommit(pid_t leader) {
    const auto all = allRunning();
    std::vector<pid_t> group = startedBy(leader, all);
    group.insert(group.begin(), leader);
    const auto commit = std::ranges::find_if(group, isCommit);
    if (commit == group.end()) return false;
    std::vector<pid_t> hooks = startedBy(*commit, all);
    if (hooks.empty()) hooks.push_back(*commit);
    for (const pid_t id : hooks) kill(id, SIGINT);
    return true;
}

}  // namespace qorv::process
